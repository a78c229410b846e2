/**
 * Returns of goods. Head office records them, so the terminal sends each request whole. Most error messages are codes,
 * which the screen translates.
 */
import { MAX_SHORT_TEXT_LENGTH } from "#shared/constants/field-limits.ts";
import { PAYMENT_METHODS, PAYMENT_TYPES } from "#shared/constants/payments.ts";
import {
  MAX_PRODUCT_TITLE_LENGTH,
  MAX_SKU_LENGTH,
  MAX_TAX_CATEGORY_LENGTH,
  PRODUCT_UNITS,
} from "#shared/constants/products.ts";
import {
  MAX_RETURN_LINES,
  MAX_RETURN_PAYMENTS,
  MAX_STOCK_NOTE_LENGTH,
  RETURN_DISPOSITIONS,
  RETURN_REASONS,
  STOCK_OVERRIDE_REASONS,
} from "#shared/constants/stock.ts";
import {
  businessDateSchema,
  clientIdSchema,
  enumOf,
  id,
  optionalText,
  plainObject,
  positiveCountSchema,
  strictObject,
} from "#shared/inputs/blocks.ts";
import { countsOf, eachOnce, eachOnceBy, list } from "#shared/inputs/blocks/lists.ts";
import { nonNegativeMoneySchema, positiveMoneySchema } from "#shared/inputs/blocks/money.ts";
import { positiveQuantitySchema, quantityPrecisionSchema } from "#shared/inputs/blocks/quantities.ts";
import { datesInOrder, onlyTrueSchema, queryPage } from "#shared/inputs/blocks/queries.ts";
import { z } from "#shared/inputs/zod.ts";

export const returnQuantitySchema = positiveQuantitySchema;

/**
 * A blank note becomes undefined, so the rule for the reason "other" has only to compare with
 * undefined; a note of spaces does not satisfy it.
 */
const returnNoteSchema = optionalText(z.string().trim().max(MAX_STOCK_NOTE_LENGTH));

// ── Parts of a return ────────────────────────────────────────────────────────

const otherReasonIsExplained = ({ reason, note }: { readonly reason: string; readonly note?: string }): boolean =>
  reason !== "other" || note !== undefined;
/**
 * The path is relative to the object being refined: on a return line the issue appears at
 * lines.0.note, on an unlinked refund at note.
 */
const NOTE_REQUIRED = { error: "note_required", path: ["note"] };

/**
 * Two lines may name the same garment, for instance to return parts of it for different reasons,
 * as long as their entry ids differ. That rule needs the whole list, so createReturnSchema applies
 * it.
 */
export const returnLineInputSchema = strictObject({
  orderDetailId: id("garment"),
  /** Names this return on its order line; an exchange refers to it. */
  entryId: clientIdSchema,
  quantity: returnQuantitySchema,
  reason: z.enum(RETURN_REASONS),
  note: returnNoteSchema,
  disposition: z.enum(RETURN_DISPOSITIONS),
}).refine(otherReasonIsExplained, NOTE_REQUIRED);

/**
 * Refuses an empty text but accepts one of spaces, since nothing is trimmed.
 */
const snapshotText = z.string().min(1).max(MAX_SHORT_TEXT_LENGTH);

/** The goods as the order line will store them. Texts are snapshots, and are not trimmed. */
export const exchangeGoodsLineInputSchema = strictObject({
  variantId: id("variant"),
  productId: id("product"),
  title: z.string().min(1).max(MAX_PRODUCT_TITLE_LENGTH),
  variantLabel: snapshotText.optional(),
  sku: z.string().min(1).max(MAX_SKU_LENGTH),
  unit: enumOf(PRODUCT_UNITS),
  quantityPrecision: quantityPrecisionSchema,
  quantity: returnQuantitySchema,
  unitPrice: nonNegativeMoneySchema,
  compareAtPrice: nonNegativeMoneySchema.optional(),
  tracked: z.boolean(),
  /** Who approved the piece although it was out of stock. */
  overrideApprovedById: id("approver").optional(),
  overrideApprovedByName: snapshotText.optional(),
  overrideReason: z.enum(STOCK_OVERRIDE_REASONS).optional(),
  overrideNote: z.string().max(MAX_STOCK_NOTE_LENGTH).optional(),
  taxCategory: z.string().max(MAX_TAX_CATEGORY_LENGTH).optional(),
}).refine(
  ({ overrideApprovedById, overrideApprovedByName, overrideReason }) =>
    allOrNone([overrideApprovedById, overrideApprovedByName, overrideReason]),
  { error: "override_incomplete", path: ["overrideApprovedById"] },
);

/**
 * Only undefined counts as missing. Approver id and reason without the approver's name give a mix
 * and fail; three absent values pass, which is the usual sale from stock. The override note is not
 * part of the group and may be left out.
 */
const allOrNone = (values: readonly unknown[]): boolean =>
  values.every((value) => value === undefined) || values.every((value) => value !== undefined);

/**
 * This schema sees a single exchange, so it can only refuse an id repeated within it. Whether the
 * ids belong to returned lines, and whether another exchange claims them too, is settled in
 * createReturnSchema.
 */
export const exchangeLineInputSchema = strictObject({
  /** The id of the order line that is added for the goods. */
  clientOrderDetailId: id("garment"),
  returnEntryIds: list(clientIdSchema).min(1).max(MAX_RETURN_LINES).superRefine(eachOnce),
  goodsLine: exchangeGoodsLineInputSchema,
});

/**
 * The amount is above zero for refunds as well: the type tells the direction, not the sign. The
 * two refinements mirror each other, so a refund must name the payment it pays back and an
 * ordinary payment must not name one.
 */
