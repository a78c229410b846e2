/*
 * Defines the stored shape of an order that is still being taken, and derives its TypeScript type
 * from that same definition. The order's own fields are declared here, while the garments, with
 * their answers, goods and cloth, come from the shared blocks. The ids that the finished order
 * will use are part of the draft from the start, so a repeated commit can present the same ones.
 */
import {
  discountAmountProperty,
  garmentProperty,
  unreadProperty,
} from "#shared/collections/order-draft/order-draft.blocks.ts";
import { trackingTokenProperty } from "#shared/collections/order/order.blocks.ts";
import { BUSINESS_LINES } from "#shared/constants/business-lines.ts";
import { defineSchema, type DocumentOf } from "#shared/schema/fragment.ts";
import {
  businessDateProperty,
  idProperty,
  longTextProperty,
  registryEnumProperty,
  shortTextProperty,
  timestampProperty,
} from "#shared/schema/properties.ts";

/**
 * The draft's own `id` is separate from `orderId`: renewing a draft replaces `clientOrderId`,
 * `orderId`, `executionId` and `trackingToken` but leaves `id`, so it stays the same draft.
 * Customer and business line are not required, so a draft can be stored before either is known.
 */
export const orderDraftSchema = defineSchema({
  title: "order_drafts",
  description: "An order being taken, or set aside. Kept on this terminal alone and deleted once the order is written.",
  version: 23,
  primaryKey: "id",
  type: "object",
  properties: {
    id: idProperty(),
    storeId: idProperty(),
    brandId: idProperty(),
    clientOrderId: idProperty("The order's idempotency key."),
    orderId: idProperty("The id that the order will have."),
    executionId: idProperty("The run that writes the order: a commit tried again meets the same run."),
    trackingToken: trackingTokenProperty(),
    businessLine: registryEnumProperty(BUSINESS_LINES, "Fixed from the first garment on."),
    customerId: idProperty(),
    label: shortTextProperty("What the counter calls an order that it sets aside."),
    discountAmount: discountAmountProperty("On the whole order."),
    unreadDiscount: unreadProperty(),
    promisedDeliveryDate: businessDateProperty(),
    trialDate: businessDateProperty("Copied to every garment that has a fitting trial."),
    notes: longTextProperty(),
    garments: { type: "array", items: garmentProperty(), description: "In the order of the ticket." },
    createdAt: timestampProperty(),
    updatedAt: timestampProperty(),
  },
  required: [
    "id",
    "storeId",
    "brandId",
    "clientOrderId",
    "orderId",
    "executionId",
    "trackingToken",
    "garments",
    "createdAt",
    "updatedAt",
  ],
  indexes: [["storeId", "updatedAt"]],
});

export type OrderDraft = DocumentOf<typeof orderDraftSchema>;
