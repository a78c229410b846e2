/*
 * Defines the stored form of a bonus or deduction and derives the `SalaryAdjustment` type from it,
 * so a change to a property reaches both. The frozen fields belong with the `immutable` list in
 * the rules next door: a field added to one usually has to be considered for the other.
 */
import { cancellationProperties } from "#shared/collections/cancellation.blocks.ts";
import { CALENDAR_SYSTEMS } from "#shared/constants/calendars.ts";
import { SALARY_ADJUSTMENT_TYPES } from "#shared/constants/staff-pay.ts";
import { defineSchema, type DocumentOf, frozen } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  calendarMonthProperty,
  calendarYearProperty,
  finalIdProperty,
  longTextProperty,
  positiveMoneyProperty,
  reasonProperty,
  registryEnumProperty,
  shortTextProperty,
} from "#shared/schema/properties.ts";

/**
 * A deduction of 500 is stored as 500, so code that sums amounts must look at `type` first. `year`
 * and `month` mean nothing without `calendarSystem`, which the index leaves out: rows written
 * under two calendars can share the same numbers and still be different months. No uniqueness is
 * declared, so one month can hold several adjustments.
 */
export const salaryAdjustmentSchema = defineSchema({
  title: "salary_adjustments",
  description: "One bonus or deduction on one month of a salaried person.",
  version: 2,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...brandScopedProperties(),
    ...auditableProperties(),
    designerId: finalIdProperty("The salaried person."),
    designerName: frozen(shortTextProperty("[SNAPSHOT] That person's name at the time.")),
    type: frozen(registryEnumProperty(SALARY_ADJUSTMENT_TYPES, "Whether the month is raised or lowered.")),
    amount: frozen(positiveMoneyProperty("Always above zero; the direction is in `type`.")),
    year: frozen(calendarYearProperty("The year of the month, in `calendarSystem`.")),
    month: frozen(calendarMonthProperty("The month, in `calendarSystem`.")),
    calendarSystem: frozen(registryEnumProperty(CALENDAR_SYSTEMS, "[SNAPSHOT] The brand's calendar at the time.")),
    reason: frozen(reasonProperty("Shown to the person with the figure.")),
    notes: longTextProperty("Can be written even after the row was cancelled."),
    ...cancellationProperties(),
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    "brandId",
    "designerId",
    "designerName",
    "type",
    "amount",
    "year",
    "month",
    "calendarSystem",
    "reason",
  ],
  indexes: [["brandId", "designerId", "year", "month"]],
});

export type SalaryAdjustment = DocumentOf<typeof salaryAdjustmentSchema>;
