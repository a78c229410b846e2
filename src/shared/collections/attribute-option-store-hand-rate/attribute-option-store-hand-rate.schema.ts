/*
 * Defines the stored shape of a branch's own hand rate for an option, an exception to the rate
 * that the option itself carries.
 */
import { defineSchema, type DocumentOf } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_INDEXES,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  finalIdProperty,
  liveIndex,
  moneyProperty,
  SOFT_DELETE_REQUIRED,
  softDeleteProperties,
  storeScopedProperties,
} from "#shared/schema/properties.ts";

/**
 * The rate is required, so a document cannot mean "use the option's figure"; only its absence
 * does. If the option says 50 and the branch's document says 0, the branch pays 0.
 */
export const attributeOptionStoreHandRateSchema = defineSchema({
  title: "attribute_option_store_hand_rates",
  description:
    "What one branch pays its hand artisans for one attribute option. Where there is none, the option's own figure holds.",
  version: 2,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...softDeleteProperties(),
    ...brandScopedProperties(),
    ...storeScopedProperties(),
    ...auditableProperties(),
    optionId: finalIdProperty("The option priced."),
    handPieceRate: moneyProperty("Zero is a figure: the option adds nothing to the artisan's pay."),
  },
  required: [...BASE_ENTITY_REQUIRED, ...SOFT_DELETE_REQUIRED, "brandId", "storeId", "optionId", "handPieceRate"],
  indexes: [...BASE_ENTITY_INDEXES, liveIndex("brandId"), liveIndex("storeId", "optionId"), liveIndex("optionId")],
});

/**
 * Readers must test for a missing document, not for a falsy rate.
 */
export type AttributeOptionStoreHandRate = DocumentOf<typeof attributeOptionStoreHandRateSchema>;
