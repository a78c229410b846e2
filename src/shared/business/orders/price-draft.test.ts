/*
 * Prices small drafts against a made-up shop and checks the lines and refusals that come out.
 * `sourcesOf` builds the stock sources from a `Shop`, and `priced` adds an empty order form and
 * the inventory settings before it calls `priceDraft`. Two tests call `checkStock` directly,
 * because they need `puttingBack` or `stored`, which `priceDraft` does not pass on. As the form
 * asks for nothing, amounts come from the cloth or goods alone.
 */
import { expect, test } from "vitest";
import { priceDraft } from "#shared/business/orders/price-draft.ts";
import { DEFAULT_INVENTORY_SETTINGS } from "#shared/business/stock/inventory-settings.ts";
import { checkStock, type StockSources } from "#shared/business/stock/stock-line.ts";
import { sample } from "#shared/business/testing/documents.ts";
import type { DraftCloth, DraftGoods, StockOverride } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { ProductVariant } from "#shared/collections/product-variant/product-variant.schema.ts";
import type { Product } from "#shared/collections/product/product.schema.ts";
import { money } from "#shared/utils/money.ts";

/**
 * Covers exactly 5, so that 2 + 3 on one ticket passes and 2.5 + 3 does not.
 */
const APPROVAL: StockOverride = { approvedById: "m", approvedByName: "Mina", reason: "count_wrong", quantity: 5 };

interface Shop {
  readonly product?: Partial<Product>;
  readonly variant?: Partial<ProductVariant>;
  /**
   * Left out, it means 4. Given as `undefined`, it means that the stock is still being read.
   */
  readonly onHand?: number | undefined;
  readonly online?: boolean;
  /**
   * Read by `priced` alone; `sourcesOf` ignores it.
   */
  readonly clothOnTickets?: boolean;
}

/** A shop with 4 m of lawn at 200. */
function sourcesOf({ product, variant, online = true, ...shop }: Shop): StockSources {
  const lawn = {
    product: sample("products", {
      id: "p",
      title: "Lawn",
      options: [],
      status: "active",
      unit: "m",
      quantityPrecision: 2,
      sellWhenOutOfStock: false,
      ...product,
    }),
    variant: sample("product_variants", {
      id: "lawn",
      productId: "p",
      optionValueIds: [],
      active: true,
      tracked: true,
      price: money(200, "IRT"),
      ...variant,
    }),
  };
  return {
    currencyCode: "IRT",
    online,
    // `in` tells an explicit `undefined` from a missing key. With `shop.onHand ?? 4` the
    // `checking` case would find 4 in stock.
    onHandOf: () => ("onHand" in shop ? shop.onHand : 4),
    sourceOf: (variantId) => (variantId === "lawn" ? lawn : undefined),
  };
}

/**
 * `more` is spread last, so a case can replace even the `variantId`.
 */
const lawn = (quantity: number, more: Partial<DraftCloth> = {}): DraftGoods & DraftCloth => ({
  kind: "stock",
  variantId: "lawn",
  quantity,
  saleMovementId: "sale",
  saleCancelMovementId: "undo",
  ...more,
});

function priced(
  businessLine: "mens" | "retail",
  drawn: readonly { readonly cloth?: DraftCloth; readonly goods?: DraftGoods }[],
  shop: Shop = {},
) {
  const { clothOnTickets = true } = shop;
  const inventorySettings = { ...DEFAULT_INVENTORY_SETTINGS, clothOnTickets };
  const line = { clientOrderDetailId: "c", quantity: 1, pricingTier: "normal", entries: [] } as const;
  // The ids `g0`, `g1` must differ, because a garment's own quantity is left out by id when the
  // rest of the ticket is added up.
  return priceDraft(
    drawn.map((one, at) => ({ ...line, ...one, orderDetailId: `g${at}` })),
    businessLine,
    {
      ...sourcesOf(shop),
      storeId: "store",
      chain: { groups: [], fields: [], options: [], storePrices: [] },
      businessLineWorkflow: undefined,
      brand: { inventoryEnabled: true, inventorySettings },
      tax: undefined,
    },
  );
}

/**
 * `toMatchObject` allows more fields on the issue, but not a second issue.
 */
const refused = (code: string) => ({ state: "unavailable", issues: [{ code }] });

