/*
 * Builds order plans with the till's real planner, from fixed sample values and new ids. orderPlan
 * returns the ids along with the plan, so that a caller can find the order, its garments and its
 * cloth movements again.
 */
import { money } from "#shared/utils/money.ts";
import { mintTrackingToken, newId, nowAsDateString } from "#ui/db/ids.ts";
import { type PlannedGarment, planCreateOrder } from "#ui/db/orders/create-order-plan.ts";

export const BRAND = "brand";
export const STORE = "store";
export const ours = { brandId: BRAND, storeId: STORE };
/**
 * A function rather than a constant, so that each document gets the clock's time at the moment it
 * is made.
 */
export const fresh = () => ({ createdAt: nowAsDateString(), updatedAt: nowAsDateString(), version: 1 });

export const CURRENCY = "IRT";
/** Every order is cut from this much stock cloth, for its first garment. */
const METRES_PER_ORDER = 2.5;

export type PlannedOrder = ReturnType<typeof orderPlan>;

/** The till's real plan for an order of so many garments. The sale of the cloth is its last step. */
export function orderPlan(count: number, deviceId = "till") {
  const [orderId, saleId, cancelId] = [newId(), newId(), newId()];
  // With a count of 3, the garments get the detail numbers 1, 2 and 3, and only the first one has
  // cloth.
  const garments = Array.from({ length: count }, newId);
  const plan = planCreateOrder({
    executionId: newId(),
    ...ours,
    businessLine: "womens",
    createdById: "user",
    order: {
      id: orderId,
      clientOrderId: orderId,
      deviceId,
      deviceCode: "T1",
      orderNumber: 1,
      trackingToken: mintTrackingToken(),
      customerId: "customer",
      customerName: "Customer",
      customerPhone: "09150000000",
      paymentStatus: "unpaid",
    },
    garments: garments.map((id, at) => ({
      id,
      clientOrderDetailId: id,
      detailNumber: at + 1,
      quantity: 1,
      pricingTier: "normal",
      ...PRICED,
      ...(at === 0 && { cloth: stockCloth(saleId, cancelId) }),
    })),
    now: nowAsDateString(),
  });
  return { plan, orderId, garments, saleId, cancelId };
}

/**
 * Serves as the field's subtotal, the group's subtotal and the garment's unit amount, so the three
 * agree.
 */
const PRICE = money(1000, CURRENCY);
const HEADING = { groupId: "form", groupLabel: "Form", ordinal: 0, showOnCustomerReceipt: true };
const PRICED: Pick<PlannedGarment, "appliedAttributes" | "unitAmount"> = {
  appliedAttributes: [
    { ...HEADING, fields: [{ fieldId: "cut", inputType: "SELECT", ordinal: 0, subtotal: PRICE }], subtotal: PRICE },
  ],
  unitAmount: PRICE,
};

/**
 * Both ids are plain strings, so their order matters: the sale's id goes inside the cloth, the
 * cancellation's id beside it.
 */
export const stockCloth = (
  saleMovementId: string,
  saleCancelMovementId: string,
  quantity = METRES_PER_ORDER,
): PlannedGarment["cloth"] => ({
  saleCancelMovementId,
  cloth: {
    kind: "stock",
    productId: "product",
    variantId: "variant",
    title: "Cotton",
    sku: "COTTON",
    unit: "m",
    quantityPrecision: 1,
    quantity,
    unitPrice: money(100, CURRENCY),
    tracked: true,
    saleMovementId,
  },
});
