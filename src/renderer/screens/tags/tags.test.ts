import { expect, test } from "vitest";
import { sample } from "#shared/business/testing/documents.ts";
import type { ProductVariant } from "#shared/collections/product-variant/product-variant.schema.ts";
import type { StockMovement } from "#shared/collections/stock-movement/stock-movement.schema.ts";
import { tradingZoneFor } from "#shared/utils/trading-zone.ts";
import { assemble } from "#ui/db/catalogue/goods-catalogue.ts";
import { groupDeliveries } from "#ui/db/tags/deliveries.ts";
import { fieldsToPrint, rowsOfDelivery } from "#ui/screens/tags/tag-rows.ts";
import { searchTagVariants } from "#ui/screens/tags/tag-search.ts";

const variant = (id: string, productId: string, fields: Partial<ProductVariant> = {}) =>
  sample("product_variants", { id, sku: id, productId, active: true, barcodes: [], ...fields });
const catalogue = assemble(
  [
    sample("products", { id: "shawl", title: "Shawl", unit: "pcs", status: "active" }),
    sample("products", { id: "cloth", title: "Cloth for a shawl", unit: "m", status: "draft" }),
    sample("products", { id: "old", title: "Shawl of 1990", unit: "pcs", status: "archived" }),
  ],
  [
    variant("S-1", "shawl", { barcodes: [{ kind: "internal", value: "2000000000008" }] }),
    variant("S-10", "shawl"),
    variant("S-2", "shawl", { active: false }),
    variant("C-1", "cloth"),
    variant("O-1", "old"),
  ],
  [],
  [],
);
const moved = (
  day: number,
  reason: StockMovement["reason"],
  variantId: string,
  quantity: number,
  referenceNumber?: string,
) =>
  sample("stock_movements", {
    occurredAt: `2026-05-0${day}T08:00:00.000Z`,
    reason,
    variantId,
    quantity,
    referenceNumber,
  });

const PAKISTAN = tradingZoneFor("PK");

test("arrivals form a delivery by reference, or else by reason and day", () => {
  const deliveries = groupDeliveries(
    [
      moved(1, "opening", "C-1", 0.1, " GRN-12"),
      moved(4, "received", "C-1", 0.2, "GRN-12"),
      moved(2, "transfer_in", "S-1", 1),
      moved(2, "received", "S-1", 1),
      // 2 May in Pakistan.
      { ...moved(1, "received", "S-10", 2), occurredAt: "2026-05-01T19:00:00.000Z" },
      moved(1, "opening", "S-1", 5),
      moved(9, "received", "S-1", 0),
    ],
    PAKISTAN,
  );
  expect(deliveries.map(({ key, kind, rows }) => [key, kind, rows.map(({ quantity }) => quantity)])).toEqual([
    ["ref:GRN-12", "arrival", [0.3]],
    ["none:received:2026-05-02", "arrival", [1, 2]],
    ["none:transfer_in:2026-05-02", "arrival", [1]],
    ["opening:2026-05-01", "opening", [5]],
  ]);
});

test("a delivery starts with a sticker for each piece and one for each length", () => {
  const received = Object.entries({ "S-1": 12, "S-10": 1500, "C-1": 3.5, gone: 1 });
  const [delivery] = groupDeliveries(
    received.map(([id, quantity]) => moved(1, "received", id, quantity)),
    PAKISTAN,
  );
  const { rows, missing } = rowsOfDelivery(delivery, catalogue);
  expect([rows.map(({ count }) => count), missing]).toEqual([[1, 12, 999], 1]);
});

test.each([
  ["shawl", ["S-1", "S-10", "C-1"], undefined],
  ["s-1", ["S-1", "S-10"], "S-1"],
  ["۲۰۰۰۰۰۰۰۰۰۰۰۸", ["S-1"], "S-1"],
  ["c-1 shawl", ["C-1"], undefined],
  [" ", [], undefined],
])("a search for %j finds its variants and any exact match", (text, skus, exactSku) => {
  const { hits, exact } = searchTagVariants(catalogue, text);
  expect([hits.map((hit) => hit.variant.sku), exact?.variant.sku]).toEqual([skus, exactSku]);
});

test("the screen's switches override the brand's fields", () => {
  expect(fieldsToPrint(["brandName", "price"], { price: false, skuText: true })).toEqual(["brandName", "skuText"]);
});
