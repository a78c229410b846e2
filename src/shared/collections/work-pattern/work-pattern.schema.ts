/*
 * Defines the stored shape of a working week that applies from a given day. Rows for one person
 * follow one another by `from`, which keeps the earlier weeks readable.
 */
import { withdrawalProperties } from "#shared/collections/cancellation.blocks.ts";
import { workDayProperty } from "#shared/collections/work-pattern/work-pattern.blocks.ts";
import { ISO_WEEKDAYS } from "#shared/constants/calendars.ts";
import { defineSchema, type DocumentOf, frozen } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  businessDateProperty,
  finalIdProperty,
} from "#shared/schema/properties.ts";

/**
 * Take a row from 1 March listing weekdays 1 to 5 and another from 1 June listing 1 to 6:
 * Saturdays are days off until the end of May and worked from June. An empty `week` is valid and
 * means no workdays. The index finds the row for a day as the person's latest `from` on or before
 * it.
 */
export const workPatternSchema = defineSchema({
  title: "work_patterns",
  description: "One person's working week from a given day on.",
  version: 0,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...brandScopedProperties(),
    ...auditableProperties(),
    userId: finalIdProperty("The person whose week this is."),
    from: frozen(businessDateProperty("The first day that this row decides.")),
    week: {
      type: "array",
      items: workDayProperty(),
      maxItems: ISO_WEEKDAYS.length,
      description: "The days worked; a weekday that is not listed is a day off.",
    },
    tracksAttendance: { type: "boolean", description: "Whether the person is on the attendance clock." },
    // A pattern can be withdrawn only before its first day, because attendance may have been assessed by it since.
    ...withdrawalProperties(),
  },
  required: [...BASE_ENTITY_REQUIRED, "brandId", "userId", "from", "week", "tracksAttendance"],
  indexes: [["brandId", "userId", "from"]],
});

export type WorkPattern = DocumentOf<typeof workPatternSchema>;
