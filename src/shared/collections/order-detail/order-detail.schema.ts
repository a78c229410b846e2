import {
  appliedAttributeProperty,
  clothProperty,
  goodsLineProperty,
  returnProperty,
  trialProperty,
} from "#shared/collections/order-detail/order-detail.blocks.ts";
import { PRICING_TIERS } from "#shared/constants/catalogue.ts";
import { MAX_DELIVERABLES_PER_GARMENT } from "#shared/constants/field-limits.ts";
import { ORDER_DETAIL_STATUSES } from "#shared/constants/garment-statuses.ts";
import { DESIGNER_ROLES } from "#shared/constants/roles.ts";
import { MAX_RETURNS_PER_LINE } from "#shared/constants/stock.ts";
import { MAX_TAX_RATE_PERCENT, TAX_PRICINGS } from "#shared/constants/tax.ts";
import { MAX_TRIAL_ENTRIES_PER_GARMENT } from "#shared/constants/trials.ts";
import { defineSchema, type DocumentOf, frozen } from "#shared/schema/fragment.ts";
import {
  amendableProperties,
  assetRefProperty,
  auditableProperties,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  businessDateProperty,
  enumProperty,
  finalIdProperty,
  idProperty,
  longTextProperty,
  moneyProperty,
  positiveCountProperty,
  reasonProperty,
  registryEnumProperty,
  shortTextProperty,
  storeScopedProperties,
  timestampProperty,
} from "#shared/schema/properties.ts";

// The lists' limits are far above what a garment ever holds, because conflicting copies are merged by union, and the
// union of two valid lists must still be valid.
export const orderDetailSchema = defineSchema({
  title: "order_details",
  description: "One garment of an order, or one line of goods sold on it, with its own status, artisan and shelf.",
  version: 13,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...brandScopedProperties(),
    ...storeScopedProperties(),
    ...auditableProperties(),
    ...amendableProperties(),
    clientOrderDetailId: finalIdProperty(
      "Minted when the garment is added to the draft: one sent twice is one garment.",
    ),
    orderId: finalIdProperty(),
    detailNumber: frozen(positiveCountProperty("The garment's number on its order: the end of its printed number.")),
    quantity: positiveCountProperty(
      "Identical pieces, worked as one job. Always 1 on goods, whose quantity is in `goodsLine`.",
    ),
    pricingTier: enumProperty(PRICING_TIERS, "The tier of every price on this line."),
    status: registryEnumProperty(ORDER_DETAIL_STATUSES, "The order's own status is derived from its garments'."),
    cancellationReason: reasonProperty(),
    cancelledAt: timestampProperty("From then on the garment adds nothing to the order."),
    readyForDesignAt: timestampProperty(
      "When the counter released the garment to design. Absent: held at the counter.",
    ),
    cutAt: timestampProperty("When it was cut."),
    designerId: idProperty("The artisan who holds the garment now. Absent: free to be taken."),
    designerName: shortTextProperty("[SNAPSHOT] The holder's name at the hand-over."),
    designerRole: enumProperty(DESIGNER_ROLES, "[SNAPSHOT] The holder's role at the hand-over."),
    assignedAt: timestampProperty("When the holder took the garment."),
    deliverables: {
      type: "array",
      items: assetRefProperty(),
      maxItems: MAX_DELIVERABLES_PER_GARMENT,
      description: "The files that a digital designer returned. They stay at head office until one is opened.",
    },
    shelfId: idProperty("The bin that holds the garment now. Removed as soon as it leaves."),
    appliedAttributes: {
      type: "array",
      items: appliedAttributeProperty(),
      description: "[SNAPSHOT] All that the customer chose, measurements included; one entry per printed row.",
    },
    sourceProfileId: idProperty("The saved measurement profile that filled the form. Traceability only."),
    sourceProfileLabel: shortTextProperty("[SNAPSHOT] That profile's label when it was applied."),
    sourceProfileMeasurementId: idProperty("Which measuring session of that profile was applied."),
    unitAmount: moneyProperty("[SNAPSHOT] The price of one piece: the sum of the groups, or the amount of the goods."),
    discount: moneyProperty("On this garment alone."),
    notes: longTextProperty("For the artisan."),
    promisedDeliveryDate: businessDateProperty("Absent: the order's promised day."),
    deliveredAt: timestampProperty("When it was handed to the customer."),
    readyAt: timestampProperty("When it last became ready for delivery."),
    taxRatePercent: {
      type: "number",
      minimum: 0,
      maximum: MAX_TAX_RATE_PERCENT,
      description: "[SNAPSHOT] The sales-tax rate when the garment was taken. Absent: not taxed.",
    },
    taxPricing: enumProperty(
      TAX_PRICINGS,
      "[SNAPSHOT] Whether the price held the tax already. Present exactly when the rate is.",
    ),
    goodsLine: goodsLineProperty(),
    cloth: clothProperty(),
    returns: {
      type: "array",
      items: returnProperty(),
      maxItems: MAX_RETURNS_PER_LINE,
      description: "Goods of this line that came back. Written by head office; entries are only ever added.",
    },
    trialDate: businessDateProperty("The day on which the customer comes to try it on. Absent: no fitting trial."),
    trials: {
      type: "array",
      items: trialProperty(),
      maxItems: MAX_TRIAL_ENTRIES_PER_GARMENT,
      description: "The fitting trials held. Entries are only ever added.",
    },
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    "brandId",
    "storeId",
    "clientOrderDetailId",
    "orderId",
    "detailNumber",
    "quantity",
    "pricingTier",
    "status",
    "appliedAttributes",
    "unitAmount",
  ],
  // Garments without an artisan, a bin or a promised day are missing from the indexes that hold those fields. Work that
  // is free to be taken is therefore found by status, never by artisan.
  indexes: [
    ["orderId", "detailNumber"],
    ["brandId", "storeId", "status"],
    ["designerId", "status"],
    ["shelfId"],
    ["brandId", "storeId", "promisedDeliveryDate"],
    ["clientOrderDetailId"],
  ],
});

export type OrderDetail = DocumentOf<typeof orderDetailSchema>;
