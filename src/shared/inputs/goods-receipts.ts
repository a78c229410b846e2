/** Goods that arrive from a supplier: against a purchase order, or without one, as a quick receive. */
import {
  MAX_PURCHASE_CHARGES,
  MAX_RECEIPT_LINES,
  RECEIPT_AFTER_SHORT,
  RECEIPT_REJECT_REASONS,
} from "#shared/constants/stock.ts";
import {
  branchShape,
  businessDateSchema,
  expectedVersionSchema,
  id,
  optionalLongTextSchema,
  optionalShortTextSchema,
  plainObject,
  strictObject,
} from "#shared/inputs/blocks.ts";
import { list, refuseRepeats } from "#shared/inputs/blocks/lists.ts";
import { nonNegativeMoneySchema } from "#shared/inputs/blocks/money.ts";
import { nonNegativeQuantitySchema, positiveQuantitySchema } from "#shared/inputs/blocks/quantities.ts";
import { queryPage } from "#shared/inputs/blocks/queries.ts";
import { purchaseChargeInputSchema } from "#shared/inputs/purchase-orders.ts";
import { z } from "#shared/inputs/zod.ts";

// ── Lines ────────────────────────────────────────────────────────────────────

export const receiptQuantitySchema = nonNegativeQuantitySchema;

/**
 * Both ids are optional here because a line alone cannot tell which one it needs: that depends on
 * whether the receipt names a purchase order, and `createGoodsReceiptSchema` decides it. The
 * default of 0 means that the checks below can add and compare `rejectedQuantity` without testing
 * for `undefined`.
 */
export const receiptLineInputSchema = strictObject({
  purchaseOrderLineId: id("purchase order line").optional(),
  variantId: id("variant").optional(),
  acceptedQuantity: receiptQuantitySchema,
  /** The quantity refused on delivery. */
  rejectedQuantity: receiptQuantitySchema.default(0),
  rejectReason: z.enum(RECEIPT_REJECT_REASONS).optional(),
  rejectNote: optionalShortTextSchema,
  unitCost: nonNegativeMoneySchema.optional(),
});

/**
 * Holds the rules that a line can meet without knowing the kind of receipt. A line with 0
 * accepted, 3 rejected and a reason passes, since a delivery refused in full is still a receipt.
 */
export const receiptLinesSchema = list(receiptLineInputSchema)
  .min(1)
  .max(MAX_RECEIPT_LINES)
  .superRefine((lines, context) => {
    // The loop does not stop at the first fault, so one answer lists the issues of all lines.
    for (const [index, line] of lines.entries()) {
      const { acceptedQuantity, rejectedQuantity, rejectReason, rejectNote } = line;
      // The path is relative to the list. Inside a receipt the parser puts `lines` before it, so a
      // fault in the first line is reported at `lines.0.rejectReason`.
      const refuse = (message: string, ...path: string[]) =>
        context.addIssue({ code: "custom", path: [index, ...path], message });

      // Neither quantity can be negative, so the sum is 0 only when both are. The issue belongs to
      // the line as a whole and not to one field.
      if (acceptedQuantity + rejectedQuantity <= 0) refuse("nothing_received");
      if (rejectedQuantity > 0 && rejectReason === undefined) refuse("required_when_rejected", "rejectReason");
      // A note by itself is enough to be refused when nothing was rejected. The issue is placed on
      // `rejectReason` in that case too.
      if (rejectedQuantity === 0 && (rejectReason !== undefined || rejectNote !== undefined)) {
        refuse("only_when_rejected", "rejectReason");
      }
    }
  });

// ── Receipts ─────────────────────────────────────────────────────────────────

const receiptFields = {
  ...branchShape,
  /** Absent: a quick receive. */
  purchaseOrderId: id("purchase order").optional(),
  expectedPurchaseOrderRevision: expectedVersionSchema.optional(),
  supplierId: id("supplier").optional(),
  /** The supplier's invoice number. */
  invoiceNumber: optionalShortTextSchema,
  invoiceDate: businessDateSchema.optional(),
  note: optionalLongTextSchema,
  /** What becomes of an order that is not received in full. */
  afterShort: z.enum(RECEIPT_AFTER_SHORT).optional(),
  charges: list(purchaseChargeInputSchema).max(MAX_PURCHASE_CHARGES).optional(),
  lines: receiptLinesSchema,
};

/**
 * The presence of `purchaseOrderId` alone decides which of the two sets of rules applies.
 */
export const createGoodsReceiptSchema = plainObject(receiptFields).superRefine((receipt, context) => {
  const refuse: Refuse = (message, ...path) => context.addIssue({ code: "custom", path, message });
  const isQuick = receipt.purchaseOrderId === undefined;
  if (isQuick) checkQuickReceive(receipt, refuse);
  else checkOrderedReceipt(receipt, refuse);

  // Lines must differ in the id that identifies them. In an ordered receipt that is the order
  // line, so the same variant may appear twice if it stands on two order lines.
  const key = isQuick ? "variantId" : "purchaseOrderLineId";
  refuseRepeats(
    receipt.lines.map((line) => line[key]),
    (index) => ["lines", index, key],
    context,
  );
});

/**
 * Derived from the field shape and not from `createGoodsReceiptSchema`, whose own definition calls
 * the functions that take this type. It is the output type, so defaults are already filled in.
 */
type Receipt = z.output<z.ZodObject<typeof receiptFields>>;
type Refuse = (message: string, ...path: (string | number)[]) => void;

/** The supplier, the variants and their costs come from the purchase order. */
function checkOrderedReceipt({ expectedPurchaseOrderRevision, lines }: Receipt, refuse: Refuse): void {
  // The revision goes together with the order: required here, and refused in a quick receive.
  if (expectedPurchaseOrderRevision === undefined) {
    refuse("required_with_purchase_order", "expectedPurchaseOrderRevision");
  }
  for (const [index, { purchaseOrderLineId }] of lines.entries()) {
    if (purchaseOrderLineId === undefined) refuse("required", "lines", index, "purchaseOrderLineId");
  }
}

/**
 * With no order to supply them, the supplier and each line's variant and cost must be in the
 * request, and whatever refers to an order is refused. A first line with only a variant and 5
 * accepted pieces gets `required` at `lines.0.unitCost`.
 */
function checkQuickReceive(receipt: Receipt, refuse: Refuse): void {
  const { expectedPurchaseOrderRevision, supplierId, afterShort, lines } = receipt;
  if (expectedPurchaseOrderRevision !== undefined) refuse("purchase_order_only", "expectedPurchaseOrderRevision");
  if (supplierId === undefined) refuse("required_for_quick_receive", "supplierId");
  if (afterShort !== undefined) refuse("purchase_order_only", "afterShort");
  for (const [index, { purchaseOrderLineId, variantId, unitCost }] of lines.entries()) {
    if (purchaseOrderLineId !== undefined) refuse("purchase_order_only", "lines", index, "purchaseOrderLineId");
    if (variantId === undefined) refuse("required", "lines", index, "variantId");
    if (unitCost === undefined) refuse("required", "lines", index, "unitCost");
  }
}

export const listGoodsReceiptsSchema = plainObject({
  ...branchShape,
  supplierId: id("supplier").optional(),
  purchaseOrderId: id("purchase order").optional(),
  ...queryPage(),
});

/** For requests that need only the branch. */
export const receivingBranchSchema = plainObject(branchShape);

/** The quantity that a variant is ordered up to at a branch. `null` clears it. */
export const setOrderUpToSchema = plainObject({
  ...branchShape,
  variantId: id("variant"),
  orderUpTo: positiveQuantitySchema.nullable(),
});
