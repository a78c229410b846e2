/*
 * Takes the pictures in `docs/screenshots` by working a real till, once for a shop in AE and once
 * for one in IR. Each test pairs a till of its own, clears the alerts, fills in a pattern order
 * and saves the screens on the way. A picture that is too large or an error on the page fails the
 * test.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import type { CountryCode } from "#shared/constants/countries.ts";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { Cashier } from "../cashier.ts";
import { startTill } from "../running-till.ts";
import { recordsIn, startPatternOrder } from "./scenes.ts";
import { goTo, waitUntilStill } from "./window.ts";

const FOLDER = join(import.meta.dirname, "..", "..", "docs", "screenshots");
/**
 * Checked before the file is written, so a picture that is too large leaves the earlier one in
 * place.
 */
const MAX_BYTES = 150_000;

test("in English", async () => {
  const cashier = await openShop("AE");
  const { page, till, t } = cashier;
  const records = recordsIn(till.office.archive);
  await goTo(page, pathTo(ROUTES.orderSummary, records));
  await shoot(page, "order-summary");
  await goTo(page, ROUTES.design.path);
  // Matches the button only while its section is unfolded, so the press folds it.
  await page.getByRole("button", { name: t.designArtisans, expanded: true }).click();
  await shoot(page, "designers");
  await fillPatternOrder(cashier);
  await shoot(page, "new-order");
  await cashier.use(cashier.button(t.previewExpandAction));
  await cashier.use(cashier.button(t.designEdit));
  await page.locator(".sheet-view-canvas").waitFor();
  await shoot(page, "builder");
  expect(till.pageErrors).toEqual([]);
});

test("in Persian", async () => {
  const cashier = await openShop("IR");
  await fillPatternOrder(cashier);
  await shoot(cashier.page, "new-order-persian");
  expect(cashier.till.pageErrors).toEqual([]);
});

async function openShop(country: CountryCode): Promise<Cashier> {
  const till = await startTill({ country });
  // Registered before the pairing, so the till is stopped even if that fails.
  onTestFinished(() => till.stop());
  const cashier = await Cashier.pairAndSignIn(till, "store_manager");
  // An open alert would stand above every screen.
  await goTo(till.page, ROUTES.alerts.path);
  const review = cashier.button(cashier.t.alMarkReviewed).first();
  // The locator is looked up anew each time, so it moves on to the next open alert until none is
  // left. Without the wait, a button about to vanish could be pressed again.
  while (await review.isVisible()) {
    await review.click();
    await waitUntilStill(till.page);
  }
  return cashier;
}

/** With the sidebar closed, which leaves the form and the preview more room. */
async function fillPatternOrder(cashier: Cashier): Promise<void> {
  const { page } = cashier;
  await page.locator("[data-slot=sidebar-trigger]").click();
  await startPatternOrder(cashier);
  // Goes into the field that has the focus, which `startPatternOrder` has moved on with its Tab.
  await cashier.type("106", "Tab");
  await cashier.type("102", "Tab");
  const fields = page.locator("[id^=garment-field-]");
  // `all` lists what is there now and doesn't wait, so the garment's form must already be drawn.
  for (const select of await fields.locator("[data-slot=select-trigger]").all()) {
    await cashier.reach(select);
    await cashier.chooseLastOption();
  }
  for (const choice of await fields.getByRole("radiogroup").all()) {
    await cashier.use(choice.getByRole("radio").first(), "Space");
  }
}

/** As WebP, because a PNG of a pattern is several times as large. */
async function shoot(page: Page, name: string): Promise<void> {
  // Moves the pointer out of the way, so that no control is shown as hovered.
  await page.mouse.move(683, 2);
  await waitUntilStill(page);
  const picture = await page.screenshot({ type: "webp", quality: 90, animations: "disabled" });
  expect(picture.length).toBeLessThan(MAX_BYTES);
  mkdirSync(FOLDER, { recursive: true });
  writeFileSync(join(FOLDER, `${name}.webp`), picture);
}
