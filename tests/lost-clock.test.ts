import { expect, onTestFinished, test } from "vitest";
import { Cashier } from "./cashier.ts";
import { MovableClock } from "./movable-clock.ts";
import { startTill } from "./running-till.ts";

const FLAT_BATTERY = "2015-01-01T00:00:00Z";

test("a till without a network and without a working clock asks once for the day, and dates its sales by it", async () => {
  const clock = new MovableClock("2026-12-26T20:00:00-06:00");
  onTestFinished(() => clock.stop());
  const till = await startTill({ country: "US", clock });
  onTestFinished(() => till.stop());
  const cashier = await Cashier.pairAndSignIn(till);
  await till.quit();

  await clock.set(FLAT_BATTERY);
  till.office.setFaults([{ kind: "gone" }]);
  await till.start();
  await cashier.page.getByRole("heading", { name: cashier.t.timeLostTitle }).waitFor();
  await cashier.page.keyboard.press("Enter");
  await cashier.waitForShell();
  await till.quit();
  await till.start();
  await cashier.waitForShell();
  const order = cashier.takeOrder("retail");
  await cashier.page.locator("[data-slot=taken-number]").waitFor();

  await clock.set("2026-12-27T09:10:00-06:00");
  till.office.setFaults([]);
  expect((await order).createdAt).toMatch(/^2026-12-27T15:0/);
  expect(till.pageErrors).toEqual([]);
});
