/*
 * Builds the schema fragments for tax registration, tax on prices, time zones and cash rounding,
 * and holds the default tax settings. The tier, the registration numbers and the buyer are
 * fragments of their own that are nested in the snapshot kept for a receipt. `taxSettingsProperty`
 * combines brand-wide values with optional exceptions per business line, and `TaxSettings` is
 * derived from it, so the defaults are checked against the same shape. Conditions between fields,
 * such as values that count only with `per_line`, stand in descriptions and are left to the code
 * that uses the settings.
 */
import { BUSINESS_LINES } from "#shared/constants/business-lines.ts";
import {
  CASH_ROUNDING_MODES,
  MAX_CASH_ROUNDING_MINOR,
  MAX_TIME_ZONE_LENGTH,
  MIN_CASH_ROUNDING_MINOR,
} from "#shared/constants/countries.ts";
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
} from "#shared/constants/tax.ts";
import { fragment, type Fragment, type ValueOf } from "#shared/schema/fragment.ts";
import { keyedProperty } from "#shared/schema/keyed.ts";
import {
  enumProperty,
  idProperty,
  moneyProperty,
  registryEnumProperty,
  timestampProperty,
} from "#shared/schema/properties.ts";
import { keysOf } from "#shared/utils/keys-of.ts";

/**
 * Taken from the registry, so a new business line gains its own optional rate, code and authority
 * in the tax settings without a change here.
 */
export const LINE_KEYS = keysOf(BUSINESS_LINES);

/**
 * The history is only appended to, so this bounds its whole life: 500 changes are valid, and one
 * more makes the array too long.
 */
const MAX_TIER_CHANGES = 500;

// ── Registration with a tax authority ────────────────────────────────────────

/** 1: not registered. Tax applies from 2 on; 3 declares every payment. */
export const fbrTierProperty = (description: string) =>
  fragment({ type: "integer", enum: FBR_TIERS, multipleOf: 1, description });

/**
 * No field is required, so an object with only an `ntn`, or even an empty one, is valid; an
 * unknown key is not.
 */
export const taxRegistrationProperty = (description: string) =>
  fragment({
    type: "object",
    properties: {
      strn: {
        type: "string",
        maxLength: TAX_REGISTRATION_MAX_LENGTH.strn,
        description: "The sales-tax registration number; in the Emirates the TRN, alone.",
      },
      ntn: { type: "string", maxLength: TAX_REGISTRATION_MAX_LENGTH.ntn, description: "The national tax number." },
      taxOffice: { type: "string", maxLength: TAX_REGISTRATION_MAX_LENGTH.taxOffice },
    },
    additionalProperties: false,
    description,
  });

/** Appended to, never edited. */
export const fbrTierHistoryProperty = () =>
  fragment({
    type: "array",
    items: {
      type: "object",
      properties: {
        at: timestampProperty(),
        byUserId: idProperty(),
        from: fbrTierProperty("The tier before."),
        to: fbrTierProperty("The tier after."),
        storeId: idProperty("The branch whose tier moved; absent when the brand's own did."),
      },
      required: ["at", "byUserId", "from", "to"],
      additionalProperties: false,
    },
    maxItems: MAX_TIER_CHANGES,
    description: "Every change of tier, the brand's and its branches'.",
  });

/**
 * Only the name is required, and it cannot be empty; a buyer may have either number, both or none.
 */
export const businessBuyerProperty = (description: string) =>
  fragment({
    type: "object",
    properties: {
      name: { type: "string", minLength: 1, maxLength: BUSINESS_BUYER_NAME_MAX_LENGTH },
      ntn: { type: "string", maxLength: TAX_REGISTRATION_MAX_LENGTH.ntn },
      strn: { type: "string", maxLength: TAX_REGISTRATION_MAX_LENGTH.strn },
    },
    required: ["name"],
    additionalProperties: false,
    description,
  });

/**
 * `registration` must be present but may be empty, since none of its own fields is required. The
 * values are copies, so a later change of tier or numbers leaves the record of an old receipt as
 * it was printed.
 */
export const paymentFbrSnapshotProperty = () =>
  fragment({
    type: "object",
    properties: {
      tier: fbrTierProperty("The tier that the receipt was printed at."),
      registration: taxRegistrationProperty("The numbers as printed."),
      buyer: businessBuyerProperty("The business that a sales-tax invoice was printed for."),
    },
    required: ["tier", "registration"],
    additionalProperties: false,
    description: "[SNAPSHOT] How the shop stood when the receipt was written. Absent means not registered.",
  });

// ── Tax on prices ────────────────────────────────────────────────────────────

/** In per cent. */
export const rate = () => fragment({ type: "number", minimum: 0, maximum: MAX_TAX_RATE_PERCENT });

/** The customs tariff code under which a line is declared. */
export const pctCode = () => fragment({ type: "string", maxLength: TAX_REGISTRATION_MAX_LENGTH.pctCode });

export const authority = () => enumProperty(TAX_AUTHORITIES);

