/*
 * Checks the texts made for a garment's cloth, both from a line that has been judged and from
 * cloth stored with a committed garment. The line is written out by hand and varied by spreading,
 * so no catalogue or stock is involved. The stored cloth serves the tests of reading back,
 * listing, repricing and restocking, so changing its numbers affects several of them.
 */
import { describe, expect, it } from "vitest";
import type { StockLine } from "#shared/business/stock/stock-line.ts";
import type { OrderCloth } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { StockOverride } from "#shared/collections/order-draft/order-draft.blocks.ts";
import { money } from "#shared/utils/money.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { newPriceNote } from "#ui/features/cloth/cloth-notes.tsx";
import { clothAmountText, clothSummaryText, storedClothRailEntry } from "#ui/features/cloth/cloth-text.tsx";
import { clothChoiceOfLine, clothRestockGarments } from "#ui/features/cloth/stored-cloth.ts";
import { stringsFor } from "#ui/strings/string-table.ts";
const t = stringsFor("en");
const APPROVAL: StockOverride = { approvedById: "m", approvedByName: "Mina", reason: "count_wrong", quantity: 5 };

/**
 * The amounts are plain data that nothing here recalculates, so a test that changes the price or
 * quantity must set them too.
 */
const lawn: StockLine = {
  orderDetailId: "g",
  kind: "stock",
  variantId: "lawn",
  title: "Lawn",
  sku: "L-1",
  unit: "m",
  precision: 2,
  quantity: 2,
  onTicket: 2,
  tracked: true,
  unitPrice: money(200, "IRT"),
  gross: 400,
  discount: 0,
  amount: 400,
  state: "ok",
  issues: [],
};

it("summarises cloth by its title or else its SKU, and gives no amount without a price", () => {
  const summary = (more: Partial<StockLine>) => clothSummaryText({ ...lawn, ...more }, { kind: "stock" }, t);
  expect([summary({}), summary({ title: "", unit: "pcs" })]).toEqual(["Lawn · 2 m", "L-1 · 2"]);
  // The amount is still 400 here; it is the missing price, and with it the currency, that leaves
  // no text.
  expect(clothAmountText({ ...lawn, unitPrice: undefined })).toBeUndefined();
});

describe("cloth of a committed garment", () => {
  // 2.5 m at 1200 come to 3000 before the discount of 500.
  const sold: OrderCloth = {
    kind: "stock",
    variantId: "lawn",
    quantity: 2.5,
    unitPrice: money(1200, "IRT"),
    discount: money(500, "IRT"),
    tracked: true,
    saleMovementId: "sale",
    overrideApprovedById: "m",
    overrideApprovedByName: "Mina",
    overrideReason: "count_wrong",
  };

  it("reads back as a choice, with its approval only while the reason is known", () => {
    const choice = { kind: "stock", variantId: "lawn", quantity: 2.5 };
    // The strict comparison also fails on keys set to undefined. The approval takes on the sold
    // length of 2.5, because the stored cloth keeps no approved quantity.
    expect(clothChoiceOfLine(sold)).toStrictEqual({
      ...choice,
      discountAmount: 500,
      override: { ...APPROVAL, quantity: 2.5 },
    });
    // "old" is not a known reason, so the approver alone doesn't bring the approval back.
    expect(clothChoiceOfLine({ ...sold, discount: money(0, "IRT"), overrideReason: "old" })).toStrictEqual(choice);
  });

  it("is listed before its discount, which is named beside it", () => {
    // The 500 is not taken off here, so the entry shows the full 3000.
    expect(storedClothRailEntry(sold, t).amount).toEqual(money(3000, "IRT"));
  });

  it("says before it is saved what a new price for its whole length adds", () => {
    // 5 m at 1300 make 6500, and the same discount of 500 leaves 6000.
    const longer = { ...lawn, quantity: 5, unitPrice: money(1300, "IRT"), gross: 6500, amount: 6000 };
    // Dropping all but digits and spaces keeps the test free of currency signs and digit grouping.
    // The three numbers are the new price, the old price and the difference, 6500 - 3000.
    expect(
      newPriceNote(longer, sold, t)
        ?.replace(/[^\d ]/g, "")
        .match(/\d+/g),
    ).toEqual(["1300", "1200", "3500"]);
    expect(newPriceNote(longer, sold, t)).toContain(" per m instead of ");
    // The length has still doubled, but at the old price that calls for no note.
    expect(newPriceNote({ ...longer, unitPrice: money(1200, "IRT") }, sold, t)).toBeUndefined();
    // Another variant has no earlier price to compare with.
    expect(newPriceNote({ ...longer, variantId: "silk" }, sold, t)).toBeUndefined();
  });

  it("can go back into stock only if it was counted and its garment can be cancelled", () => {
    const garment = (id: string, more: Partial<OrderDetail> = {}) =>
      documentFor("order_details", { id, status: "pending", cloth: sold, ...more });
    // Only "a" and "b" meet all the conditions; the others each break one.
    const garments = [
      garment("a"),
      garment("b"),
      garment("delivered", { status: "delivered" }),
      garment("uncounted", { cloth: { ...sold, tracked: false } }),
      garment("own", { cloth: { kind: "own" } }),
    ];
    const idsFor = (target: "order" | { id: string }) =>
      clothRestockGarments(garments, target).map((found) => found.garment.id);
    // Naming one garment narrows the result to it, although "a" would qualify as well.
    expect([idsFor("order"), idsFor({ id: "b" })]).toEqual([["a", "b"], ["b"]]);
  });
});
