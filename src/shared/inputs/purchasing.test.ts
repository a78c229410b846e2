/*
 * Runs supplier, purchase order and goods receipt schemas through one table of cases. Each row
 * holds a name, a schema, a raw input and the expected outcome. An object as the outcome means the
 * input is accepted and parses to exactly that; an array of "path: message" texts means it is
 * refused with those issues. The constants are valid pieces that rows spread and then spoil in one
 * or more places, so a change to a constant reaches many rows.
 */
import { expect, test } from "vitest";
import { createGoodsReceiptSchema, setOrderUpToSchema } from "#shared/inputs/goods-receipts.ts";
import {
  createPurchaseOrderSchema,
  listIncomingPurchasesSchema,
  listPurchaseOrdersSchema,
  purchaseOrderReasonStepSchema,
  updatePurchaseOrderSchema,
} from "#shared/inputs/purchase-orders.ts";
import {
  createSupplierSchema,
  listSupplierBalancesSchema,
  updateSupplierLinkSchema,
  updateSupplierSchema,
} from "#shared/inputs/suppliers.ts";
import { outcomeOf } from "#shared/inputs/testing.ts";
import type { z } from "#shared/inputs/zod.ts";

/**
 * Only the amount varies, since the limit at zero differs by field: 0 passes as a unit cost and
 * fails as a charge.
 */
const money = (amount: number) => ({ amount, currencyCode: "PKR" });
/**
 * The part an edit must always carry. By itself it changes nothing, which is why the row with
 * blank notes expects nothing_to_change.
 */
const revision = { expectedRevision: 1 };
/**
 * The smallest body that creates an order; the "draft" row expects it back as it is. Receipts
 * without an order reuse it, as they need a supplier too.
 */
const order = { storeId: "s1", supplierId: "u1" };
/**
 * A fraction of 2.5 and a cost of 0 are both valid here. The row that orders "too finely" swaps in
 * 0.0005, whose four decimals are too many, and still expects the repeated variant to be reported.
 */
const ordered = { variantId: "v1", orderedQuantity: 2.5, unitCost: money(0) };
const charge = { kind: "freight", amount: money(1) };
/**
 * It leaves out the rejected quantity on purpose: the "quick receive" row expects the schema to
 * add a 0.
 */
const received = { variantId: "v1", acceptedQuantity: 2.5, unitCost: money(100) };
/**
 * Having no purchaseOrderId makes it a quick receive, in which fields that refer to an order are
 * refused and each line must name its variant and cost.
 */
const receipt = { ...order, lines: [received] };
/**
 * The opposite case, with an order and its revision. Lines are then told apart by
 * purchaseOrderLineId, so the row repeating variant v1 three times expects duplicates only for the
 * two lines that share "l1".
 */
const against = { storeId: "s1", purchaseOrderId: "o1", expectedPurchaseOrderRevision: 2 };

