/*
 * Builds the schema fragments that document schemas are put together from: single values, small
 * objects such as money and addresses, blocks of shared fields, and index definitions. A caller
 * can spread a returned fragment and override a key, as `finalIdProperty` and
 * `positiveCountProperty` do here. The field blocks return plain maps of properties; for two of
 * them, the names that must be present are listed in a separate constant next to the block.
 */
import { SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import {
  MAX_BUSINESS_DATE_LENGTH,
  MAX_COUNT,
  MAX_ID_LENGTH,
  MAX_LONG_TEXT_LENGTH,
  MAX_MONEY_AMOUNT,
  MAX_QUANTITY_PRECISION,
  MAX_REASON_LENGTH,
  MAX_SHORT_TEXT_LENGTH,
  MAX_TIMESTAMP_LENGTH,
  MAX_URL_LENGTH,
  MAX_VERSION,
} from "#shared/constants/field-limits.ts";
import { MAX_PRODUCT_LIST_NAME_LENGTH } from "#shared/constants/products.ts";
import { appError } from "#shared/errors.ts";
import { fragment } from "#shared/schema/fragment.ts";

/** Omits an empty description. */
const described = (description?: string) => (description ? { description } : {});

// ── Single values ────────────────────────────────────────────────────────────

export const idProperty = (description?: string) =>
  fragment({ type: "string", maxLength: MAX_ID_LENGTH, ...described(description) });

/**
 * `final` also makes the field required, so a reference that may be absent has to use `idProperty`
 * instead.
 */
export const finalIdProperty = (description?: string) => fragment({ ...idProperty(description), final: true });

/** An ISO 8601 instant. */
export const timestampProperty = (description?: string) =>
  fragment({ type: "string", format: "date-time", maxLength: MAX_TIMESTAMP_LENGTH, ...described(description) });

/** A Gregorian day written `YYYY-MM-DD`. */
export const businessDateProperty = (description?: string) =>
  fragment({ type: "string", format: "date", maxLength: MAX_BUSINESS_DATE_LENGTH, ...described(description) });

/**
 * Sets no `format`, unlike `timestampProperty`: the empty default is not a date-time and would
 * fail such a check.
 */
export const deletedAtProperty = () =>
  fragment({
    type: "string",
    maxLength: MAX_TIMESTAMP_LENGTH,
    default: "",
    description:
      "Empty while the document is live; the instant of its removal afterwards. Never absent, so that every document is in the indexes that lead with it.",
  });

/**
 * Without a minimum length an empty string passes, even in a field that is listed as required.
 */
export const shortTextProperty = (description?: string) =>
  fragment({ type: "string", maxLength: MAX_SHORT_TEXT_LENGTH, ...described(description) });

export const productListNameProperty = (description?: string) =>
  fragment({ type: "string", minLength: 1, maxLength: MAX_PRODUCT_LIST_NAME_LENGTH, ...described(description) });

export const longTextProperty = (description?: string) =>
  fragment({ type: "string", maxLength: MAX_LONG_TEXT_LENGTH, ...described(description) });

export const reasonProperty = (description?: string) =>
  fragment({ type: "string", maxLength: MAX_REASON_LENGTH, ...described(description) });

export const urlProperty = (description: string) =>
  fragment({ type: "string", maxLength: MAX_URL_LENGTH, ...described(description) });

/**
 * The values keep their literal types, so the field's type is their union. `NoInfer` keeps
 * `defaultValue` out of that inference: a default that is not among the values is a type error
 * instead of one more member of the union.
 */
export function enumProperty<const V extends string>(
  values: readonly V[],
  description?: string,
  defaultValue?: NoInfer<V>,
) {
  // Must come before the length is computed: `Math.max()` without arguments is -Infinity, which is
  // no usable `maxLength`. An empty registry passed to `registryEnumProperty` ends here too.
  if (values.length === 0) {
    throw appError(
      "INTERNAL_ERROR",
      "enumProperty() was given no values. An enum field with no permitted value cannot be stored.",
    );
  }
  // The limit is the length of the longest value: `["id", "name"]` gives 4, and a longer value
  // added later raises it by itself. Without a default the key is left out, not set to undefined.
  return fragment({
    type: "string",
    enum: values,
    maxLength: Math.max(...values.map((value) => value.length)),
    ...described(description),
    ...(defaultValue === undefined ? {} : { default: defaultValue }),
  });
}

/** An enumeration of a registry's keys: adding a row to the registry changes every schema that enumerates it. */
export const registryEnumProperty = <K extends string>(registry: Readonly<Record<K, unknown>>, description?: string) =>
  enumProperty(Object.keys(registry) as K[], description);

/** A year of the brand's own calendar, Persian solar or Gregorian. */
export const calendarYearProperty = (description: string) =>
  fragment({ type: "integer", minimum: 1300, maximum: 2200, multipleOf: 1, ...described(description) });

export const calendarMonthProperty = (description: string) =>
  fragment({ type: "integer", minimum: 1, maximum: 12, multipleOf: 1, ...described(description) });

export const countProperty = (description?: string) =>
  fragment({ type: "integer", minimum: 0, maximum: MAX_COUNT, multipleOf: 1, ...described(description) });

/**
 * The override must follow the spread, or the minimum of 0 from `countProperty` would win. The
 * upper limit and the whole-number rule carry over.
 */
export const positiveCountProperty = (description?: string) => fragment({ ...countProperty(description), minimum: 1 });

/** Fractions and zero are allowed. */
export const positiveQuantityProperty = (description?: string) =>
  fragment({ type: "number", minimum: 0, maximum: MAX_COUNT, ...described(description) });

export const quantityPrecisionProperty = (description?: string) =>
  fragment({ type: "integer", minimum: 0, maximum: MAX_QUANTITY_PRECISION, multipleOf: 1, ...described(description) });

/**
 * If two writers both read version 4, the first raises it to 5, and the second, still naming 4,
 * can be recognised as out of date.
 */
export const versionProperty = () =>
  fragment({
    type: "integer",
    minimum: 1,
    maximum: MAX_VERSION,
    multipleOf: 1,
    default: 1,
    description:
      "1 for a new document, raised by one on every write. A write names the version that it was made against.",
  });

/** A fraction, not a percentage: 0.1 is ten per cent. */
export const commissionRateProperty = (description?: string) =>
  fragment({ type: "number", minimum: 0, maximum: 1, ...described(description) });

/**
 * Negative values and fractions are allowed, in a range symmetric about zero.
 */
export const measurementProperty = (description?: string) =>
  fragment({ type: "number", minimum: -MAX_COUNT, maximum: MAX_COUNT, ...described(description) });

// ── Objects ──────────────────────────────────────────────────────────────────

const moneyWithin = <const M extends number>(minimum: M, description?: string) =>
  fragment({
    type: "object",
    properties: {
      amount: {
        type: "integer",
        minimum,
        maximum: MAX_MONEY_AMOUNT,
        multipleOf: 1,
        description: "In minor units of the currency.",
      },
      currencyCode: registryEnumProperty(SUPPORTED_CURRENCIES),
    },
    required: ["amount", "currencyCode"],
    ...described(description),
  });

/**
 * Zero is allowed, a negative amount is not. In a currency with two decimals, 12.50 is stored as
 * 1250.
 */
export const moneyProperty = (description?: string) => moneyWithin(0, description);
/**
 * The least amount is one minor unit, so zero is refused.
 */
export const positiveMoneyProperty = (description?: string) => moneyWithin(1, description);

/**
 * A `rush` amount of 0 is a price of its own, unlike an absent `rush`, so a reader has to test for
 * absence and not for a falsy amount.
 */
export const tieredPriceProperty = (description?: string) =>
  fragment({
    type: "object",
    properties: {
      normal: moneyProperty("The standard rate."),
      rush: moneyProperty("The express rate; absent means the same as `normal`."),
    },
    required: ["normal"],
    ...described(description),
  });

/** A reference to a stored file. */
export const assetRefProperty = (description?: string) =>
  fragment({
    type: "object",
    properties: {
      assetId: idProperty("The asset referred to."),
      fileName: shortTextProperty("[SNAPSHOT] The file's name when the reference was made."),
      contentType: shortTextProperty("[SNAPSHOT] The file's media type when the reference was made."),
    },
    required: ["assetId"],
    ...described(description),
  });

/**
 * `countryCode` is exactly two characters, but is not compared with a list of countries.
 * `province` and `postalCode` may be absent.
 */
export const postalAddressProperty = () =>
  fragment({
    type: "object",
    properties: {
      street: shortTextProperty(),
      city: shortTextProperty(),
      province: shortTextProperty(),
      countryCode: { type: "string", minLength: 2, maxLength: 2 },
      postalCode: { type: "string", maxLength: 20 },
    },
    required: ["street", "city", "countryCode"],
  });

// ── Blocks of fields that collections spread into their own ──────────────────

export const baseEntityProperties = () => ({
  id: idProperty("The document's identity."),
  createdAt: fragment({ ...timestampProperty("When the document came into existence. Never corrected."), final: true }),
  updatedAt: timestampProperty("When the document was last written."),
  version: versionProperty(),
});
/**
 * Kept in step with `baseEntityProperties` by hand: a field added there that is not `final` stays
 * optional until its name is added here.
 */
export const BASE_ENTITY_REQUIRED = ["id", "createdAt", "updatedAt", "version"] as const;

export const softDeleteProperties = () => ({ deletedAt: deletedAtProperty() });
export const SOFT_DELETE_REQUIRED = ["deletedAt"] as const;

/**
 * The names are copies beside the ids, so a person's later change of name does not reach them. No
 * list of required names comes with this block; each collection decides which to demand.
 */
export const auditableProperties = () => ({
  createdById: idProperty("Who created the document. Never reassigned."),
  createdByName: shortTextProperty("[SNAPSHOT] The creator's name as it was then. Never reassigned."),
  lastModifiedById: idProperty("Who last wrote the document."),
  lastModifiedByName: shortTextProperty("[SNAPSHOT] That person's name as it was then."),
});

/** For documents whose promise to a customer can be amended after the fact. */
export const amendableProperties = () => ({
  amendedById: idProperty("Who last amended the document; absent until somebody has."),
  amendedByName: shortTextProperty("[SNAPSHOT] That person's name at the moment of the amendment."),
  amendedAt: timestampProperty("When the last amendment happened."),
});

export const brandScopedProperties = () => ({ brandId: finalIdProperty("The owning brand. Never changes.") });
/** Not `final`, which would make it required: a platform-level document belongs to no brand. */
export const optionalBrandScopedProperties = () => ({
  brandId: idProperty("The owning brand; absent on a platform-level document. Never changes once set."),
});
export const storeScopedProperties = () => ({ storeId: finalIdProperty("The owning store. Never changes.") });

// ── Indexes ──────────────────────────────────────────────────────────────────

/** The local store has no partial indexes: one that serves live documents leads with `deletedAt`, "" while live. */
export const liveIndex = <const F extends readonly string[]>(...fields: F) => ["deletedAt", ...fields] as const;
/**
 * Yields `["deletedAt", "updatedAt"]`: with `deletedAt` fixed to the empty string, live documents
 * come in order of their last write. The base block has no `deletedAt`, so a collection that uses
 * this also needs `softDeleteProperties`.
 */
export const BASE_ENTITY_INDEXES = [liveIndex("updatedAt")] as const;