export const returnPaymentInputSchema = strictObject({
  clientPaymentId: clientIdSchema,
  /** Reserved from the terminal's own counter. */
  paymentNumber: positiveCountSchema,
  type: enumOf(PAYMENT_TYPES),
  method: enumOf(PAYMENT_METHODS),
  amount: positiveMoneySchema,
  refundsPaymentId: id("payment").optional(),
})
  .refine(({ type, refundsPaymentId }) => type !== "refund" || refundsPaymentId !== undefined, {
    error: "required",
    path: ["refundsPaymentId"],
  })
  .refine(({ type, refundsPaymentId }) => type !== "payment" || refundsPaymentId === undefined, {
    error: "not_allowed",
    path: ["refundsPaymentId"],
  });

// ── Requests ─────────────────────────────────────────────────────────────────

/** One visit for one order: the returned goods, the exchanged goods and the payments. */
export const createReturnSchema = plainObject({
  clientReturnId: clientIdSchema,
  orderId: id("order"),
  recordedById: id("user"),
  lines: list(returnLineInputSchema).min(1).max(MAX_RETURN_LINES).superRefine(eachOnceBy("entryId")),
  exchangeLines: list(exchangeLineInputSchema).max(MAX_RETURN_LINES).superRefine(eachOnceBy("clientOrderDetailId")),
  /** Why it was taken although the brand's time for returns had passed, and who allowed it. */
  windowOverrideReason: returnNoteSchema,
  windowOverrideApproverId: id("approver").optional(),
  payments: list(returnPaymentInputSchema)
    .max(MAX_RETURN_PAYMENTS)
    .superRefine(eachOnceBy("clientPaymentId"))
    .superRefine(eachOnceBy("paymentNumber")),
})
  .refine((visit) => visit.windowOverrideReason !== undefined || visit.windowOverrideApproverId === undefined, {
    error: "override_pair",
    path: ["windowOverrideReason"],
  })
  .refine((visit) => visit.windowOverrideApproverId !== undefined || visit.windowOverrideReason === undefined, {
    error: "override_pair",
    path: ["windowOverrideApproverId"],
  })
  .superRefine(({ lines, exchangeLines }, context) => {
    // Lines and exchanges are separate lists, so the match between them can only be checked here,
    // on the whole visit.
    const returned = new Set(lines.map(({ entryId }) => entryId));
    // Counts claims across all exchanges, so every claimant of a shared entry is reported. With
    // only e1 returned, claims of ["e1", "e9"] and ["e1"] give e1 a count of 2 and e9 a count of
    // 1: both mentions of e1 are duplicates and e9 is unknown.
    const claims = countsOf(exchangeLines.flatMap(({ returnEntryIds }) => returnEntryIds));
    for (const [line, { returnEntryIds }] of exchangeLines.entries()) {
      for (const [position, entryId] of returnEntryIds.entries()) {
        // An unknown entry is reported as such even if it is claimed twice. A returned entry that
        // no exchange claims never comes up here, as goods may be returned without an exchange.
        const message = !returned.has(entryId) ? "unknown_entry" : claims.get(entryId) === 1 ? undefined : "duplicate";
        if (message === undefined) continue;
        const path = ["exchangeLines", line, "returnEntryIds", position];
        // Attaches the refused id to the issue; without it, zod would take the whole visit as the
        // input.
        context.addIssue({ code: "custom", path, message, input: entryId });
      }
    }
  });

/** A refund for goods whose sale is unknown. */
export const createUnlinkedRefundSchema = plainObject({
  clientRefundId: clientIdSchema,
  recordedById: id("user"),
  approverId: id("approver"),
  variantId: id("variant"),
  quantity: returnQuantitySchema,
  /** Paid back for each unit. */
  unitPrice: positiveMoneySchema,
  method: enumOf(PAYMENT_METHODS),
  reason: z.enum(RETURN_REASONS),
  note: returnNoteSchema,
  disposition: z.enum(RETURN_DISPOSITIONS),
}).refine(otherReasonIsExplained, NOTE_REQUIRED);

// ── Queries ──────────────────────────────────────────────────────────────────

export const listOrderReturnsSchema = plainObject({ orderId: id("order") });

/**
 * The variant is required, so sales cannot be listed for all goods at once.
 */
export const listGoodsSalesSchema = plainObject({ variantId: id("variant") });

/**
 * Covers exactly one day and is not paged, unlike the lists below with their optional period.
 */
export const listDayUnlinkedRefundsSchema = plainObject({ businessDate: businessDateSchema });

/**
 * The largest page a caller may ask for; a limit of "200" is still accepted.
 */
const MAX_PAGE = 200;
/**
 * Shared by both paged lists. The names from and to matter beyond the query itself, because
 * datesInOrder is given the whole parsed object.
 */
const filters = {
  brandId: id("brand").optional(),
  storeId: id("branch").optional(),
  from: businessDateSchema.optional(),
  to: businessDateSchema.optional(),
};
const page = queryPage(MAX_PAGE);
/**
 * Puts the issue on the end date, so that a form can mark one field.
 */
const PERIOD_REVERSED = { error: "before_from", path: ["to"] };

/**
 * The override filter can only be switched on: leaving it out lists all returns, and "false" is
 * refused instead of being read as the opposite filter.
 */
export const listReturnsSchema = plainObject({
  ...filters,
  reason: z.enum(RETURN_REASONS).optional(),
  /** Lists only returns accepted after the return window. */
  windowOverride: onlyTrueSchema,
  ...page,
}).refine(datesInOrder, PERIOD_REVERSED);

/**
 * Takes no reason or override filter; if sent, they are dropped without an issue and the list
 * comes back unfiltered by them.
 */
export const listUnlinkedRefundsSchema = plainObject({ ...filters, ...page }).refine(datesInOrder, PERIOD_REVERSED);
