/*
 * Defines the stored customer record: identity given by the terminal, contact details with their
 * derived search forms, and a history of marketing consent. The derived fields hold no information
 * of their own, so whatever writes a name or phone has to write its derived field in the same
 * step. If it did not, searches and duplicate checks would go on working with the old value.
 */
import { deviceCodeProperty } from "#shared/collections/device/device.blocks.ts";
import {
  CONSENT_SOURCES,
  CONSENT_STATES,
  MAX_CONSENT_ENTRIES,
  MAX_TAG_LENGTH,
  MAX_TAGS_PER_CUSTOMER,
} from "#shared/constants/messaging.ts";
import { defineSchema, type DocumentOf, fragment, frozen } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_INDEXES,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  enumProperty,
  finalIdProperty,
  idProperty,
  liveIndex,
  longTextProperty,
  positiveCountProperty,
  shortTextProperty,
  SOFT_DELETE_REQUIRED,
  softDeleteProperties,
  timestampProperty,
} from "#shared/schema/properties.ts";
import { businessBuyerProperty } from "#shared/schema/tax-blocks.ts";
import { MAX_NAME_TOKENS } from "#shared/utils/text-folding.ts";

/**
 * The customer's present answer is the newest entry, found by `at` and then by `id`. If a yes with
 * id "a" and a no with id "b" carry the same instant, the no counts. `byId` and `byName` stay
 * optional because a reply by message has no member of staff behind it.
 */
const consentEntryProperty = () =>
  fragment({
    type: "object",
    properties: {
      id: idProperty("Decides between two entries of the same instant: the greater is the newer."),
      state: enumProperty(CONSENT_STATES),
      at: timestampProperty(),
      source: enumProperty(CONSENT_SOURCES, "How the answer was given."),
      byId: idProperty("Who took the answer; absent when the customer replied to a message."),
      byName: shortTextProperty("[SNAPSHOT] That person's name as it was then."),
      storeId: idProperty(),
      deviceCode: shortTextProperty("[SNAPSHOT] The terminal on which the answer was taken."),
    },
    required: ["id", "state", "at", "source"],
  });

/**
 * The indexes on phone, on device code with number, and on the client id cover the same fields as
 * the three uniqueness rules for customers. Numbers are counted per terminal, so showing or
 * searching `customerNumber` without `deviceCode` can point to several people. `phoneNormalized`
 * is required along with `phone`, whereas `nameTokens` may be missing, so a reader cannot rely on
 * it being there.
 */
export const customerSchema = defineSchema({
  title: "customers",
  description: "One person known to a brand, with one record wherever the brand trades.",
  version: 4,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...softDeleteProperties(),
    ...brandScopedProperties(),
    ...auditableProperties(),
    clientCustomerId: finalIdProperty("Minted on the terminal, so that a registration sent twice stays one customer."),
    customerNumber: frozen(positiveCountProperty("Unique only together with `deviceCode`.")),
    deviceCode: frozen(deviceCodeProperty("[SNAPSHOT] The code of the terminal that gave the number.")),
    name: shortTextProperty(),
    phone: shortTextProperty(
      "As the customer writes it, for staff to read out; `phoneNormalized` is what is compared.",
    ),
    phoneNormalized: shortTextProperty("[DERIVED] The matching key of `phone`, rewritten with it and never shown."),
    nameTokens: {
      type: "array",
      items: shortTextProperty(),
      maxItems: MAX_NAME_TOKENS,
      uniqueItems: true,
      description: "[DERIVED] The folded words of `name`, rewritten with it and used for searching.",
    },
    email: shortTextProperty("Written only where the brand's country writes to customers by e-mail."),
    address: longTextProperty("Free text for deliveries."),
    notes: longTextProperty(),
    tags: {
      type: "array",
      items: { type: "string", minLength: 1, maxLength: MAX_TAG_LENGTH },
      maxItems: MAX_TAGS_PER_CUSTOMER,
      description: "The brand's own labels, written whole so that a removed tag stays removed.",
    },
    marketingConsent: {
      type: "array",
      items: consentEntryProperty(),
      maxItems: MAX_CONSENT_ENTRIES,
      description: "Every yes and no to receiving offers; only ever appended to. Absent means never asked.",
    },
    businessBuyer: businessBuyerProperty("The customer as a business, named on sales-tax invoices."),
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    ...SOFT_DELETE_REQUIRED,
    "brandId",
    "clientCustomerId",
    "customerNumber",
    "deviceCode",
    "name",
    "phone",
    "phoneNormalized",
  ],
  indexes: [
    ...BASE_ENTITY_INDEXES,
    liveIndex("brandId", "phoneNormalized"),
    liveIndex("brandId", "name"),
    liveIndex("brandId", "deviceCode", "customerNumber"),
    liveIndex("clientCustomerId"),
  ],
});

/**
 * Follows the schema above, so optional fields such as `email` and `marketingConsent` have to be
 * checked before use.
 */
export type Customer = DocumentOf<typeof customerSchema>;