// Each case describes the cloth of the first garment only; a second garment is there to use up
// stock or to bring an approval. Within stock, 2.5 at 200 is 500 gross, less 100 is 400, and 4 -
// 2.5 leaves 1.5. A discount of 700 on the same length is shown as 500, and the line is refused.
test.each<[string, DraftCloth[], Shop, object]>([
  [
    "within stock",
    [lawn(2.5, { discountAmount: 100 })],
    {},
    {
      state: "ok",
      after: 1.5,
      gross: 500,
      amount: 400,
      saleCancelMovementId: "undo",
      cloth: { discount: money(100, "IRT") },
    },
  ],
  ["beyond stock with another garment", [lawn(2), lawn(3)], {}, { state: "blocked", onTicket: 5, after: -1 }],
  ["approved on another garment", [lawn(2), lawn(3, { override: APPROVAL })], {}, { state: "approved" }],
  ["beyond the approval", [lawn(2.5), lawn(3, { override: APPROVAL })], {}, { state: "reblocked", approval: APPROVAL }],
  ["that sells beyond stock", [lawn(5)], { product: { sellWhenOutOfStock: true } }, { state: "warn", after: -1 }],
  ["whose stock is being read", [lawn(1)], { onHand: undefined }, { state: "checking", amount: 200 }],
  ["that never had stock", [lawn(1)], { onHand: 0 }, { state: "blocked", onHand: 0 }],
  [
    "that is not counted",
    [lawn(9)],
    { variant: { tracked: false } },
    { state: "untracked", onHand: null, saleCancelMovementId: undefined },
  ],
  ["that is gone", [lawn(1, { variantId: "x" })], {}, { ...refused("not_on_sale"), amount: 0 }],
  [
    "with too large a discount",
    [lawn(2.5, { discountAmount: 700 })],
    {},
    { ...refused("discount_exceeds_amount"), discount: 500, amount: 0 },
  ],
  ["switched off", [lawn(1)], { clothOnTickets: false }, { ...refused("cloth_off"), amount: 200 }],
  [
    "of the customer",
    [{ kind: "own", note: " bias " }],
    {},
    { state: "untracked", cloth: { kind: "own", note: "bias" }, amount: 0 },
  ],
  ["of the customer, switched off", [{ kind: "own" }], { clothOnTickets: false }, refused("cloth_off")],
])("checks cloth %s", (_, cloths, shop, expected) => {
  const { lines, refusals } = priced(
    "mens",
    cloths.map((cloth) => ({ cloth })),
    shop,
  );
  expect(lines[0]?.cloth).toMatchObject(expected);
  // Works both ways: `warn`, `approved`, `checking` and `untracked` must leave the whole draft
  // without a refusal.
  expect(refusals.length > 0).toBe(["blocked", "reblocked", "unavailable"].includes(lines[0]?.cloth?.state ?? ""));
});

test("cloth whose old length goes back counts that length as stock, also from an empty shelf", () => {
  const longer = { orderDetailId: "g", drawn: lawn(6), puttingBack: 2 };
  // The shelf has 4 and 2 go back, so 6 can be sold and 0 are left.
  expect(checkStock(longer, undefined, sourcesOf({}))).toMatchObject({ state: "ok", onHand: 6, after: 0 });
  expect(checkStock({ ...longer, drawn: lawn(2) }, undefined, sourcesOf({ onHand: 0 }))).toMatchObject({ state: "ok" });
});

// The new price is the average over both lengths: (3 × 200 + 1 × 300) / 4 = 225. The amount
// follows from the rounded price: (4 × 1087 + 10 × 1400) / 14 is about 1310.57, so 1311, and 14 ×
// 1311 = 18,354 rather than 18,348.
test.each([
  ["m", 200, 3, 300, 4, 225, 900],
  ["m", 300, 3, 200, 4, 275, 1100],
  ["m", 1087, 4, 1400, 14, 1311, 18_354],
  ["m", 5000, 3.07, 5000, 3.5, 5000, 17_500],
  ["cm", 500, 200, 600, 450, 556, 250_200],
] as const)(
  "in %s, sold at %i for %d and lengthened at %i to %d, cloth has one price and no discount",
  (unit, agreed, sold, today, length, price, amount) => {
    const shop = sourcesOf({
      product: { unit, quantityPrecision: unit === "m" ? 2 : 0 },
      variant: { price: money(today, "IRT") },
      onHand: 900,
    });
    const first = checkStock({ orderDetailId: "g", drawn: lawn(sold) }, undefined, shop).cloth!;
    // The shop knows only today's price, so the price agreed at the first sale is put in by hand.
    const stored = { ...first, unitPrice: money(agreed, "IRT") };
    const longer = checkStock({ orderDetailId: "g", drawn: lawn(length), stored }, undefined, shop);
    expect(longer.cloth).toMatchObject({ unitPrice: { amount: price } });
    // A cheaper old length must show in the unit price, not as a discount on today's price.
    expect(longer.cloth).not.toHaveProperty("discount");
    expect(longer.amount).toBe(amount);
  },
);

test.each<[string, Shop, number]>([
  ["warn", { product: { sellWhenOutOfStock: true } }, 300],
  ["untracked", { variant: { tracked: false } }, 300],
  ["needs_connection", { product: { externalRefs: { shopifyGid: "gid://1" } } }, 300],
  ["quantity_shape", { product: { unit: "pcs", quantityPrecision: 0 } }, 300],
])("goods that are special are %s", (state, shop, amount) => {
  const { kind: _cloth, ...goods } = lawn(1.5);
  // `shop` comes last, so a case could override the empty shelf and the lost connection.
  const { lines, refusals } = priced("retail", [{ goods }], { onHand: 0, online: false, ...shop });
  const { state: shown, issues = [] } = lines[0]?.goods ?? {};
  // Compares the code of the first issue, or the state if there is none. The amount stays 1.5 ×
  // 200 = 300 even for goods that are refused.
  expect([issues[0]?.code ?? shown, lines[0]?.row.unitAmount.amount]).toEqual([state, amount]);
  // For goods without issues both sides are empty, which also proves that no goods issue was
  // reported.
  expect(refusals.flatMap(({ goodsIssues = [] }) => goodsIssues)).toEqual(issues);
});

test("the largest approval of a variant covers all of its goods, and is stored with them", () => {
  const { kind: _cloth, ...goods } = lawn(3, { override: { ...APPROVAL, quantity: 3 } });
  // The two lines draw 3 + 2 = 5. The first has an approval for 3 only, so the second line's
  // approval decides: 4 refuses both lines, 5 lets both through.
  const beside = (quantity: number) =>
    priced("retail", [{ goods }, { goods: { ...goods, quantity: 2, override: { ...APPROVAL, quantity } } }]);
  expect(beside(4).refusals).toHaveLength(2);
  expect(beside(5)).toMatchObject({
    refusals: [],
    lines: [{ row: { goodsLine: { overrideApprovedByName: "Mina", overrideReason: "count_wrong" } } }, {}],
  });
});
