/*
 * Defines the stored shape of an order once it has been taken, and derives the `Order` type from
 * it. Shared property groups supply the identity, brand, store and audit fields; the rest is
 * declared here. Values that identify the order or record the moment of sale are wrapped as frozen
 * or final, while the discount, promised day, notes, payment status and cancellation are left open
 * to change. The garments and payments are separate records, so no total is found here.
 */
import { deviceCodeProperty } from "#shared/collections/device/device.blocks.ts";
import { trackingTokenProperty } from "#shared/collections/order/order.blocks.ts";
import { BUSINESS_LINES } from "#shared/constants/business-lines.ts";
import { ORDER_PAYMENT_STATUSES } from "#shared/constants/catalogue.ts";
import { defineSchema, type DocumentOf, frozen } from "#shared/schema/fragment.ts";
import {
  amendableProperties,
  auditableProperties,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  businessDateProperty,
  enumProperty,
  finalIdProperty,
  longTextProperty,
  moneyProperty,
  positiveCountProperty,
  reasonProperty,
  registryEnumProperty,
  shortTextProperty,
  storeScopedProperties,
  timestampProperty,
} from "#shared/schema/properties.ts";

/**
 * `clientOrderId` and `trackingToken` have counterparts in the draft, where they exist before the
 * order does. The order's promised day is a fallback: with the 10th here and the 12th on one
 * garment, that garment is due on the 12th and the others on the 10th. `cancelledAt` is not
 * required, so an order without it has not been cancelled. Most indexes begin with `brandId` and
 * serve searches inside one brand; `clientOrderId` stands alone because it is unique across
 * brands, so a repeated order can be looked up by that id only.
 */
export const orderSchema = defineSchema({
  title: "orders",
  description:
    "One customer's visit: the ticket under which its garments, goods and payments are booked. Its amounts are derived from those, never stored.",
  version: 5,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...brandScopedProperties(),
    ...storeScopedProperties(),
    ...auditableProperties(),
    ...amendableProperties(),
    clientOrderId: finalIdProperty("Minted on the terminal before the first write: an order sent twice is one order."),
    businessLine: frozen(registryEnumProperty(BUSINESS_LINES, "The one line of work that every garment inherits.")),
    deviceId: finalIdProperty("The terminal that took the order."),
    deviceCode: frozen(
      deviceCodeProperty("[SNAPSHOT] That terminal's code: the first half of the printed order number."),
    ),
    orderNumber: frozen(positiveCountProperty("Issued from the terminal's own counter; unique with `deviceCode`.")),
    trackingToken: frozen(trackingTokenProperty()),
    customerId: finalIdProperty("The customer whom the work is for."),
    customerName: frozen(shortTextProperty("[SNAPSHOT] The customer's name when the order was taken.")),
    customerPhone: frozen(
      shortTextProperty("[SNAPSHOT] The telephone number as typed then. Not for finding an order by."),
    ),
    discount: moneyProperty("On the whole order, beside any discount of single garments."),
    promisedDeliveryDate: businessDateProperty("Holds for every garment that has no promised day of its own."),
    paymentStatus: enumProperty(
      ORDER_PAYMENT_STATUSES,
      "For filtering only: what is owed is computed from the payments.",
      "unpaid",
    ),
    notes: longTextProperty(),
    cancelledAt: timestampProperty("When the order, or the last live garment on it, was cancelled."),
    cancellationReason: reasonProperty(),
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    "brandId",
    "storeId",
    "clientOrderId",
    "businessLine",
    "deviceId",
    "deviceCode",
    "orderNumber",
    "trackingToken",
    "customerId",
    "customerName",
    "customerPhone",
    "paymentStatus",
    // The customer's receipt names who took the order.
    "createdById",
  ],
  // Few indexes, because each one slows every write. An order is found by phone number through its customer, and by
  // tracking token only at head office.
  indexes: [
    ["brandId", "deviceCode", "orderNumber"],
    ["brandId", "customerId", "createdAt"],
    ["brandId", "storeId", "createdAt"],
    ["brandId", "storeId", "paymentStatus"],
    ["brandId", "promisedDeliveryDate"],
    ["clientOrderId"],
  ],
});

export type Order = DocumentOf<typeof orderSchema>;
