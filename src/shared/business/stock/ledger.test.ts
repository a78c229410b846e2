import { expect, test } from "vitest";
import { computeOnHand, unsentStockOf } from "#shared/business/stock/ledger.ts";
import { deriveGoodsStockNote } from "#shared/business/stock/stock-note.ts";
import { garment, goodsLine, goodsRow, minute, returnEntry, sample } from "#shared/business/testing/documents.ts";
import type { StockMovement } from "#shared/collections/stock-movement/stock-movement.schema.ts";
import type { StockReason } from "#shared/constants/stock.ts";

const row = (at: number, reason: StockReason, quantity: number, fields: Partial<StockMovement> = {}) =>
  sample("stock_movements", {
    id: `${reason}${at}`,
    storeId: "store",
    variantId: "variant",
    occurredAt: minute(at),
    reason,
    ...(reason === "count" ? { countedQuantity: quantity } : { quantity }),
    ...fields,
  });

test.each([
  ["no rows", [], 0],
  ["lengths, exactly", [row(1, "received", 0.1), row(2, "sale_cancelled", 0.2), row(3, "sale", 0.3)], 0],
  [
    "a count absorbs what came before",
    [row(1, "received", 10), row(2, "sale", 3), row(3, "count", 5), row(4, "sale", 1)],
    4,
  ],
  ["and what shares its instant", [row(1, "count", 5), row(1, "sale", 1)], 5],
  ["the latest count holds, also one of 0", [row(1, "count", 9), row(2, "count", 0), row(3, "sale", 1)], -1],
])("the quantity on hand is computed from the ledger: %s", (_, rows, onHand) => {
  expect([computeOnHand(rows), computeOnHand(rows.toReversed())]).toEqual([onHand, onHand]);
});

test("unsent stock is the net quantity that this store's movements take out", () => {
  const undone = { variantId: "undone" };
  const rows = [
    row(1, "sale", 2.5),
    row(2, "sale", 4, { storeId: "other" }),
    row(3, "count", 9),
    row(4, "sale", 1, undone),
    row(5, "sale_cancelled", 1, undone),
  ];
  expect([...unsentStockOf(rows, "store")]).toEqual([["variant", 2.5]]);
});

test("the stock note follows each line's sale, or the exchange that gave it out", () => {
  const tracked = goodsLine(100, 1, { tracked: true, overrideApprovedByName: "Sana" });
  const garments = [
    goodsRow(1, tracked),
    goodsRow(2, tracked),
    goodsRow(3, tracked),
    goodsRow(4, goodsLine(100, 1)),
    garment(5, 100),
    goodsRow(6, goodsLine(100, 1, { tracked: true, saleMovementId: "exchange_out4" })),
  ];
  const ledger = [
    row(1, "sale", 1, { sourceId: "g1" }),
    row(2, "sale", 1, { sourceId: "g2" }),
    row(3, "sale_cancelled", 1, { sourceId: "g2", cancelsMovementId: "sale2" }),
    row(4, "exchange_out", 1),
  ];
  const note = deriveGoodsStockNote({ garments, ledger, pendingIds: new Set(["sale_cancelled3"]) });
  expect(note.lines.map(({ state, approvedByName }) => [state, approvedByName])).toEqual([
    ["sold", "Sana"],
    ["put_back", undefined],
    ["none", undefined],
    ["untracked", undefined],
    ["sold", undefined],
  ]);
  expect(note).toMatchObject({ belowZero: true, unsent: true, standing: true });
  expect(
    deriveGoodsStockNote({ garments: garments.slice(1, -1), ledger, pendingIds: new Set(["sale1"]) }),
  ).toMatchObject({
    belowZero: false,
    unsent: false,
    standing: false,
  });
});

test("the stock note takes off what customers brought back to this branch, unless it was damaged", () => {
  const sold = goodsLine(100, 5, { tracked: true });
  const back = (quantity: number, fields = {}) => ({ returns: [{ ...returnEntry(quantity), ...fields }] });
  const garments = [
    goodsRow(1, sold, back(5)),
    goodsRow(2, sold, back(2)),
    goodsRow(3, sold, back(5, { disposition: "damaged" })),
    goodsRow(4, sold, back(5, { storeId: "other" })),
    goodsRow(5, { ...sold, saleMovementId: "exchange_out5" }, back(5)),
  ].map((line) => ({ ...line, storeId: "store" }));
  const ledger = [...[1, 2, 3, 4].map((at) => row(at, "sale", 5, { sourceId: `g${at}` })), row(5, "exchange_out", 5)];
  const { lines } = deriveGoodsStockNote({ garments, ledger, pendingIds: new Set() });
  expect(lines.map(({ state, quantity }) => `${state} ${quantity}`)).toEqual([
    "put_back 5",
    "sold 3",
    "sold 5",
    "sold 5",
    "put_back 5",
  ]);
});
