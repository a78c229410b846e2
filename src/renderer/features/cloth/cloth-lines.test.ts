/*
 * Checks how cloth chosen on a ticket becomes a judged line, and how cloth already sold is read
 * back, worded and returned to stock. The cases pass plain draft cloths to viewOf, which builds a
 * one-product catalogue with a small stock count, runs draftClothItems over the garments and gives
 * the first item to clothLineViewOf. A case replaces just the part of that shop it is about and
 * names just the fields it cares for. The last group needs no shop: it feeds a stored cloth
 * straight to the functions that read it.
 */
import { describe, expect, it } from "vitest";
import type { OrderCloth } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { DraftCloth, StockOverride } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { ProductVariant } from "#shared/collections/product-variant/product-variant.schema.ts";
import type { Product } from "#shared/collections/product/product.schema.ts";
import { money } from "#shared/utils/money.ts";
import { assemble } from "#ui/db/catalogue/goods-catalogue.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { clothLineViewOf, draftClothItems } from "#ui/features/cloth/cloth-lines.ts";
import { clothAmountText, clothSummaryText, storedClothRailEntry } from "#ui/features/cloth/cloth-text.tsx";
import { clothChoiceOfLine, clothRestockGarments } from "#ui/features/cloth/stored-cloth.ts";
import { stringsFor } from "#ui/strings/string-table.ts";
import { formatAmount } from "#ui/utils/amounts.ts";

const t = stringsFor("en");
/**
 * Covers 5 m in all, which the cases below sit exactly on (2 + 3) or go past (2.5 + 3).
 */
const APPROVAL: StockOverride = { approvedById: "m", approvedByName: "Mina", reason: "count_wrong", quantity: 5 };

/**
 * Cloths made here share one variant unless `more` changes it, so two of them on a ticket draw on
 * the same stock.
 */
const lawn = (quantity: number, more: Partial<DraftCloth> = {}): DraftCloth => ({
  kind: "stock",
  variantId: "lawn",
  quantity,
  saleMovementId: "sale",
  saleCancelMovementId: "undo",
  ...more,
});

/**
 * A case may replace whatever clothLineViewOf takes except the item, which viewOf derives from the
 * cloths.
 */
interface Shop extends Partial<Omit<Parameters<typeof clothLineViewOf>[0], "item">> {
  readonly product?: Partial<Product>;
  readonly variant?: Partial<ProductVariant>;
  readonly puttingBack?: number;
}

/** The first garment's view, in a shop with 4 m of lawn at 200. */
function viewOf(cloths: readonly DraftCloth[], { product, variant, puttingBack, ...shop }: Shop = {}) {
  // By default the product may not be sold beyond its stock, so going over the 4 m blocks the line
  // unless an approval or a case's override changes that.
  const sold = { status: "active", unit: "m", quantityPrecision: 2, sellWhenOutOfStock: false } as const;
  const stocked = { sku: "L-1", active: true, tracked: true, price: money(200, "IRT") };
  // The case's own fields are spread last, so they win over the defaults.
  const catalogue = assemble(
    [documentFor("products", { id: "p", title: "Lawn", options: [], ...sold, ...product })],
    [documentFor("product_variants", { id: "lawn", productId: "p", optionValueIds: [], ...stocked, ...variant })],
    [],
    [],
  );
  const line = { clientOrderDetailId: "c", quantity: 1, pricingTier: "normal", entries: [] } as const;
  // The garments need distinct ids (g0, g1), because draftClothItems passes the id to leave a
  // garment's own length out of the ticket's sum.
  const [item] = draftClothItems(cloths.map((cloth, at) => ({ ...line, orderDetailId: `g${at}`, cloth })));
  // An empty list of cloths gives no item; failing here also narrows the type for the return
  // below.
  if (!item) throw new Error("The ticket has no cloth.");
  const counter = { catalogue, onHand: new Map([["lawn", 4]]), currencyCode: "IRT", online: true } as const;
  // `shop` comes last so that a case can pass `onHand: undefined`: the key is present and replaces
  // the default map, which is how unread stock is simulated.
  return clothLineViewOf({ item: { ...item, puttingBack }, gate: undefined, ...counter, ...shop });
}

/**
 * An array inside toMatchObject must match in length, so this also says that there is exactly one
 * issue.
 */
const refused = (code: string) => ({ state: "unavailable", issues: [{ code }] });

