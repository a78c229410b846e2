/*
 * Describes the stored form of money handed to a person against their earnings. Two identities
 * work side by side: the client's id, minted before the first write, makes a repeated send
 * recognisable, while the terminal's code and its own counter form the number of the payout. Names
 * and the terminal's code are stored as copies, so an old payout still reads as it did on the day.
 */
import { cancellationProperties } from "#shared/collections/cancellation.blocks.ts";
import { deviceCodeProperty } from "#shared/collections/device/device.blocks.ts";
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
  positiveCountProperty,
  positiveMoneyProperty,
  registryEnumProperty,
  shortTextProperty,
  storeScopedProperties,
  timestampProperty,
} from "#shared/schema/properties.ts";

/**
 * The amount must be above zero, unlike that of a pay correction, where zero has a meaning.
 * `paidById` and `paidByName` are optional and are not wrapped in `frozen`, but the rules of this
 * collection list both as immutable. `paidAt` is the moment of the hand-over and is what the
 * indexes by person and by branch order on, so lists follow the money and not the time of
 * recording.
 */
export const designerPaymentSchema = defineSchema({
  title: "designer_payments",
  description:
    "One payout: money handed over at a branch to an artisan or a salaried person, against what they earned.",
  version: 2,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...brandScopedProperties(),
    ...storeScopedProperties(),
    ...auditableProperties(),
    clientDesignerPaymentId: finalIdProperty(
      "Minted on the terminal before the first write: a payout sent twice is counted once.",
    ),
    payoutNumber: frozen(
      positiveCountProperty("From the terminal's own counter of payouts; unique with `deviceCode`."),
    ),
    deviceId: finalIdProperty("The terminal that recorded it."),
    deviceCode: frozen(deviceCodeProperty("[SNAPSHOT] That terminal's code: the first half of the payout's number.")),
    designerId: finalIdProperty("Who was paid. They may have left since."),
    designerName: frozen(shortTextProperty("[SNAPSHOT] That person's name when paid.")),
    amount: frozen(positiveMoneyProperty()),
    method: frozen(registryEnumProperty(PAYMENT_METHODS, "Cash of a payout does not come out of the till's drawer.")),
    paidAt: frozen(timestampProperty("When the money was handed over.")),
    paidById: idProperty("Who was signed in and handed it over."),
    paidByName: shortTextProperty("[SNAPSHOT] That person's name at the time."),
    notes: longTextProperty("Can be written even after the payout was cancelled."),
    ...cancellationProperties(),
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    "brandId",
    "storeId",
    "clientDesignerPaymentId",
    "payoutNumber",
    "deviceId",
    "deviceCode",
    "designerId",
    "designerName",
    "amount",
    "method",
    "paidAt",
  ],
  indexes: [
    ["clientDesignerPaymentId"],
    ["brandId", "designerId", "paidAt"],
    ["brandId", "deviceCode", "payoutNumber"],
    ["brandId", "storeId", "paidAt"],
  ],
});

export type DesignerPayment = DocumentOf<typeof designerPaymentSchema>;
