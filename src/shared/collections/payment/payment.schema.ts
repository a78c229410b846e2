/*
 * Defines the stored shape of a single receipt or refund and derives the `Payment` type from it.
 * The amount carries no sign, so any sum has to read `type` along with it. What identifies the
 * payment and what moved is frozen when written, and a cancellation is recorded on the same record
 * through the shared cancellation fields.
 */
import { cancellationProperties } from "#shared/collections/cancellation.blocks.ts";
import { deviceCodeProperty } from "#shared/collections/device/device.blocks.ts";
import { PAYMENT_METHODS, PAYMENT_TYPES } from "#shared/constants/payments.ts";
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
import { cashRoundingMoneyProperty, paymentFbrSnapshotProperty } from "#shared/schema/tax-blocks.ts";

/**
 * With 5000 received and 1200 refunded, both amounts are stored as positive numbers and the order
 * has been paid 3800. `posFee` stays out of that sum: for an amount of 500 and a fee of 1 the
 * customer hands over 501, but the order is credited with 500. The index on order and `paidAt`
 * reads one order's payments in time order, and the one on `refundsPaymentId` finds the refunds
 * that cite a receipt. `clientPaymentId` is indexed without the brand because it is unique across
 * all of them.
 */
export const paymentSchema = defineSchema({
  title: "payments",
  description:
    "One movement of money against one order, in or out. What an order has paid and owes is summed from these.",
  version: 4,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...brandScopedProperties(),
    ...storeScopedProperties(),
    ...auditableProperties(),
    clientPaymentId: finalIdProperty(
      "Minted on the terminal before the first write: a payment sent twice charges the customer once.",
    ),
    paymentNumber: frozen(positiveCountProperty("The receipt's number, from the terminal's own counter.")),
    deviceCode: frozen(
      deviceCodeProperty("[SNAPSHOT] The terminal's code: the first half of the printed receipt number."),
    ),
    orderId: finalIdProperty(),
    customerId: finalIdProperty(),
    customerName: frozen(shortTextProperty("[SNAPSHOT] The customer's name at the payment.")),
    type: frozen(registryEnumProperty(PAYMENT_TYPES, "Money in, or money given back.")),
    method: frozen(registryEnumProperty(PAYMENT_METHODS)),
    amount: frozen(positiveMoneyProperty("Always above zero; the direction is in `type`.")),
    paidAt: frozen(timestampProperty("When the money moved, which is the day it is closed with.")),
    deviceId: finalIdProperty("The terminal that recorded it."),
    receivedById: idProperty("Who was signed in at the drawer."),
    receivedByName: shortTextProperty("[SNAPSHOT] That person's name; printed on the receipt."),
    reference: shortTextProperty("The bank's or the card machine's reference."),
    refundsPaymentId: idProperty("On a refund: the receipt that it pays back, in whole or in part."),
    cashRounding: cashRoundingMoneyProperty(),
    ...cancellationProperties(),
    notes: longTextProperty("Can be written even after the payment was cancelled."),
    fbrStanding: paymentFbrSnapshotProperty(),
    posFee: positiveMoneyProperty(
      "The tax authority's point-of-sale fee, paid on top of `amount` and no part of the order. Absent: none.",
    ),
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    "brandId",
    "storeId",
    "clientPaymentId",
    "paymentNumber",
    "deviceCode",
    "orderId",
    "customerId",
    "customerName",
    "type",
    "method",
    "amount",
    "paidAt",
    "deviceId",
  ],
  indexes: [
    ["clientPaymentId"],
    ["brandId", "orderId", "paidAt"],
    ["brandId", "storeId", "paidAt"],
    ["brandId", "customerId"],
    ["brandId", "deviceCode", "paymentNumber"],
    ["refundsPaymentId"],
  ],
});

export type Payment = DocumentOf<typeof paymentSchema>;
