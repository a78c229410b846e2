/*
 * Lets a test drive the functions on a browser page's global counter object, and fills that page
 * with the documents that a newly paired till pulls.
 */
import type { Page } from "playwright-core";
import type { HeadOffice } from "#dev/head-office/start.ts";
import { pairTestTill } from "#dev/head-office/till.ts";
import type { CollectionName } from "#shared/constants/collections.ts";

/** What taking an order reads. */
const COLLECTIONS = [
  "brands",
  "stores",
  "devices",
  "users",
  "customers",
  "attribute_groups",
  "attribute_fields",
  "attribute_options",
  "attribute_option_store_prices",
  "products",
  "product_variants",
  "product_variant_store_prices",
  "stock_movements",
  "tappe_sets",
  "tappe_tiles",
] as const satisfies readonly CollectionName[];

/** Calls a function of `tests/pages/orders.ts`. */
export async function ask<T = void>(page: Page, name: string, ...parameters: readonly unknown[]): Promise<T> {
  // Waits for the page's script to set the global, so a test may call right after opening the
  // page.
  await page.waitForFunction("globalThis.counter");
  // The inner stringify makes the JSON and the outer one quotes it as a string literal, which the
  // page parses again.
  return page.evaluate<T>(`counter.${name}(...JSON.parse(${JSON.stringify(JSON.stringify(parameters))}))`);
}

/** Pairs a new till with the office, and gives the page what that till would pull. */
export async function stockCounter(page: Page, office: HeadOffice, branch = 0) {
  const wire = await pairTestTill(office.origin, office.pairingCodes[branch]?.code ?? "");
  for (const name of COLLECTIONS) {
    const { documents } = await wire.pullAll(name);
    // Loads one collection per call, without the _deleted flag of replication.
    await ask(page, "load", { [name]: documents.map(({ _deleted, ...document }) => document) });
  }
  const { brandId, storeId, deviceId } = wire;
  return { wire, till: { brandId, storeId, deviceId } };
}
