/*
 * Validates tax input: registration numbers, rates, business buyers, a brand's tax settings and
 * the query of the sales tax report. Small schemas for one value come first and are then combined
 * into strict objects, which refuse unknown keys. Pakistani records use an STRN and an NTN, while
 * Emirati ones put a TRN in the `strn` field, so the schema has to be picked by country before
 * parsing. The schemas are constants built while the module loads, so each must stand above those
 * that use it.
 */
import {
  BUSINESS_BUYER_NAME_MAX_LENGTH,
  FBR_TIERS,
  MAX_SALES_TAX_RATE_PERCENT,
  MAX_TAX_RATE_PERCENT,
  SHOP_CLOTH_MODES,
  TAX_AUTHORITIES,
  TAX_PRICINGS,
  TAX_RATE_MODES,
  TAX_REGISTRATION_MAX_LENGTH,
  TRN_DIGIT_COUNT,
} from "#shared/constants/tax.ts";
import { businessDateSchema, decimals, id, lineSchema, optionalText, strictObject } from "#shared/inputs/blocks.ts";
import { duplicates, list } from "#shared/inputs/blocks/lists.ts";
import { datesInOrder } from "#shared/inputs/blocks/queries.ts";
import { z } from "#shared/inputs/zod.ts";
import { RATE_DECIMALS } from "#shared/utils/quantities.ts";

// ── Numbers of a registration ────────────────────────────────────────────────

export const digitCount = (text: string): number => text.replace(/[^0-9]/g, "").length;

/**
 * The first character must be a digit, so empty text fails. `digitCount` ignores whatever is not a
 * digit and would find seven in "NTN 1234567"; this test is what refuses the letters.
 */
export const onlyDigitsAndSeparators = (text: string): boolean => /^[0-9][0-9 -]*$/.test(text);

/** The separators stay: the number is stored and printed as it was typed. */
const registrationNumber = (maxLength: number, digitCounts: readonly number[], message: string) =>
  z
    .string()
    .trim()
    .refine(
      (text) => text.length <= maxLength && onlyDigitsAndSeparators(text) && digitCounts.includes(digitCount(text)),
      message,
    );

export const strnSchema = registrationNumber(TAX_REGISTRATION_MAX_LENGTH.strn, [13], "An STRN has 13 digits.");
/**
 * "1234567" counts 7 digits and "1234567-8" counts 8, since the hyphen is not counted. It does
 * count towards the maximum length.
 */
export const ntnSchema = registrationNumber(
  TAX_REGISTRATION_MAX_LENGTH.ntn,
  [7, 8, 13],
  "An NTN has 8 digits (1234567-8) or 13.",
);
/**
 * Takes its maximum length from `strn` because a TRN is kept in that field.
 */
export const trnSchema = registrationNumber(
  TAX_REGISTRATION_MAX_LENGTH.strn,
  [TRN_DIGIT_COUNT],
  `A TRN has ${TRN_DIGIT_COUNT} digits.`,
);
/** For a record that does not say its country: an Emirati business keeps its TRN in `strn`. */
export const strnOrTrnSchema = registrationNumber(
  TAX_REGISTRATION_MAX_LENGTH.strn,
  [13, TRN_DIGIT_COUNT],
  "An STRN has 13 digits.",
);
/**
 * Trimmed first, then it must begin with a digit: "12.34" passes, ".34" and empty text do not.
 */
export const pctCodeSchema = z
  .string()
  .trim()
  .refine(
    (text) => text.length <= TAX_REGISTRATION_MAX_LENGTH.pctCode && /^[0-9][0-9.]*$/.test(text),
    "A PCT code is digits and dots.",
  );

// ── Rates and codes ──────────────────────────────────────────────────────────

export const rateSchema = z.number().min(0).max(MAX_TAX_RATE_PERCENT).superRefine(decimals(2));

/**
 * Allows finer rates than `rateSchema`, which stops at two decimals. The message spells out its
 * number, so it must be edited along with `RATE_DECIMALS`.
 */
export const salesTaxRatePercentSchema = z
  .number()
  .min(0, "A tax rate cannot be negative.")
  .max(MAX_SALES_TAX_RATE_PERCENT, `A sales tax rate is at most ${MAX_SALES_TAX_RATE_PERCENT}%.`)
  .superRefine(decimals(RATE_DECIMALS, "A sales tax rate has at most three decimals."));

/**
 * A repeated line gives one issue for the whole list, not one for each entry as `eachOnce` does.
 * An empty list passes.
 */
export const salesTaxableLinesSchema = list(lineSchema).refine(
  (lines) => !duplicates(lines),
  "Each line is listed once.",
);

