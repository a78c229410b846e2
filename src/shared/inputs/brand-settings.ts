import { PROFILE_PROMPT_MODES } from "#shared/constants/catalogue.ts";
import { TICKET_PAPER_SIZES } from "#shared/constants/papers.ts";
import { COUNT_MODES, MAX_QUICK_LENGTHS, PRODUCT_UNITS, TAG_FIELDS } from "#shared/constants/products.ts";
import { MAX_STOCK_QUANTITY } from "#shared/constants/stock.ts";
import { countSchema, lineSchema, plainObject, positiveCountSchema } from "#shared/inputs/blocks.ts";
import { duplicates, list } from "#shared/inputs/blocks/lists.ts";
import { z } from "#shared/inputs/zod.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import { quantityFitsPrecision } from "#shared/utils/quantities.ts";

// ── How work flows on a line ─────────────────────────────────────────────────

const ONLY_WITH_AN_ARTISAN = {
  requiresCuttingStep: "A line can start with cutting only if it goes to an artisan at all.",
  faultToAnotherArtisan: "A fault can go to a different artisan only if the line goes to an artisan at all.",
  offersTrial: "A line can offer trials only if it goes to an artisan at all.",
} as const;

export const businessLineWorkflowSchema = plainObject({
  requiresDesignerStep: z.boolean(),
  requiresCuttingStep: z.boolean().optional(),
  faultToAnotherArtisan: z.boolean().optional(),
  offersTrial: z.boolean().optional(),
  /** The most trials with changes for one garment. Kept while trials are off, in case they are switched on again. */
  maxTrials: positiveCountSchema.optional(),
  supportsRushPricing: z.boolean().optional(),
  profilePrompt: z.enum(PROFILE_PROMPT_MODES).optional(),
}).superRefine((workflow, context) => {
  if (workflow.requiresDesignerStep) return;
  for (const field of keysOf(ONLY_WITH_AN_ARTISAN)) {
    if (!workflow[field]) continue;
    context.addIssue({ code: "custom", path: [field], message: ONLY_WITH_AN_ARTISAN[field], input: true });
  }
});

export const businessLineWorkflowMapSchema = z.partialRecord(lineSchema, businessLineWorkflowSchema);

/** A branch can have its own, which overrides the brand's. */
export const designerTicketPaperMapSchema = z.partialRecord(lineSchema, z.enum(TICKET_PAPER_SIZES));

// ── Goods ────────────────────────────────────────────────────────────────────

/** The quick-pick lengths of cloth, for a unit with `maxPrecision` decimal places. */
export const quickLengthListSchema = (maxPrecision: number) =>
  list(
    z
      .number()
      .positive()
      .max(MAX_STOCK_QUANTITY)
      .refine(
        (length) => quantityFitsPrecision(length, maxPrecision),
        maxPrecision === 0
          ? "A quick length in centimetres is a whole number."
          : `A quick length has at most ${maxPrecision} decimal places.`,
      ),
  )
    .max(MAX_QUICK_LENGTHS)
    .refine((lengths) => !duplicates(lengths), "The same quick length is listed more than once.");

export const inventorySettingsSchema = plainObject({
  countMode: z.enum(COUNT_MODES),
  /** Days after the sale. Absent means no limit. */
  returnWindowDays: countSchema.optional(),
  exchangeWindowDays: countSchema.optional(),
  crossBranchReturns: z.boolean(),
  /** In the order in which they are printed. */
  tagFields: list(z.enum(TAG_FIELDS))
    .refine((fields) => !duplicates(fields), "The same tag field is listed more than once.")
    .refine(
      (fields) => !fields.includes("compareAtPrice") || fields.includes("price"),
      "The compare-at price prints only beside the price, so tick the price as well.",
    ),
  /** A unit without a list offers the suggested lengths. */
  quickLengths: plainObject({
    m: quickLengthListSchema(PRODUCT_UNITS.m.maxPrecision).optional(),
    gaz: quickLengthListSchema(PRODUCT_UNITS.gaz.maxPrecision).optional(),
    cm: quickLengthListSchema(PRODUCT_UNITS.cm.maxPrecision).optional(),
  }).optional(),
  /** Absent when off. */
  clothOnTickets: z.literal(true).optional(),
});
