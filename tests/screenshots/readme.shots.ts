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
const MAX_BYTES = 150_000;

test("in English", async () => {
  const cashier = await openShop("AE");
  const { page, till } = cashier;
  const records = recordsIn(till.office.archive);
  await goTo(page, pathTo(ROUTES.orderSummary, records));
  await shoot(page, "order-summary");
  await goTo(page, ROUTES.design.path);
  await shoot(page, "designers");
  await goTo(page, pathTo(ROUTES.tappeEditor, records));
  await shoot(page, "builder");
  await startPatternOrder(cashier);
  await shoot(page, "new-order");
  expect(till.complaints).toEqual([]);
});

test("in Persian", async () => {
  const cashier = await openShop("IR");
  await startPatternOrder(cashier);
  await shoot(cashier.page, "new-order-persian");
  expect(cashier.till.complaints).toEqual([]);
});

async function openShop(country: CountryCode): Promise<Cashier> {
  const till = await startTill({ country });
  onTestFinished(() => till.stop());
  return Cashier.pairAndSignIn(till, "store_manager");
}

/** As WebP, because a PNG of a pattern is several times as large. */
async function shoot(page: Page, name: string): Promise<void> {
  await waitUntilStill(page);
  const picture = await page.screenshot({ type: "webp", quality: 90, animations: "disabled" });
  expect(picture.length).toBeLessThan(MAX_BYTES);
  mkdirSync(FOLDER, { recursive: true });
  writeFileSync(join(FOLDER, `${name}.webp`), picture);
}