export const authoritySchema = z.enum(TAX_AUTHORITIES);
/**
 * Given a list, `z.literal` accepts any one of its values, and unlike `z.enum` it can also hold
 * numbers.
 */
export const fbrTierSchema = z.literal(FBR_TIERS);
export const taxPricingSchema = z.enum(TAX_PRICINGS);

// ── Registrations and buyers ─────────────────────────────────────────────────

export const taxRegistrationSchema = strictObject({
  strn: optionalText(strnSchema),
  ntn: optionalText(ntnSchema),
  taxOffice: optionalText(z.string().trim().min(1).max(TAX_REGISTRATION_MAX_LENGTH.taxOffice)),
});

/** An Emirati brand keeps its TRN in the field that holds a Pakistani brand's STRN. */
export const vatRegistrationSchema = strictObject({ strn: optionalText(trnSchema) });

const buyerNameSchema = z.string().trim().min(1).max(BUSINESS_BUYER_NAME_MAX_LENGTH);

/**
 * Either number is enough. The rule spans two fields, so its issue is given the path `ntn` to show
 * up at a field rather than on the whole buyer.
 */
export const businessBuyerSchema = strictObject({
  name: buyerNameSchema,
  ntn: optionalText(ntnSchema),
  strn: optionalText(strnSchema),
}).refine(({ ntn, strn }) => ntn !== undefined || strn !== undefined, {
  error: "A business customer needs an NTN or an STRN.",
  path: ["ntn"],
});

/**
 * A TRN is the one number accepted here and is required, so no rule across fields is needed.
 */
export const vatBusinessBuyerSchema = strictObject({ name: buyerNameSchema, strn: trnSchema });

// ── Settings ─────────────────────────────────────────────────────────────────

const vatSettingsShape = {
  pricing: taxPricingSchema,
  rateMode: z.enum(TAX_RATE_MODES),
  ratePercent: rateSchema,
  lineRates: z.partialRecord(lineSchema, rateSchema).optional(),
  tagTaxNote: z.boolean(),
};

/**
 * Picks the shared fields one by one, so a field added to `vatSettingsShape` has to be added here
 * as well. Zod parses in the order of the shape, which places the PCT codes before `tagTaxNote` in
 * the result and in the order of issues.
 */
const taxSettingsShape = {
  pricing: vatSettingsShape.pricing,
  rateMode: vatSettingsShape.rateMode,
  ratePercent: vatSettingsShape.ratePercent,
  lineRates: vatSettingsShape.lineRates,
  pctCode: optionalText(pctCodeSchema),
  linePctCodes: z.partialRecord(lineSchema, pctCodeSchema).optional(),
  tagTaxNote: vatSettingsShape.tagTaxNote,
};

export const vatSettingsSchema = strictObject(vatSettingsShape);
export const taxSettingsSchema = strictObject(taxSettingsShape);
/**
 * What it adds is optional, so settings that pass `taxSettingsSchema` pass here too. The reverse
 * does not hold, because that schema refuses the extra keys.
 */
export const fbrTaxSettingsSchema = strictObject({
  ...taxSettingsShape,
  authority: authoritySchema.optional(),
  lineAuthorities: z.partialRecord(lineSchema, authoritySchema).optional(),
  shopCloth: z.enum(SHOP_CLOTH_MODES).optional(),
  lateNumberWhatsApp: z.boolean().optional(),
});

/**
 * A rate of 0 is a value and stays in the result; leaving `ratePercent` out is something else.
 */
export const productTaxOverrideSchema = strictObject({
  pctCode: optionalText(pctCodeSchema),
  ratePercent: rateSchema.optional(),
});

/** `null` removes the branch's rate. */
export const updateStoreSalesTaxRateSchema = strictObject({
  salesTaxRatePercent: salesTaxRatePercentSchema.nullable(),
});
export const updateBrandSalesTaxableLinesSchema = strictObject({ salesTaxableLines: salesTaxableLinesSchema });

// ── Report ───────────────────────────────────────────────────────────────────

export const salesTaxReportQueryShape = {
  from: businessDateSchema,
  to: businessDateSchema,
  storeId: id("branch").optional(),
  brandId: id("brand").optional(),
};

/**
 * A period of one day passes, as equal dates are in order. From 2025-03-10 to 2025-03-09 fails,
 * and the issue is put on `to`.
 */
export const salesTaxReportQuerySchema = strictObject(salesTaxReportQueryShape).refine(datesInOrder, {
  error: "The period ends before it starts.",
  path: ["to"],
});
