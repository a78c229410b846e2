/*
 * Checks which steps an order plan contains, in which order, and which inputs the planner refuses.
 * The fixtures build one valid order, and each case overrides the part it is about.
 */
import { expect, test } from "vitest";
import type { GoodsLine } from "#shared/collections/order-detail/order-detail.blocks.ts";
import { MAX_GARMENT_DESIGN_JSON_CHARS } from "#shared/constants/patterns.ts";
import { money } from "#shared/utils/money.ts";
import { type CreateOrderInput, planCreateOrder, type PlannedGarment } from "#ui/db/orders/create-order-plan.ts";
import { documentFor } from "#ui/db/testing/documents.ts";

/**
 * The numbers fit the garment fixture: 2.5 at 200 gives its unit amount of 500. Changing the
 * quantity to 2 gives 400, which is how one case below gets its refusal.
 */
const SILK: GoodsLine = {
  variantId: "silk",
  productId: "silk",
  title: "Silk",
  sku: "SILK",
  unit: "m",
  quantityPrecision: 2,
  quantity: 2.5,
  unitPrice: money(200, "IRT"),
  tracked: true,
  saleMovementId: "sale",
};
/**
 * Both fields change together, since a line that is untracked but still names a sale movement is
 * refused.
 */
const UNTRACKED = { tracked: false, saleMovementId: undefined };

const garment = (detailNumber: number, fields: Partial<PlannedGarment> = {}): PlannedGarment => ({
  ...documentFor("order_details", { id: `line-${detailNumber}`, detailNumber, unitAmount: money(500, "IRT") }),
  cloth: undefined,
  ...fields,
});
const goods = (line: Partial<GoodsLine> = {}) => ({
  goods: { goodsLine: { ...SILK, ...line }, saleCancelMovementId: "undo" },
});
const CLOTH = { cloth: { cloth: { ...SILK, kind: "stock" }, saleCancelMovementId: "undo" } } as const;
const design = (orderDetailId: string, setName = "Lotus") =>
  documentFor("garment_designs", { id: `design-${orderDetailId}`, orderDetailId, setName });

/**
 * The overrides are spread last and replace whole fields, so a case that passes garments loses the
 * default one.
 */
const plan = (input: Partial<CreateOrderInput>) =>
  planCreateOrder({
    executionId: "run",
    brandId: "brand",
    storeId: "store",
    businessLine: "tappe",
    createdById: "maryam",
    createdByName: "Maryam",
    order: documentFor("orders", { id: "order" }),
    garments: [garment(1)],
    now: "2026-05-14T10:00:00.000Z",
    ...input,
  });

// In the first case garment 2 is untracked and gets no selling step, while 1 and 3 do. In the
// second, garment 1 has untracked cloth and needs no cancelling id, and the designs are saved
// before the cloth of garment 2 is sold.
test.each<[Partial<CreateOrderInput>, string]>([
  [
    { businessLine: "retail", garments: [garment(1, goods()), garment(2, goods(UNTRACKED)), garment(3, goods())] },
    "create-order create-garment-1 create-garment-2 create-garment-3 sell-goods-1 sell-goods-3",
  ],
  [
    {
      garments: [garment(1, { cloth: { cloth: { ...SILK, ...UNTRACKED, kind: "stock" } } }), garment(2, CLOTH)],
      designs: [design("line-1"), design("line-2")],
    },
    "create-order create-garment-1 create-garment-2 save-design-1 save-design-2 sell-cloth-2",
  ],
])("stock is written last, and only for tracked variants (%#)", (input, steps) => {
  expect(plan(input).steps.map(({ id }) => id)).toEqual(steps.split(" "));
});

// Each text is a fragment of the expected error message and also completes the test's title. In
// the size case the set name alone has as many characters as the limit, so the design's other
// fields take it over.
test.each<[string, Partial<CreateOrderInput>]>([
  ["needs at least one garment", { garments: [] }],
  ["which is not on this order", { designs: [design("stranger")] }],
  ["rides only on a garment an artisan makes", { businessLine: "retail", designs: [design("line-1")] }],
  ["nobody is named", { createdByName: "", designs: [design("line-1")] }],
  ["over the size a push carries", { designs: [design("line-1", "x".repeat(MAX_GARMENT_DESIGN_JSON_CHARS))] }],
  ["or a quantity other than 1", { garments: [garment(1, { ...goods(), quantity: 2 })] }],
  ["was not priced by", { garments: [garment(1, goods({ quantity: 2 }))] }],
  ["names its sale movement exactly when", { garments: [garment(1, goods({ tracked: false }))] }],
  ["never beside a goods line", { garments: [garment(1, { ...goods(), ...CLOTH })] }],
  ["cloth rides only on", { businessLine: "cleaning", garments: [garment(1, { cloth: { cloth: { kind: "own" } } })] }],
  ["the id that would cancel it", { garments: [garment(1, { cloth: { cloth: CLOTH.cloth.cloth } })] }],
])("an invalid input is refused with a message about: %s", (message, input) => {
  // The call is wrapped because the planner throws at once, and a string given to `toThrow` only
  // has to occur within the message.
  expect(() => plan(input)).toThrow(message);
});
