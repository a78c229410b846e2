/**
 * The options of a field, with their prices and artisan rates. The operation checks whether the field's business line
 * sells by length or prices rush work. An option never moves to another field.
 */
import {
  ATTRIBUTE_OPTION_PRICING_TYPES,
  type AttributeOptionPricingType,
  PRICED_OPTION_PRICING_TYPES,
} from "#shared/constants/catalogue.ts";
import { checkRange } from "#shared/inputs/attribute-fields.ts";
import {
  countSchema,
  id,
  plainObject,
  positiveCountSchema,
  shortTextSchema,
  versioned,
} from "#shared/inputs/blocks.ts";
import { nonNegativeMoneySchema } from "#shared/inputs/blocks/money.ts";
import { quantityPrecisionSchema } from "#shared/inputs/blocks/quantities.ts";
import { orderedIds } from "#shared/inputs/id-lists.ts";
import { z } from "#shared/inputs/zod.ts";

/** Without a rush price, the normal one holds for rush work too. */
export const tieredPriceSchema = plainObject({
  normal: nonNegativeMoneySchema,
  rush: nonNegativeMoneySchema.optional(),
});

// ── Options ──────────────────────────────────────────────────────────────────

export const INLINE_OPTION_PRICE_REFUSAL =
  "An option added while taking an order cannot carry a standing price. Enter the amount on this order instead — the option is still saved for next time.";

export const createAttributeOptionSchema = plainObject({
  brandId: id("brand").optional(),
  fieldId: id("field"),
  label: shortTextSchema,
  ordinal: countSchema,
  pricingType: z.enum(ATTRIBUTE_OPTION_PRICING_TYPES),
  price: tieredPriceSchema.optional(),
  onByDefault: z.boolean().optional(),
  quantityMin: positiveCountSchema.optional(),
  quantityMax: positiveCountSchema.optional(),
  unitLabel: shortTextSchema.optional(),
  quantityPrecision: quantityPrecisionSchema.optional(),
  /** Added by a cashier while taking an order, which needs no manager. */
  createdInline: z.boolean().optional(),
  /** 0 is a valid rate: the option then earns nothing extra. */
  handPieceRate: nonNegativeMoneySchema.optional(),
})
  .superRefine(checkQuantityRange)
  .superRefine(checkPricingTypeAgreesWithPrice)
  .refine((option) => !inlineOptionCarriesStandingPrice(option), {
    error: INLINE_OPTION_PRICE_REFUSAL,
    path: ["pricingType"],
  });

export const updateAttributeOptionSchema = plainObject({
  ...versioned("option"),
  label: shortTextSchema.optional(),
  ordinal: countSchema.optional(),
  pricingType: z.enum(ATTRIBUTE_OPTION_PRICING_TYPES).optional(),
  price: tieredPriceSchema.optional(),
  onByDefault: z.boolean().optional(),
  quantityMin: positiveCountSchema.nullish(),
  quantityMax: positiveCountSchema.nullish(),
  unitLabel: shortTextSchema.nullish(),
  quantityPrecision: quantityPrecisionSchema.nullish(),
  createdInline: z.boolean().optional(),
  active: z.boolean().optional(),
  handPieceRate: nonNegativeMoneySchema.nullish(),
})
  .superRefine(checkQuantityRange)
  .superRefine(checkPricingTypeAgreesWithPrice);

export const reorderAttributeOptionsSchema = plainObject({
  brandId: id("brand").optional(),
  fieldId: id("field"),
  ids: orderedIds("option"),
});

/** An option that a cashier adds must not set a price or a rate for future orders. */
export const inlineOptionCarriesStandingPrice = (option: {
  readonly createdInline?: unknown;
  readonly handPieceRate?: unknown;
  readonly pricingType?: unknown;
}): boolean => option.createdInline === true && (option.handPieceRate !== undefined || isPriced(option.pricingType));

const isPriced = (pricingType: unknown): boolean => PRICED_OPTION_PRICING_TYPES.some((type) => type === pricingType);

function checkQuantityRange(
  option: { readonly quantityMin?: number | null; readonly quantityMax?: number | null },
  context: z.core.$RefinementCtx,
): void {
  checkRange(context, option.quantityMin, option.quantityMax, {
    path: ["quantityMax"],
    message: "The largest quantity cannot be below the smallest.",
  });
}

const PRICE_REFUSALS = {
  NONE: "An option that adds nothing must not carry a price.",
  FLAT: "A FLAT option needs a price.",
  PER_UNIT: "A PER_UNIT option needs a price.",
  VARIABLE: "A variable-priced option must not carry a stored price — the amount is entered on the order.",
} as const satisfies Record<AttributeOptionPricingType, string>;

/** Skipped for an edit that does not set the pricing type. */
function checkPricingTypeAgreesWithPrice(
  option: { readonly pricingType?: AttributeOptionPricingType; readonly price?: unknown },
  context: z.core.$RefinementCtx,
): void {
  const { pricingType, price } = option;
  if (pricingType === undefined || isPriced(pricingType) === (price !== undefined)) return;
  context.addIssue({ code: "custom", path: ["price"], message: PRICE_REFUSALS[pricingType], input: price });
}

// ── A branch's own figures ───────────────────────────────────────────────────

const branchOption = { brandId: id("brand").optional(), optionId: id("option"), storeId: id("store") };

export const upsertAttributeOptionStorePriceSchema = plainObject({ ...branchOption, price: tieredPriceSchema });

export const upsertAttributeOptionStoreHandRateSchema = plainObject({
  ...branchOption,
  handPieceRate: nonNegativeMoneySchema,
});
