/*
 * Validates the requests that create a garment, edit it, assign it a designer or a shelf, replace
 * its deliverables or change its status. The answers of the order form nest in three levels: a
 * group holds fields, and a field holds its selected options. Creating and editing use the same
 * nested schemas, so a change to them affects both. Requests for an existing garment spread
 * `versioned("garment")`, which brings the `id` and the `expectedVersion`. The order of the trial
 * and ready dates is checked here only on creation.
 */
import { ATTRIBUTE_INPUT_TYPES, ATTRIBUTE_OPTION_PRICING_TYPES, PRICING_TIERS } from "#shared/constants/catalogue.ts";
import { MAX_DELIVERABLES_PER_GARMENT } from "#shared/constants/field-limits.ts";
import { ORDER_DETAIL_STATUSES } from "#shared/constants/garment-statuses.ts";
import { MAX_TAX_RATE_PERCENT } from "#shared/constants/tax.ts";
import {
  assetRefSchema,
  businessDateSchema,
  clientIdSchema,
  countSchema,
  enumOf,
  id,
  optionalLongTextSchema,
  optionalShortTextSchema,
  optionalText,
  optionQuantitySchema,
  plainObject,
  positiveCountSchema,
  reasonSchema,
  shortTextSchema,
  versioned,
} from "#shared/inputs/blocks.ts";
import { list } from "#shared/inputs/blocks/lists.ts";
import { nonNegativeMoneySchema } from "#shared/inputs/blocks/money.ts";
import { taxPricingSchema } from "#shared/inputs/blocks/tax.ts";
import { z } from "#shared/inputs/zod.ts";
import { trialDateProblem } from "#shared/utils/business-date.ts";

// ── The answers of the order form, by which a garment is priced and printed ──

export const appliedOptionSchema = plainObject({
  optionId: id("option"),
  label: shortTextSchema,
  pricingType: z.enum(ATTRIBUTE_OPTION_PRICING_TYPES),
  quantity: optionQuantitySchema,
  unitLabel: optionalShortTextSchema,
  unitPrice: nonNegativeMoneySchema.optional(),
  lineTotal: nonNegativeMoneySchema.optional(),
});

/**
 * The schema does not tie `inputType` to the kind of value that is filled in. A field of type
 * SELECT without `selectedOptions` passes, so code that reads these answers has to handle a value
 * that is absent.
 */
export const appliedFieldSchema = plainObject({
  fieldId: id("field"),
  fieldLabel: optionalShortTextSchema,
  inputType: z.enum(ATTRIBUTE_INPUT_TYPES),
  ordinal: countSchema,
  selectedOptions: list(appliedOptionSchema).optional(),
  textValue: optionalLongTextSchema,
  numberValue: z.number().optional(),
  unit: optionalShortTextSchema,
  subtotal: nonNegativeMoneySchema.optional(),
});

/**
 * Money can appear at three levels: `lineTotal` on an option, and `subtotal` on a field and on a
 * group. Each is optional and is checked by itself as non-negative money. Whether the levels add
 * up is not compared here.
 */
export const appliedAttributeSchema = plainObject({
  groupId: id("group"),
  groupLabel: shortTextSchema,
  ordinal: countSchema,
  showOnCustomerReceipt: z.boolean(),
  fields: list(appliedFieldSchema),
  subtotal: nonNegativeMoneySchema.optional(),
});

// ── Garments ─────────────────────────────────────────────────────────────────

export const createGarmentSchema = plainObject({
  clientOrderDetailId: clientIdSchema,
  brandId: id("brand"),
  storeId: id("store"),
  orderId: id("order"),
  quantity: positiveCountSchema,
  pricingTier: z.enum(PRICING_TIERS),
  appliedAttributes: list(appliedAttributeSchema),
  /** Only records where the measurements came from. The applied values are authoritative. */
  sourceProfileId: id("customer profile").optional(),
  sourceProfileLabel: optionalShortTextSchema,
  /** The price of one piece. */
  unitAmount: nonNegativeMoneySchema,
  discount: nonNegativeMoneySchema.optional(),
  promisedDeliveryDate: businessDateSchema.optional(),
  trialDate: businessDateSchema.optional(),
  notes: optionalLongTextSchema,
  /** Goes together with `taxPricing`. Head office checks both against the branch's tax settings. */
  taxRatePercent: z.number().min(0).max(MAX_TAX_RATE_PERCENT).optional(),
  taxPricing: taxPricingSchema.optional(),
}).refine(({ trialDate, promisedDeliveryDate }) => trialDateProblem(trialDate, promisedDeliveryDate) === undefined, {
  error: "The trial must be on or before the ready date.",
  path: ["trialDate"],
});

/** The writer compares the trial date with the ready date, because that may come from the order. */
export const updateGarmentSchema = plainObject({
  ...versioned("garment"),
  quantity: positiveCountSchema.optional(),
  pricingTier: z.enum(PRICING_TIERS).optional(),
  appliedAttributes: list(appliedAttributeSchema).optional(),
  unitAmount: nonNegativeMoneySchema.optional(),
  discount: nonNegativeMoneySchema.optional(),
  promisedDeliveryDate: businessDateSchema.optional(),
  trialDate: businessDateSchema.nullish(),
  notes: optionalLongTextSchema,
});

/**
 * The designer is required, so this request can set or replace one but cannot clear it.
 */
export const assignGarmentDesignerSchema = plainObject({ ...versioned("garment"), designerId: id("designer") });

/**
 * As with the designer, a shelf must be named; leaving `shelfId` out is refused and does not take
 * the garment off its shelf.
 */
export const shelveGarmentSchema = plainObject({ ...versioned("garment"), shelfId: id("shelf") });

/** Replaces the stored list. */
export const setGarmentDeliverablesSchema = plainObject({
  ...versioned("garment"),
  deliverables: list(assetRefSchema).max(MAX_DELIVERABLES_PER_GARMENT),
});

/**
 * The reason is optional whatever the status is. A rule that some status needs a reason would have
 * to be applied where the garment's current state is known, or added here as a refinement.
 */
export const changeGarmentStatusSchema = plainObject({
  ...versioned("garment"),
  status: enumOf(ORDER_DETAIL_STATUSES),
  reason: optionalText(reasonSchema),
});
