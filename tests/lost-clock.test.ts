import { expect, onTestFinished, test } from "vitest";
import { Cashier } from "./cashier.ts";
import { MovableClock } from "./movable-clock.ts";
import { startTill } from "./running-till.ts";

test("a till without a network and without a working clock dates its sales today after a restart", async () => {
  const start = new Date().toISOString();
  const clock = new MovableClock(start);
  onTestFinished(() => clock.stop());
  const till = await startTill({ country: "US", clock });
  onTestFinished(() => till.stop());
  const cashier = await Cashier.pairAndSignIn(till);
  await till.quit();

  await clock.set("2015-01-01T00:00:00Z");
  till.office.setFaults([{ kind: "gone" }]);
  await till.start();
  await cashier.waitForShell();
  const number = cashier.takeOrder("retail");
  await cashier.page.locator("[data-slot=taken-number]").waitFor();

  await clock.set(start);
  till.office.setFaults([]);
  const { createdAt } = await number;
  expect(createdAt > start).toBe(true);
  expect(till.pageErrors).toEqual([]);
}, 180_000);