// Some rows pin the order of steps inside a schema. Comma lists are trimmed, emptied of blanks and
// freed of repeats before they are counted: "u1," written 101 times is one id and passes, while
// 101 different ids are too many, and " , " leaves none and is too small. Lines without a variant,
// as in the quick receive of an order's goods, are reported as incomplete but not as duplicates of
// each other.
test.each<[string, z.ZodType, unknown, unknown]>([
  // Suppliers
  [
    "supplier",
    createSupplierSchema,
    { name: " Silk House ", phone: "۰۲۱", city: " " },
    { name: "Silk House", phone: "021" },
  ],
  ["supplier to change nothing of", updateSupplierSchema, { ...revision, notes: " " }, [": nothing_to_change"]],
  ["supplier without notes", updateSupplierSchema, { ...revision, notes: null }, { ...revision, notes: null }],
  [
    "supplier without terms",
    updateSupplierSchema,
    { ...revision, paymentTerms: null },
    ["paymentTerms: invalid_value"],
  ],
  ["link to change nothing of", updateSupplierLinkSchema, { brandId: "b" }, [": nothing_to_change"]],
  ["one balance", listSupplierBalancesSchema, { supplierIds: "u1,".repeat(101) }, { supplierIds: ["u1"] }],
  [
    "too many balances",
    listSupplierBalancesSchema,
    { supplierIds: Array.from({ length: 101 }, (_, index) => `u${index}`).join(",") },
    ["supplierIds: too_big"],
  ],

  // Purchase orders
  ["draft", createPurchaseOrderSchema, order, order],
  [
    "order of one variant twice, too finely",
    createPurchaseOrderSchema,
    { ...order, lines: [ordered, { ...ordered, orderedQuantity: 0.0005 }], charges: [{ ...charge, amount: money(0) }] },
    [
      "lines.1.orderedQuantity: too_many_decimals",
      "lines.0.variantId: duplicate",
      "lines.1.variantId: duplicate",
      "charges.0.amount: Amount must be more than zero.",
    ],
  ],
  [
    "order with too much on it",
    createPurchaseOrderSchema,
    {
      ...order,
      lines: Array.from({ length: 201 }, (_, index) => ({ ...ordered, variantId: `v${index}` })),
      charges: Array.from({ length: 11 }, () => charge),
    },
    ["lines: too_big", "charges: too_big"],
  ],
  [
    "order due any day",
    updatePurchaseOrderSchema,
    { ...revision, expectedDate: null },
    { ...revision, expectedDate: null },
  ],
  ["step without a reason", purchaseOrderReasonStepSchema, { ...revision, reason: " " }, revision],
  ["orders overdue", listPurchaseOrdersSchema, { overdue: "true" }, { overdue: true }],
  ["orders not overdue", listPurchaseOrdersSchema, { overdue: "false" }, ["overdue: invalid_value"]],
  [
    "variants on order",
    listIncomingPurchasesSchema,
    { storeId: "s1", variantIds: " b,, a ,b" },
    { storeId: "s1", variantIds: ["b", "a"] },
  ],
  ["no variants", listIncomingPurchasesSchema, { storeId: "s1", variantIds: " , " }, ["variantIds: too_small"]],

  // Goods receipts
  ["quick receive", createGoodsReceiptSchema, receipt, { ...receipt, lines: [{ ...received, rejectedQuantity: 0 }] }],
  [
    "quick receive of an order's goods",
    createGoodsReceiptSchema,
    {
      storeId: "s1",
      expectedPurchaseOrderRevision: 1,
      afterShort: "keep_open",
      lines: [{ ...received, purchaseOrderLineId: "l1" }, received, { acceptedQuantity: 1 }, { acceptedQuantity: 1 }],
    },
    [
      "expectedPurchaseOrderRevision: purchase_order_only",
      "supplierId: required_for_quick_receive",
      "afterShort: purchase_order_only",
      "lines.0.purchaseOrderLineId: purchase_order_only",
      "lines.2.variantId: required",
      "lines.2.unitCost: required",
      "lines.3.variantId: required",
      "lines.3.unitCost: required",
      "lines.0.variantId: duplicate",
      "lines.1.variantId: duplicate",
    ],
  ],
  [
    "receipt against an order",
    createGoodsReceiptSchema,
    {
      ...against,
      lines: [{ purchaseOrderLineId: "l1", acceptedQuantity: 0, rejectedQuantity: 2, rejectReason: "damaged" }],
    },
    {
      ...against,
      lines: [{ purchaseOrderLineId: "l1", acceptedQuantity: 0, rejectedQuantity: 2, rejectReason: "damaged" }],
    },
  ],
  [
    "receipt against no line of an order",
    createGoodsReceiptSchema,
    {
      ...against,
      expectedPurchaseOrderRevision: undefined,
      lines: [received, { ...received, purchaseOrderLineId: "l1" }, { ...received, purchaseOrderLineId: "l1" }],
    },
    [
      "expectedPurchaseOrderRevision: required_with_purchase_order",
      "lines.0.purchaseOrderLineId: required",
      "lines.1.purchaseOrderLineId: duplicate",
      "lines.2.purchaseOrderLineId: duplicate",
    ],
  ],
  [
    "rejections that don't add up",
    createGoodsReceiptSchema,
    {
      ...receipt,
      lines: [
        { ...received, variantId: "v1", acceptedQuantity: 0 },
        { ...received, variantId: "v2", rejectedQuantity: 2 },
        { ...received, variantId: "v3", rejectNote: "Torn" },
      ],
    },
    [
      "lines.0: nothing_received",
      "lines.1.rejectReason: required_when_rejected",
      "lines.2.rejectReason: only_when_rejected",
    ],
  ],
  [
    "level to clear",
    setOrderUpToSchema,
    { storeId: "s1", variantId: "v1", orderUpTo: null },
    { storeId: "s1", variantId: "v1", orderUpTo: null },
  ],
  ["level of nothing", setOrderUpToSchema, { storeId: "s1", variantId: "v1", orderUpTo: 0 }, ["orderUpTo: too_small"]],
])("%s", (_, schema, input, outcome) => {
  // The comparison is strict in two ways. A key that is present but undefined does not equal an
  // absent one, so dropped fields must really be gone, and issues must come in the listed order,
  // with those of single lines before those of the whole list.
  expect(outcomeOf(schema, input)).toStrictEqual(outcome);
});
