import { expect, test } from "vitest";
import { readFbrStanding, readPaperBuyer } from "#ui/db/tax/standing.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { BRAND_ID, openTestTill } from "#ui/db/testing/till.ts";

test("the tax standing is read from the stored brand and store, with defaults when one is missing", async () => {
  const { database } = await openTestTill({ countryCode: "AE" });
  await database.stores.insert(documentFor("stores", { id: "registered", fbrTier: 2 }));
  expect(await readFbrStanding(database, BRAND_ID, "registered")).toMatchObject({ tier: 2, tax: { ratePercent: 5 } });
  expect(await readFbrStanding(database, BRAND_ID, "missing")).toMatchObject({ tier: 1 });
  expect(await readFbrStanding(database, "missing", "registered")).toMatchObject({ tier: 1, tax: { ratePercent: 18 } });
});

test("a paper names a buyer only when the customer is a business", async () => {
  const { database } = await openTestTill();
  const businessBuyer = { name: "Acme" };
  await database.customers.insert(documentFor("customers", { id: "firm", businessBuyer, address: " Mall Road " }));
  await database.customers.insert(documentFor("customers", { id: "person", address: "Mall Road" }));
  const orderOf = (customerId: string) => documentFor("orders", { id: "o", brandId: BRAND_ID, customerId });
  expect(await readPaperBuyer(database, orderOf("firm"))).toEqual({ businessBuyer, buyerAddress: "Mall Road" });
  expect(await readPaperBuyer(database, orderOf("person"))).toEqual({});
});
