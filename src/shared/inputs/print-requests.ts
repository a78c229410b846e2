/** What staff phones ask a terminal of their branch to print, and what the terminal answers. */
import {
  MAX_PRODUCT_TAG_COUNT,
  MAX_PRODUCT_TAG_ROWS,
  PRINT_REQUEST_KINDS,
  PRODUCT_TAGS_REQUEST_KIND,
} from "#shared/constants/companion.ts";
import { MAX_REASON_LENGTH } from "#shared/constants/field-limits.ts";
import { ERROR_CODES } from "#shared/errors.ts";
import { clientIdSchema, enumOf, id, positiveCountSchema, strictObject } from "#shared/inputs/blocks.ts";
import { refuseLaterRepeats, list } from "#shared/inputs/blocks/lists.ts";
import { z } from "#shared/inputs/zod.ts";

/** One of an order's papers. */
export const createPrintRequestSchema = strictObject({
  id: clientIdSchema,
  kind: z.enum(PRINT_REQUEST_KINDS),
  orderId: id("order"),
  orderDetailId: id("garment").optional(),
  returnId: id("return").optional(),
  /** Who unlocked the phone. */
  requestedById: id("user"),
}).superRefine(({ kind, orderDetailId, returnId }, context) => {
  // Adds an issue without ending the check, so the garment and the return visit are judged
  // independently. A return slip that names a garment but no visit gets two issues.
  const refuse = (field: "orderDetailId" | "returnId", message: string) =>
    context.addIssue({ code: "custom", path: [field], message });

  // The garment is required for this one kind and refused for the others. Both ids are optional in
  // the object, so this is what ties them to the kind.
  if (kind === "garment_ticket") {
    if (orderDetailId === undefined) refuse("orderDetailId", "A garment ticket names the garment.");
  } else if (orderDetailId !== undefined) {
    // `garment_ticket` is ruled out in this branch, which is why the lookup has no text for it.
    refuse("orderDetailId", NAMES_NO_GARMENT[kind]);
  }
  if (kind === "return_slip") {
    if (returnId === undefined) refuse("returnId", "A return slip names the return visit.");
  } else if (returnId !== undefined) {
    refuse("returnId", "Only a return slip names a return visit.");
  }
});

/**
 * Needs an entry for every kind except `garment_ticket`, because the refusal finds its message by
 * kind. It may stand below the schema, since it is read during a parse and not while the schema is
 * built.
 */
const NAMES_NO_GARMENT = {
  customer_receipt: "A customer receipt covers the whole order and names no garment.",
  order_bundle: "An order's papers cover the whole order and name no garment.",
  return_slip: "A return slip covers one return visit and names no garment.",
} as const;

/**
 * The limit holds for one row. It bounds the tags of a variant only because the request refuses a
 * second row for the same variant; otherwise two rows of 999 would get past it.
 */
export const productTagRowSchema = strictObject({
  variantId: id("variant"),
  count: positiveCountSchema.max(MAX_PRODUCT_TAG_COUNT),
});

/**
 * Repeated variants are refused, not summed. The issue lands on each row after the first, so three
 * rows of one variant mark rows 1 and 2.
 */
export const createProductTagsRequestSchema = strictObject({
  id: clientIdSchema,
  kind: z.literal(PRODUCT_TAGS_REQUEST_KIND),
  /** Who unlocked the phone. */
  requestedById: id("user"),
  tags: list(productTagRowSchema)
    .min(1)
    .max(MAX_PRODUCT_TAG_ROWS)
    .superRefine(
      refuseLaterRepeats(
        ({ variantId }) => variantId,
        "variantId",
        "Each variant appears once; add its tags together.",
      ),
    ),
});

/** From the terminal that claimed the request. */
export const printRequestResultSchema = strictObject({
  outcome: z.enum(["printed", "failed"]),
  failureCode: enumOf(ERROR_CODES).optional(),
  failureReason: z.string().trim().min(1).max(MAX_REASON_LENGTH).optional(),
}).refine(({ outcome, failureCode }) => (outcome === "failed") === (failureCode !== undefined), {
  error: "A failed print names its code; a printed one names none.",
  path: ["failureCode"],
});
/**
 * The tie between outcome and code is checked at parsing but not expressed here: `failureCode`
 * stays optional in the type even when the outcome is "failed".
 */
export type PrintRequestResult = z.output<typeof printRequestResultSchema>;