/**
 * With `ratePercent` 18 and a `lineRates` entry of 5 for one line, `per_line` means 5 for that
 * line and 18 for the others; `single` means 18 for all. The schema accepts `lineRates` in either
 * mode, so a reader has to look at `rateMode` first. Where a shared fragment is spread, its limits
 * stay and only the description is added.
 */
export const taxSettingsProperty = () =>
  fragment({
    type: "object",
    properties: {
      pricing: enumProperty(TAX_PRICINGS, "Whether prices contain the tax."),
      rateMode: enumProperty(TAX_RATE_MODES, "One rate for everything, or one per business line."),
      ratePercent: { ...rate(), description: "Also the rate of a line that has none of its own." },
      lineRates: closedByLine(rate(), "With `per_line` only."),
      pctCode: { ...pctCode(), description: "Also the code of a line that has none of its own." },
      linePctCodes: closedByLine(pctCode(), "With `per_line` only."),
      tagTaxNote: {
        type: "boolean",
        description: "Whether price tags say that the tax is included; only printed where it applies and is.",
      },
      authority: { ...authority(), description: "Tier 3: whom sales are declared to; absent means `fbr`." },
      lineAuthorities: closedByLine(authority(), "Tier 3, with `per_line` only."),
      shopCloth: enumProperty(
        SHOP_CLOTH_MODES,
        "Tier 3: how a garment made from the shop's own cloth is declared; absent means `whole_fbr`.",
      ),
      lateNumberWhatsApp: {
        type: "boolean",
        description: "Tier 3: whether the customer is told of an invoice number that came after the receipt.",
      },
    },
    required: ["pricing", "rateMode", "ratePercent", "tagTaxNote"],
    additionalProperties: false,
    description: "The brand's tax policy; absent means its country's default.",
  });

/**
 * `keyedProperty` does not close its object; this does, so a key that is no business line is
 * refused. Although this constant stands below its user, `taxSettingsProperty` reads it only when
 * called. A call made while the module is still being evaluated above this line would throw.
 */
const closedByLine = <const F extends Fragment>(value: F, description: string) =>
  fragment({ ...keyedProperty(LINE_KEYS, value, description), additionalProperties: false });

/**
 * Follows the schema: a field that becomes required there makes the defaults below fail to compile
 * until they set it.
 */
export type TaxSettings = ValueOf<ReturnType<typeof taxSettingsProperty>>;

/**
 * The default for a brand without tax settings: Pakistan's general sales tax. It has no effect on an unregistered
 * brand.
 */
export const DEFAULT_TAX_SETTINGS: TaxSettings = {
  pricing: "included",
  rateMode: "single",
  ratePercent: 18,
  tagTaxNote: false,
};

/** The default where value added tax applies: the Emirates' standard rate. */
export const DEFAULT_VAT_TAX_SETTINGS: TaxSettings = { ...DEFAULT_TAX_SETTINGS, ratePercent: 5 };

/**
 * Each field falls back by itself: a product with only a `ratePercent` keeps the code of its line.
 * A rate of 0 is an override, not an absent rate.
 */
export const productTaxOverrideProperty = () =>
  fragment({
    type: "object",
    properties: { pctCode: pctCode(), ratePercent: rate() },
    additionalProperties: false,
    description: "Tier 3: the product's own code or rate; an absent one is its line's.",
  });

/** The state or city tax that a branch adds to its prices. Writers refuse more than three decimals. */
export const salesTaxRatePercentProperty = () =>
  fragment({
    type: "number",
    minimum: 0,
    maximum: MAX_SALES_TAX_RATE_PERCENT,
    description: "The sales tax added on top, in per cent; absent or 0 means none.",
  });

/**
 * An empty array names no line either, so it comes to the same as an absent one.
 */
export const salesTaxableLinesProperty = () =>
  fragment({
    type: "array",
    items: registryEnumProperty(BUSINESS_LINES),
    uniqueItems: true,
    description: "The lines on which branches add their sales tax; absent means none.",
  });

// ── Time zones and cash rounding ─────────────────────────────────────────────

export const timeZoneProperty = (description: string) =>
  fragment({ type: "string", minLength: 1, maxLength: MAX_TIME_ZONE_LENGTH, description });

export const cashRoundingModeProperty = () =>
  enumProperty(CASH_ROUNDING_MODES, "How far cash payments are rounded down; absent means `off`.");

/** Uses the limit of the widest mode, whatever the currency. Writers must enforce their own mode's narrower limit. */
export const cashRoundingMoneyProperty = () => {
  const money = moneyProperty("How much a cash payment was rounded down by.");
  // A spread copies one level only, so `properties` and `amount` are each spread again. Without
  // `...money.properties` the result would lose `currencyCode`, although `required` still names
  // it.
  return fragment({
    ...money,
    properties: {
      ...money.properties,
      amount: { ...money.properties.amount, minimum: MIN_CASH_ROUNDING_MINOR, maximum: MAX_CASH_ROUNDING_MINOR },
    },
  });
};
