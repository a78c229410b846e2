/*
 * Defines the stored form of a wage payment and derives the `SalaryPayment` type from it. The
 * facts of the payment are frozen, while `notes` and the cancellation fields stay open, so a
 * mistaken payment is cancelled and kept as a row.
 */
import { cancellationProperties } from "#shared/collections/cancellation.blocks.ts";
import { PAYMENT_METHODS } from "#shared/constants/payments.ts";
import { defineSchema, type DocumentOf, frozen } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  finalIdProperty,
  idProperty,
  longTextProperty,
  positiveMoneyProperty,
  registryEnumProperty,
  shortTextProperty,
  timestampProperty,
} from "#shared/schema/properties.ts";

/**
 * No field names a month: a payment counts against the accrued wage as a whole, and only `paidAt`
 * places it in time. The recorder's id and name are not required, so readers must expect them to
 * be absent. `paidAt` comes last in the index, which suits reading one person's payments over a
 * period.
 */
export const salaryPaymentSchema = defineSchema({
  title: "salary_payments",
  description: "One payment by head office against a salaried person's accrued wage.",
  version: 2,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...brandScopedProperties(),
    ...auditableProperties(),
    designerId: finalIdProperty("Who was paid."),
    designerName: frozen(shortTextProperty("[SNAPSHOT] That person's name at the time.")),
    amount: frozen(positiveMoneyProperty()),
    method: frozen(registryEnumProperty(PAYMENT_METHODS)),
    paidAt: frozen(
      timestampProperty("When the money was handed over. Entered for an earlier day: the first instant of that day."),
    ),
    paidById: idProperty("Who was signed in and recorded it."),
    paidByName: shortTextProperty("[SNAPSHOT] That person's name at the time."),
    notes: longTextProperty("Can be written even after the payment was cancelled."),
    ...cancellationProperties(),
  },
  required: [...BASE_ENTITY_REQUIRED, "brandId", "designerId", "designerName", "amount", "method", "paidAt"],
  indexes: [["brandId", "designerId", "paidAt"]],
});

export type SalaryPayment = DocumentOf<typeof salaryPaymentSchema>;
