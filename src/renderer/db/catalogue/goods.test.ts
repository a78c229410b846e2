/*
 * Checks the catalogue, search, barcode and category functions together, mostly against a test
 * database. Before each test a new counter is filled with four products that differ in stock,
 * tracking, status and category, and tests add only what they need. Reads go through the session's
 * catalogue stream, so an insert has to pass through it before an expectation sees it. The
 * expected orders depend on the exact titles, SKUs and quantities of that setup.
 */
import { firstValueFrom } from "rxjs";
import { beforeEach, expect, test } from "vitest";
import type { ProductVariant } from "#shared/collections/product-variant/product-variant.schema.ts";
import { money } from "#shared/utils/money.ts";
import { resolveBarcode } from "#ui/db/catalogue/barcodes.ts";
import { categoryChildren, categoryScope } from "#ui/db/catalogue/categories.ts";
import { goodsCatalogue$ } from "#ui/db/catalogue/goods-catalogue.ts";
import { type GoodsQuery, searchGoods } from "#ui/db/catalogue/goods-search.ts";
import { onHandByVariant$ } from "#ui/db/stock/on-hand.ts";
import { openTestCounter, type TestCounter } from "#ui/db/testing/counter.ts";
import { documentFor } from "#ui/db/testing/documents.ts";

const LIVE = { brandId: "brand", deletedAt: "" };
/**
 * `last` has to be a single digit: with the twelve fixed ones it makes the thirteen of an EAN-13.
 */
const barcode = (last: number) => ({ barcodes: [{ value: `200000000000${last}`, kind: "internal" as const }] });
const category = (id: string, parentId?: string) =>
  documentFor("product_categories", { ...LIVE, id, parentId, active: true });

let counter: TestCounter;
beforeEach(async () => {
  counter = await openTestCounter();
  const { database, stock } = counter;
  const values = ["Red", "Blue"].map((label) => ({ id: label, label, code: label.toUpperCase(), active: true }));
  await database.product_categories.bulkInsert([category("cloth"), category("fine", "cloth"), category("raw", "fine")]);
  // RS-2 goes in before RS-1, so a list that starts with RS-1 proves the sort by SKU.
  await stock(
    "Raw silk",
    4,
    { categoryId: "raw", options: [{ id: "colour", name: "Colour", values }] },
    { sku: "RS-2", optionValueIds: ["Red"], ...barcode(1) },
  );
  // Tracked but given no stock: it counts as 0, and the product stays "in" through the 4 of RS-2.
  await addVariant("Raw silk", { id: "blue", sku: "RS-1", optionValueIds: ["Blue"], price: money(300, "IRT") });
  // At 9 this would be the lowest price, so a `priceFrom` of 150 also shows that retired variants
  // are left out.
  await addVariant("Raw silk", { id: "retired", sku: "RS-3", active: false, price: money(9, "IRT"), ...barcode(2) });
  await stock("Silk thread", 0, {}, { sku: "ST", tracked: false });
  // This SKU is the whole query "rs" but only the start of RS-1, so an exact match can be seen to
  // outrank goods in stock.
  await stock("Silk band", 0, {}, { sku: "RS", ...barcode(3) });
  await stock("Silk of old", 5, { status: "archived" }, barcode(4));
});

const addVariant = (productId: string, fields: Partial<ProductVariant> & { readonly id: string }) =>
  counter.database.product_variants.insert(
    documentFor("product_variants", { ...LIVE, productId, active: true, tracked: true, ...fields }),
  );
const catalogue = () => firstValueFrom(goodsCatalogue$(counter.database, counter.context));
const search = async (query: GoodsQuery) =>
  searchGoods(await catalogue(), await firstValueFrom(onHandByVariant$(counter.database, counter.context)), query);

// Rank is twice the band, plus 1 without a title prefix. For " SILK ", Silk thread gets 2, Raw
// silk 3 and Silk band 4; for "rs", the exact Silk band gets 1 and Raw silk 3. An empty text gives
// no prefix, so equal ranks keep title order.
test.each<[GoodsQuery, readonly string[]]>([
  [{ text: "" }, ["Raw silk in", "Silk thread untracked", "Silk band out"]],
  [{ text: " SILK " }, ["Silk thread untracked", "Raw silk in", "Silk band out"]],
  [{ text: "rs" }, ["Silk band out", "Raw silk in"]],
  [{ text: "rs-3" }, []],
  [{ text: "", categoryId: "cloth" }, ["Raw silk in"]],
])("the search for %j lists its hits in order of rank", async (query, expected) => {
  expect((await search(query)).hits.map(({ product, stock }) => `${product.title} ${stock}`)).toEqual(expected);
});

