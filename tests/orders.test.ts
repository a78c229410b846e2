/*
 * Runs the till's own store in a browser page and pushes what it left unsent to a head office,
 * without the till's screens. The tests call functions of the page through `ask` and read the
 * unsent rows back as wire documents. The first two check that head office takes these documents
 * unchanged, and the last kills the browser during commits and checks that no order is half there.
 * One served page is shared by the tests, while each starts its own head office and browser.
 */
import { setTimeout as pause } from "node:timers/promises";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test } from "vitest";
import { startHeadOffice } from "#dev/head-office/start.ts";
import type { WireDocument } from "#dev/head-office/wire.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { ask, stockCounter } from "./counter-page.ts";
import { PageUnderTest } from "./page-under-test.ts";

/** The first branch of the Pakistani sample shop is not registered for sales tax. */
const TAXED = new Set(["US", "AE"]);

let browser: PageUnderTest;
beforeAll(async () => {
  browser = await PageUnderTest.serve("tests/pages/orders.ts");
});
// The browser goes after each test but its data folder stays until the end, so tests that must not
// see each other's data use different origins.
afterEach(() => browser.kill());
afterAll(() => browser.close());

async function openShop(country: CountryCode, origin: string, branch = 0) {
  const office = await startHeadOffice({ country, size: "small" });
  onTestFinished(() => office.close());
  const page = await browser.open(origin);
  return { office, page, ...(await stockCounter(page, office, branch)) };
}

/**
 * `rows` keeps the order in which the page returned them, and `of` picks the documents of one
 * collection.
 */
async function unsentOf(page: Page) {
  const rows = await ask<{ collection: CollectionName; document: WireDocument }[]>(page, "unsent");
  const of = (name: CollectionName) => rows.filter((row) => row.collection === name).map((row) => row.document);
  return { rows, of };
}

test.each(["IR", "PK", "US", "AE"] as const)(
  "head office accepts an order of every business line in %s",
  async (country) => {
    const { office, page, wire, till } = await openShop(country, `${country.toLowerCase()}.localhost`);
    const lines = office.archive.get("brands", till.brandId)?.enabledBusinessLines ?? [];
    for (const line of lines) {
      // The line is part of the comparison so that a failure names it.
      expect([line, await ask(page, "takeOrder", till, line)]).toMatchObject([line, { kind: "committed" }]);
    }

    const { rows, of } = await unsentOf(page);
    for (const { collection, document } of rows) {
      expect(await wire.push(collection, { newDocumentState: document })).toEqual({ conflicts: [], rejected: [] });
      // The archived document may have more fields than the pushed one, but must not differ in
      // those it was sent.
      expect(office.archive.get(collection, document.id)).toMatchObject(document);
    }
    expect(
      of("orders")
        .map((order) => String(order["businessLine"]))
        .sort(),
    ).toEqual(lines.toSorted());
    // The page gives each order three garments, so four lines make 12.
    expect(of("order_details")).toHaveLength(3 * lines.length);
    expect(of("garment_designs")).toHaveLength(lines.includes("tappe") ? 3 : 0);
    expect(of("stock_movements").length).toBeGreaterThan(3);
    expect(of("order_details").some((garment) => garment["taxPricing"])).toBe(TAXED.has(country));
  },
);

test("head office accepts the receipts, refund, void and fiscal records of an integrated branch", async () => {
  const { office, page, wire, till } = await openShop("PK", "fbr.localhost", 1);
  const { orderId } = await ask<{ orderId: string }>(page, "takeOrder", till, "mens");
  await ask(page, "settleOrder", till, orderId);

  const { of } = await unsentOf(page);
  for (const collection of ["orders", "payments", "fiscal_invoices"] as const) {
    // The archive lists its documents for the check of the kinds below, so they are pushed in the
    // order of their ids.
    for (const document of of(collection).sort((a, b) => a.id.localeCompare(b.id))) {
      expect(await wire.push(collection, { newDocumentState: document })).toEqual({ conflicts: [], rejected: [] });
    }
  }
  expect(office.archive.get("orders", orderId)?.paymentStatus).toBe("paid");
  const kinds = office.archive.all("fiscal_invoices").map(({ kind }) => kind);
  expect(kinds).toEqual(["advance", "credit", "credit", "final"]);
});

test("a till that is killed while it commits has each order whole or its draft, never both or neither", async () => {
  const { till } = await openShop("IR", "localhost");
  // Nothing is selling yet, so this kill only closes the page that stocked the store. The stock
  // stays in the browser's folder for the rounds below.
  await browser.kill();
  const begun: string[] = [];
  for (const runMs of [20, 45, 70, 110]) {
    const page = await browser.open();
    // Listens before selling starts, so that the message with the tokens of the begun orders
    // cannot be missed.
    const tokens = page.waitForEvent("console").then((message) => message.text().split(" "));
    ask(page, "keepSelling", till).catch(() => {}); // It never returns.
    begun.push(...(await tokens));
    await pause(runMs);
    await browser.kill();
  }

  const page = await browser.open();
  const parked = await ask<string[]>(page, "draftTokens");
  const taken = (await unsentOf(page)).of("orders").map((order) => String(order["trackingToken"]));
  // Duplicates are kept on purpose: a token that is both draft and order would appear twice, and
  // one that is neither would be absent. Either breaks the equality.
  expect([...parked, ...taken].sort()).toEqual(begun.sort());
  // Otherwise the kills missed the commits.
  expect(parked).not.toEqual([]);

  // The drafts that survived must still be sellable, after which each begun order is there with
  // its own number.
  await ask(page, "takeParked", till);
  const { of } = await unsentOf(page);
  expect(new Set(of("orders").map((order) => order["orderNumber"])).size).toBe(begun.length);
  // Three garments and three stock movements for each order: a partly written sale would change
  // these counts.
  expect(of("order_details").map((garment) => garment["status"])).toEqual(Array(3 * begun.length).fill("delivered"));
  expect(of("stock_movements").map((movement) => movement["reason"])).toEqual(Array(3 * begun.length).fill("sale"));
});