// At 200 a metre, 2.5 m make 500, less 100 is 400, and 4 - 2.5 leaves 1.5. Two garments of 2 and 3
// m take 5 of 4, hence -1. Putting 2 m back raises the stock to 6, so a length of 6 leaves 0. A
// discount of 700 on 500 is shown as 500, yet still refused.
it.each<[string, DraftCloth[], Shop, object]>([
  ["within stock", [lawn(2.5, { discountAmount: 100 })], {}, { state: "ok", after: 1.5, gross: 500, amount: 400 }],
  ["beyond stock with another garment", [lawn(2), lawn(3)], {}, { state: "blocked", onTicket: 5, after: -1 }],
  ["approved on another garment", [lawn(2), lawn(3, { override: APPROVAL })], {}, { state: "approved" }],
  ["beyond the approval", [lawn(2.5), lawn(3, { override: APPROVAL })], {}, { state: "reblocked", approval: APPROVAL }],
  ["that sells beyond stock", [lawn(5)], { product: { sellWhenOutOfStock: true } }, { state: "warn", after: -1 }],
  ["whose old length goes back", [lawn(6)], { puttingBack: 2 }, { state: "ok", onHand: 6, after: 0 }],
  ["whose stock is being read", [lawn(1)], { onHand: undefined }, { state: "checking", amount: 200 }],
  ["that never had stock", [lawn(1)], { onHand: new Map() }, { state: "blocked", onHand: 0 }],
  ["that is not counted", [lawn(9)], { variant: { tracked: false } }, { state: "untracked", onHand: null }],
  ["that is gone", [lawn(1, { variantId: "x" })], {}, { ...refused("not_on_sale"), amount: 0 }],
  [
    "with too large a discount",
    [lawn(2.5, { discountAmount: 700 })],
    {},
    { ...refused("discount_exceeds_amount"), discount: 500, amount: 0 },
  ],
  ["switched off", [lawn(1)], { gate: "cloth_off" }, { ...refused("cloth_off"), amount: 200 }],
  ["of the customer", [{ kind: "own", note: " bias " }], {}, { state: "untracked", note: "bias", amount: 0 }],
  ["of the customer, switched off", [{ kind: "own" }], { gate: "cloth_off" }, refused("cloth_off")],
])("checks cloth %s", (_, cloths, shop, expected) => {
  expect(viewOf(cloths, shop)).toMatchObject(expected);
});

it("summarises cloth by its title or else its SKU, and gives no amount without a price", () => {
  const summary = (shop: Shop) => clothSummaryText(viewOf([lawn(2)], shop), { kind: "stock" }, t);
  // An empty title falls back to the SKU, and pieces are written without a unit.
  expect([summary({}), summary({ product: { title: "", unit: "pcs" } })]).toEqual(["Lawn · 2 m", "L-1 · 2"]);
  // An unknown variant has no unit price, so the text is undefined even though the amount is 0.
  expect(clothAmountText(viewOf([lawn(1, { variantId: "x" })]))).toBeUndefined();
});

describe("cloth of a committed garment", () => {
  // Holds an approver and a reason but no approved quantity, which matters when it is read back.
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
    // toStrictEqual counts a key set to undefined as a difference, so unused keys must be left out
    // altogether. The approval comes back with 2.5, the length sold.
    expect(clothChoiceOfLine(sold)).toStrictEqual({
      ...choice,
      discountAmount: 500,
      override: { ...APPROVAL, quantity: 2.5 },
    });
    // A zero discount and an unknown reason both vanish, leaving the bare choice.
    expect(clothChoiceOfLine({ ...sold, discount: money(0, "IRT"), overrideReason: "old" })).toStrictEqual(choice);
  });

  it("is listed at its net amount", () => {
    expect(storedClothRailEntry(sold, t).amount).toBe(formatAmount(2500, "IRT"));
  });

  it("can go back into stock only if it was counted and its garment can be cancelled", () => {
    const garment = (id: string, more: Partial<OrderDetail> = {}) =>
      documentFor("order_details", { id, status: "pending", cloth: sold, ...more });
    // The last three each fail one condition: the status, the counting, or the kind of cloth.
    const garments = [
      garment("a"),
      garment("b"),
      garment("delivered", { status: "delivered" }),
      garment("uncounted", { cloth: { ...sold, tracked: false } }),
      garment("own", { cloth: { kind: "own" } }),
    ];
    const idsFor = (target: "order" | { id: string }) =>
      clothRestockGarments(garments, target).map((found) => found.garment.id);
    expect([idsFor("order"), idsFor({ id: "b" })]).toEqual([["a", "b"], ["b"]]);
  });
});
