/*
 * Checks the bodies that create, edit or advance a purchase order, and the queries that list
 * orders and incoming goods. Creation and editing share the same line and charge lists, so both
 * obey the same limits. Edits and steps also carry the revision the sender last saw. Lines and
 * charges refuse undeclared keys, while the requests around them drop such keys.
 */
import {
  MAX_INCOMING_VARIANT_IDS,
  MAX_PURCHASE_CHARGES,
  MAX_PURCHASE_ORDER_LINES,
  PURCHASE_CHARGE_KINDS,
  PURCHASE_ORDER_STATUSES,
} from "#shared/constants/stock.ts";
import {
  businessDateSchema,
  changesSomething,
  expectedVersionSchema,
  id,
  optionalLongTextSchema,
  optionalShortTextSchema,
  optionalText,
  plainObject,
  reasonSchema,
  strictObject,
} from "#shared/inputs/blocks.ts";
import { eachOnceBy, list } from "#shared/inputs/blocks/lists.ts";
import { nonNegativeMoneySchema, positiveMoneySchema } from "#shared/inputs/blocks/money.ts";
import { positiveQuantitySchema } from "#shared/inputs/blocks/quantities.ts";
import { commaList, onlyTrueSchema, queryPage } from "#shared/inputs/blocks/queries.ts";
import { z } from "#shared/inputs/zod.ts";

/**
 * Optional in every request here, so a handler must cope with its absence.
 */
const brandId = id("brand").optional();

// ── Lines and charges ────────────────────────────────────────────────────────

export const purchaseQuantitySchema = positiveQuantitySchema;

/**
 * The quantity must be above zero, but the unit cost may be 0, for goods that come free.
 */
export const purchaseOrderLineInputSchema = strictObject({
  variantId: id("variant"),
  orderedQuantity: purchaseQuantitySchema,
  unitCost: nonNegativeMoneySchema,
});

/** What a purchase costs beside the goods. */
export const purchaseChargeInputSchema = strictObject({
  kind: z.enum(PURCHASE_CHARGE_KINDS),
  amount: positiveMoneySchema,
  note: optionalShortTextSchema,
  /** Whether the supplier charges it, not somebody else. */
  onSupplierBill: z.boolean().optional(),
});

/**
 * A variant may stand on one line only, and every line that repeats it gets an issue, not just the
 * later one. An empty list passes.
 */
export const purchaseOrderLinesSchema = list(purchaseOrderLineInputSchema)
  .max(MAX_PURCHASE_ORDER_LINES)
  .superRefine(eachOnceBy("variantId"));
/**
 * Unlike lines, charges may repeat a kind: two freight charges are accepted. Their amounts must be
 * above zero.
 */
export const purchaseOrderChargesSchema = list(purchaseChargeInputSchema).max(MAX_PURCHASE_CHARGES);

// ── Purchase orders ──────────────────────────────────────────────────────────

export const createPurchaseOrderSchema = plainObject({
  brandId,
  /** Receives the goods. */
  storeId: id("store"),
  supplierId: id("supplier"),
  expectedDate: businessDateSchema.optional(),
  note: optionalLongTextSchema,
  /** A draft may have none yet. */
  lines: purchaseOrderLinesSchema.optional(),
  charges: purchaseOrderChargesSchema.optional(),
});

/**
 * The store is not among the fields, so an edit cannot move the order. A null date is a change and
 * is kept, whereas an edit carrying nothing beyond the revision and brand is refused.
 */
export const updatePurchaseOrderSchema = plainObject({
  brandId,
  expectedRevision: expectedVersionSchema,
  supplierId: id("supplier").optional(),
  expectedDate: businessDateSchema.nullish(),
  note: optionalLongTextSchema.nullish(),
  lines: purchaseOrderLinesSchema.optional(),
  charges: purchaseOrderChargesSchema.optional(),
}).refine(changesSomething, "nothing_to_change");

/** For requests that need only the order's id, which is in the URL. */
export const purchaseOrderBrandOnlySchema = plainObject({ brandId });

export const purchaseOrderStepSchema = plainObject({ brandId, expectedRevision: expectedVersionSchema });

/**
 * A blank reason counts as none: { expectedRevision: 1, reason: " " } parses to {
 * expectedRevision: 1 }.
 */
export const purchaseOrderReasonStepSchema = plainObject({
  brandId,
  expectedRevision: expectedVersionSchema,
  reason: optionalText(reasonSchema),
});

// ── Queries ──────────────────────────────────────────────────────────────────

export const listPurchaseOrdersSchema = plainObject({
  brandId,
  storeId: id("store").optional(),
  supplierId: id("supplier").optional(),
  status: z.enum(PURCHASE_ORDER_STATUSES).optional(),
  overdue: onlyTrueSchema,
  ...queryPage(),
});

/** How much of the named variants is on order. */
export const listIncomingPurchasesSchema = plainObject({
  brandId,
  storeId: id("store"),
  variantIds: commaList(list(id("variant")).min(1).max(MAX_INCOMING_VARIANT_IDS)),
});
