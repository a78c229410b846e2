/*
 * Defines the stored form of a pickup bin and derives the `Shelf` type from it. A bin carries both
 * its grid position and its printed label, because the label cannot be worked out again once the
 * store's layout has changed.
 */
import { defineSchema, type DocumentOf, frozen } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_INDEXES,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  countProperty,
  liveIndex,
  longTextProperty,
  positiveCountProperty,
  shortTextProperty,
  SOFT_DELETE_REQUIRED,
  softDeleteProperties,
  storeScopedProperties,
} from "#shared/schema/properties.ts";

/**
 * The first bin of a grid has row 0 and column 0. The two `storeId` indexes cover the same fields
 * as the two uniqueness rules for shelves, so a change to those rules should be matched here.
 */
export const shelfSchema = defineSchema({
  title: "shelves",
  description: "One pickup bin in a store, where finished garments wait for their customers.",
  version: 0,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...softDeleteProperties(),
    ...brandScopedProperties(),
    ...storeScopedProperties(),
    ...auditableProperties(),
    rowIndex: countProperty("Position down the grid, from 0."),
    columnIndex: countProperty("Position across the grid, from 0."),
    label: frozen(shortTextProperty("[SNAPSHOT] What the sticker on the bin says, whatever the layout became since.")),
    capacity: positiveCountProperty("How many garments the bin holds."),
    active: { type: "boolean", description: "A bin out of use is deactivated, never deleted." },
    notes: longTextProperty(),
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    ...SOFT_DELETE_REQUIRED,
    "brandId",
    "storeId",
    "rowIndex",
    "columnIndex",
    "label",
    "capacity",
    "active",
  ],
  indexes: [
    ...BASE_ENTITY_INDEXES,
    liveIndex("brandId"),
    liveIndex("storeId", "label"),
    liveIndex("storeId", "rowIndex", "columnIndex"),
  ],
});

export type Shelf = DocumentOf<typeof shelfSchema>;
