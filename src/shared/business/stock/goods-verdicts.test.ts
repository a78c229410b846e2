import { describe, expect, test } from "vitest";
import { composeGoodsLine, type GoodsVerdict, type Sale } from "#shared/business/stock/goods-verdicts.ts";
import {
  clothGate,
  DEFAULT_INVENTORY_SETTINGS,
  quickLengthsFor,
  resolveInventorySettings,
} from "#shared/business/stock/inventory-settings.ts";
import { goodsLine, rupees, sample } from "#shared/business/testing/documents.ts";
import { money } from "#shared/utils/money.ts";

const product = sample("products", {
  id: "product",
  title: "Lawn",
  status: "active",
  unit: "m",
  quantityPrecision: 2,
  sellWhenOutOfStock: false,
});
const variant = sample("product_variants", {
  id: "variant",
  sku: "LAWN",
  optionValueIds: [],
  price: rupees(333),
  compareAtPrice: rupees(400),
});
const SALE: Sale = {
  product,
  variant,
  quantity: 2.5,
  onHand: 3,
  alreadyOnTicket: 0,
  currencyCode: "PKR",
  saleMovementId: "sale",
};

const approval = (quantity: number) =>
  ({ approvedById: "sana", approvedByName: "Sana", reason: "count_wrong", quantity }) as const;
const codesOf = (verdict: GoodsVerdict) => (verdict.ok ? verdict.notes : verdict.issues).map(({ code }) => code);

describe("a goods line", () => {
  test("is sold at the store's price, and keeps no approval that it did not need", () => {
    const branchPrice = sample("product_variant_store_prices", { price: rupees(301) });
    expect(composeGoodsLine({ ...SALE, branchPrice, override: approval(9) })).toEqual({
      ok: true,
      line: {
        goodsLine: goodsLine(301, 2.5, { tracked: true, saleMovementId: "sale" }),
        unitAmount: rupees(753),
        quantity: 1,
      },
      notes: [],
    });
  });

  test.each<[string, Partial<Sale>, string[]]>([
    ["an archived product", { product: { ...product, status: "archived" }, quantity: 0 }, ["not_on_sale"]],
    ["an inactive variant", { variant: { ...variant, active: false } }, ["not_on_sale"]],
    ["no quantity, in another currency", { quantity: 0, currencyCode: "USD" }, ["quantity_shape", "currency_mismatch"]],
    ["too fine a length", { quantity: 1.005 }, ["quantity_shape"]],
    ["half a piece", { product: { ...product, unit: "pcs" } }, ["quantity_shape"]],
    ["a sliver", { variant: { ...variant, price: rupees(49) }, quantity: 0.01 }, ["amount_rounds_to_zero"]],
    ["exactly what is there", { quantity: 0.2, alreadyOnTicket: 0.1, onHand: 0.3 }, []],
    ["more than is there", { alreadyOnTicket: 1 }, ["out_of_stock_blocked"]],
    ["more than was approved", { alreadyOnTicket: 1, override: approval(3.4) }, ["out_of_stock_blocked"]],
    ["untracked", { variant: { ...variant, tracked: false }, onHand: null }, []],
  ])("%s", (_, sale, codes) => {
    expect(codesOf(composeGoodsLine({ ...SALE, ...sale }))).toEqual(codes);
  });

  test("can exceed the stock, with a warning, where the product allows it", () => {
    const verdict = composeGoodsLine({
      ...SALE,
      product: { ...product, sellWhenOutOfStock: true },
      alreadyOnTicket: 0.6,
    });
    expect(verdict).toMatchObject({ ok: true, notes: [{ code: "out_of_stock_warning", after: -0.1 }] });
  });
});

test.each([
  [rupees(833), []],
  [rupees(834), ["discount_exceeds_amount"]],
  [rupees(-1), ["discount_shape"]],
  [rupees(0.5), ["discount_shape"]],
  [money(1, "USD"), ["discount_shape"]],
])("a discount of %j on cloth worth 833 is validated", (discount, codes) => {
  expect(codesOf(composeGoodsLine({ ...SALE, discount }))).toEqual(codes);
});

test("the brand's settings decide whether cloth is sold, and which quick lengths are offered", () => {
  const inventorySettings = { ...DEFAULT_INVENTORY_SETTINGS, clothOnTickets: true, quickLengths: { m: [2.25, 3] } };
  const brand = { inventoryEnabled: true, inventorySettings };
  expect([
    clothGate({ inventorySettings }, "mens"),
    clothGate({ inventoryEnabled: true }, "mens"),
    clothGate(brand, "cleaning"),
    clothGate(brand, "mens"),
  ]).toEqual(["inventory_off", "cloth_off", "not_production", undefined]);
  expect([quickLengthsFor(brand, "m", 1), quickLengthsFor(brand, "gaz", 0), quickLengthsFor(brand, "pcs", 0)]).toEqual([
    [3],
    [1, 2, 3, 4],
    [],
  ]);
  expect(resolveInventorySettings(brand)).toEqual(inventorySettings);
  expect(resolveInventorySettings(brand).quickLengths?.m).not.toBe(inventorySettings.quickLengths.m);
  expect(resolveInventorySettings(undefined).tagFields).not.toBe(DEFAULT_INVENTORY_SETTINGS.tagFields);
});
