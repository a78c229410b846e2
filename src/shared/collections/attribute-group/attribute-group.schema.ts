/*
 * Defines the stored shape of a form row, which holds the inputs that name it in their `groupId`.
 * The row itself carries only its name, its place and the switches for where it appears. That
 * names do not repeat is stated in the rules, not here.
 */
import { BUSINESS_LINES } from "#shared/constants/business-lines.ts";
import { ATTRIBUTE_GROUP_TICKET_LAYOUTS } from "#shared/constants/catalogue.ts";
import { defineSchema, type DocumentOf, frozen } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_INDEXES,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  countProperty,
  enumProperty,
  liveIndex,
  registryEnumProperty,
  shortTextProperty,
  SOFT_DELETE_REQUIRED,
  softDeleteProperties,
} from "#shared/schema/properties.ts";

/**
 * The business line is frozen because a row belongs to the form of one line.
 * `showInOrdersListSummary` and `ticketLayout` are not required, so readers must cope with their
 * absence. The index follows the order of a form: brand, then line, then position.
 */
export const attributeGroupSchema = defineSchema({
  title: "attribute_groups",
  description: "One labelled row of a business line's order form and artisan ticket.",
  version: 5,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...softDeleteProperties(),
    ...brandScopedProperties(),
    ...auditableProperties(),
    businessLine: frozen(registryEnumProperty(BUSINESS_LINES)),
    label: shortTextProperty("As the brand typed it, never translated."),
    ordinal: countProperty("Position on the form, lower first; ties break on `id`."),
    showOnCustomerReceipt: { type: "boolean", default: false },
    showInOrdersListSummary: {
      type: "boolean",
      description: "Whether the row is counted in the summary of work above the orders list.",
    },
    ticketLayout: enumProperty(ATTRIBUTE_GROUP_TICKET_LAYOUTS, "How the row prints on the ticket; absent means `row`."),
    active: { type: "boolean", default: true, description: "Whether the row is offered on new orders." },
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    ...SOFT_DELETE_REQUIRED,
    "brandId",
    "businessLine",
    "label",
    "ordinal",
    "showOnCustomerReceipt",
    "active",
  ],
  indexes: [...BASE_ENTITY_INDEXES, liveIndex("brandId", "businessLine", "ordinal")],
});

/**
 * Taken from the schema, so the two cannot drift apart.
 */
export type AttributeGroup = DocumentOf<typeof attributeGroupSchema>;