test("a hit names the variants that match every word, and this branch's prices", async () => {
  const price = { ...LIVE, variantId: "blue", price: money(150, "IRT") };
  await counter.database.product_variant_store_prices.bulkInsert([
    documentFor("product_variant_store_prices", { ...price, id: "ours", storeId: "store" }),
    documentFor("product_variant_store_prices", { ...price, id: "theirs", storeId: "other", price: money(1, "IRT") }),
  ]);
  // The title covers "silk", which leaves "blue" for the variants. The prices still span both
  // active ones: 150 at this branch for RS-1, 200 for RS-2.
  expect((await search({ text: "silk blue" })).hits).toMatchObject([
    {
      variants: [{ sku: "RS-1" }, { sku: "RS-2" }],
      matched: [{ id: "blue" }],
      exact: undefined,
      priceFrom: { amount: 150 },
      priceTo: { amount: 200 },
      onHand: 4,
    },
  ]);
  expect((await search({ text: "۲۰۰۰۰۰۰۰۰۰۰۰۱" })).hits).toMatchObject([{ exact: { sku: "RS-2" } }]);
});

test("forty hits are shown, more are counted, and those of another unit push nothing off the list", async () => {
  for (let at = 0; at < 40; at++) await counter.stock(`Button ${at}`, 0);
  expect(await search({ text: "button" })).toMatchObject({ total: 40, capped: false });
  await counter.stock("Button 40", 0);
  expect(await search({ text: "button" })).toMatchObject({ hits: { length: 40 }, total: 41, capped: true });
  // Out of stock like the buttons, which rank 4, but its title does not begin with the word, so it
  // ranks 5. Were the unit checked after the cut, it would fall outside the forty.
  await counter.stock("Shirt with buttons", 0, { unit: "pcs" });
  expect((await search({ text: "button", unit: "pcs" })).hits).toMatchObject([{ product: { unit: "pcs" } }]);
});

test.each([
  ["۲۰۰۰۰۰ ۰۰۰۰۰۰۱\n", { kind: "found", variant: { sku: "RS-2" } }],
  ["2000000000002", { kind: "not_on_sale", why: "variant_inactive" }],
  ["2000000000004", { kind: "not_on_sale", why: "product_not_active" }],
  ["۲۰ ۰", { kind: "unknown", scanned: "200" }],
])("the scan %j resolves to its variant, or to a reason", async (scanned, verdict) => {
  expect(resolveBarcode((await catalogue()).barcodes, scanned)).toMatchObject(verdict);
});

test("the catalogue is built once, and a new barcode scans as soon as it has arrived", async () => {
  const first = await catalogue();
  // Identity matters: the search keeps its folded keys per catalogue object, so a new object would
  // mean folding all texts again.
  expect(await catalogue()).toBe(first);
  await addVariant("Silk band", { id: "new", ...barcode(9) });
  expect(resolveBarcode((await catalogue()).barcodes, "2000000000009").kind).toBe("found");
});

test("an American product is found by the twelve digits of its UPC", async () => {
  await addVariant("Silk band", { id: "thimble", barcodes: [{ value: "0036000291452", kind: "supplier" }] });
  const goods = await catalogue();
  expect(resolveBarcode(goods.barcodes, "036000291452")).toMatchObject({ variant: { id: "thimble" } });
  // The twelve digits are part of the stored value, so the word matches as typed; `exact` needs
  // the form with the added leading zero.
  expect((await search({ text: "036000291452" })).hits).toMatchObject([{ exact: { id: "thimble" } }]);
});

test("the categories include the top-level ones, and a cycle does not loop for ever", async () => {
  expect(categoryChildren((await catalogue()).categories)).toMatchObject([{ id: "cloth" }]);
  // From "a" the scope gains "b", whose child "a" is already in the set, so the loop ends.
  expect([...categoryScope([category("a", "b"), category("b", "a"), category("c")], "a")]).toEqual(["a", "b"]);
});
