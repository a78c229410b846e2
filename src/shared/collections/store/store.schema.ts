/*
 * Defines the stored form of a branch and derives the `Store` type from it. Beyond identity and
 * contact details, a branch holds its shelf layout and its own versions of settings that otherwise
 * come from the brand. The two helpers at the top build the nested layout object.
 */
import { designerTicketPaperProperty } from "#shared/collections/brand/brand.blocks.ts";
import {
  PROFILE_PROMPT_MODES,
  SHELF_AXIS_KINDS,
  SHELF_LABEL_ORDERS,
  STORE_STATUSES,
} from "#shared/constants/catalogue.ts";
import { PAPER_SIZES } from "#shared/constants/papers.ts";
import { defineSchema, type DocumentOf, fragment } from "#shared/schema/fragment.ts";
import { keyedProperty } from "#shared/schema/keyed.ts";
import {
  auditableProperties,
  BASE_ENTITY_INDEXES,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  enumProperty,
  liveIndex,
  positiveCountProperty,
  postalAddressProperty,
  shortTextProperty,
  SOFT_DELETE_REQUIRED,
  softDeleteProperties,
} from "#shared/schema/properties.ts";
import {
  fbrTierProperty,
  LINE_KEYS,
  salesTaxRatePercentProperty,
  taxRegistrationProperty,
  timeZoneProperty,
} from "#shared/schema/tax-blocks.ts";

/**
 * Describes one direction of the grid and is used for both rows and columns. With a `count` of 3,
 * the positions are those that a shelf's zero-based index numbers 0, 1 and 2.
 */
const shelfAxisProperty = () =>
  fragment({
    type: "object",
    properties: {
      kind: enumProperty(SHELF_AXIS_KINDS, "Whether positions are named by letters or by numbers."),
      count: positiveCountProperty("How many positions there are."),
    },
    required: ["kind", "count"],
  });

/**
 * For row B, column 4 and the separator "-", the label reads B-4 with the row first and 4-B with
 * the column first. `separator` is not required, so code that builds labels must cope without one.
 * Changing the layout does not relabel existing bins, because each shelf keeps its own frozen
 * label.
 */
const shelfLayoutProperty = () =>
  fragment({
    type: "object",
    properties: {
      rows: shelfAxisProperty(),
      columns: shelfAxisProperty(),
      labelOrder: enumProperty(SHELF_LABEL_ORDERS, "Whether a bin's label names its row or its column first."),
      separator: { type: "string", maxLength: 1, description: "Stands between the two parts of a label." },
    },
    required: ["rows", "columns", "labelOrder"],
    description: "How the pickup bins are arranged and labelled; absent until the branch sets its shelves up.",
  });

/** The overrides have no defaults: an absent one means that the brand's setting applies. */
export const storeSchema = defineSchema({
  title: "stores",
  description: "One branch of a brand.",
  version: 8,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...softDeleteProperties(),
    ...brandScopedProperties(),
    ...auditableProperties(),
    name: shortTextProperty(),
    phone: shortTextProperty("As it was typed, for staff to read out."),
    address: postalAddressProperty(),
    status: enumProperty(STORE_STATUSES, "Whether the branch is trading.", "active"),
    shelfLayout: shelfLayoutProperty(),
    profilePrompt: keyedProperty(
      LINE_KEYS,
      enumProperty(PROFILE_PROMPT_MODES),
      "The branch's own prompt for saved measurements, per business line.",
    ),
    customerReceiptPaper: enumProperty(PAPER_SIZES),
    designerTicketPaper: designerTicketPaperProperty(),
    fbrTier: fbrTierProperty("The branch's own tier."),
    taxRegistration: taxRegistrationProperty("The branch's own numbers; an absent or blank one is the brand's."),
    timeZone: timeZoneProperty("United States only: the zone that decides the branch's trading day."),
    salesTaxRatePercent: salesTaxRatePercentProperty(),
  },
  required: [...BASE_ENTITY_REQUIRED, ...SOFT_DELETE_REQUIRED, "brandId", "name", "phone", "address", "status"],
  indexes: [...BASE_ENTITY_INDEXES, liveIndex("brandId"), liveIndex("brandId", "status")],
});

/**
 * The layout and the overrides are optional, and their absence means different things: without
 * `shelfLayout` the branch has no bins arranged yet, whereas a missing override has to be looked
 * up on the brand.
 */
export type Store = DocumentOf<typeof storeSchema>;
