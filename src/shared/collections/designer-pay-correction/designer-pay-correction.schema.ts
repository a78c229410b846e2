/*
 * Describes the stored form of one change to the pay of a finished spell. The spell itself is
 * frozen once it has ended, so a bonus or deduction is kept as a document of its own beside it.
 * Order, garment and artisan are copied from the spell, which lets a correction be read and listed
 * by artisan or branch without loading the spell.
 */
import { cancellationProperties } from "#shared/collections/cancellation.blocks.ts";
import { PAY_CORRECTION_TYPES } from "#shared/constants/staff-pay.ts";
import { defineSchema, type DocumentOf, frozen } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  finalIdProperty,
  idProperty,
  longTextProperty,
  moneyProperty,
  reasonProperty,
  registryEnumProperty,
  shortTextProperty,
  storeScopedProperties,
} from "#shared/schema/properties.ts";

/**
 * `amount` carries no sign, so it means nothing without `type`: a deduction of 500 is stored as
 * 500, and code that sums amounts without looking at the type would add it to the pay. Zero is a
 * valid amount here, for the decision that the pay is kept. `redoAssignmentId` is optional because
 * a correction need not concern a fault that somebody else mended. The cancellation fields are
 * spread in last and are not in the required list below.
 */
export const designerPayCorrectionSchema = defineSchema({
  title: "designer_pay_corrections",
  description:
    "One correction to the pay of a finished work spell: a bonus, a deduction, or the decision that its artisan keeps the pay.",
  version: 3,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...brandScopedProperties(),
    ...storeScopedProperties(),
    ...auditableProperties(),
    clientDesignerPayCorrectionId: finalIdProperty(
      "Minted on the terminal before the first write: a correction sent twice is counted once.",
    ),
    deviceId: finalIdProperty("The terminal that recorded it."),
    designerAssignmentId: finalIdProperty("The spell whose pay changes."),
    orderId: finalIdProperty("[SNAPSHOT] The spell's order."),
    orderDetailId: finalIdProperty("[SNAPSHOT] The spell's garment."),
    designerId: finalIdProperty("[SNAPSHOT] The spell's artisan."),
    designerName: frozen(shortTextProperty("[SNAPSHOT] The artisan's name at the time.")),
    type: frozen(registryEnumProperty(PAY_CORRECTION_TYPES, "Whether the pay is raised, lowered or kept.")),
    amount: frozen(moneyProperty("Zero when the pay is kept, above zero otherwise; the direction is in `type`.")),
    redoAssignmentId: idProperty(
      "The spell in which somebody else mended this one's fault, when the correction settles the pay on that account.",
    ),
    reason: frozen(reasonProperty("Shown to the artisan with the amount.")),
    notes: longTextProperty("Can be written even after the correction was cancelled."),
    ...cancellationProperties(),
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    "brandId",
    "storeId",
    "clientDesignerPayCorrectionId",
    "deviceId",
    "designerAssignmentId",
    "orderId",
    "orderDetailId",
    "designerId",
    "designerName",
    "type",
    "amount",
    "reason",
  ],
  indexes: [
    ["clientDesignerPayCorrectionId"],
    ["brandId", "designerId", "createdAt"],
    ["brandId", "storeId", "createdAt"],
  ],
});

export type DesignerPayCorrection = DocumentOf<typeof designerPayCorrectionSchema>;
