/*
 * Derives the status of an order from those of its garments, and decides whether the order can
 * still be cancelled. The order itself adds only its cancellation time, which overrides whatever
 * the garments say. Otherwise cancelled garments are left out and the rest are compared, with the
 * rules tried in turn until one fits.
 */
import { isProductionLine } from "#shared/business/workshop/business-line-workflow.ts";
import { canTransitionOrderDetailStatus } from "#shared/business/workshop/garment-status.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { OrderDetailStatus } from "#shared/constants/garment-statuses.ts";

export const ORDER_STATUSES = [
  "pending",
  "in_progress",
  "ready_for_delivery",
  "partially_delivered",
  "delivered",
  "cancelled",
] as const;
export type OrderStatus = (typeof ORDER_STATUSES)[number];

/** The status to show. The order is checked first, because a cancelled sale of goods keeps its lines `delivered`. */
export const orderStatusOf = (
  order: Pick<Order, "cancelledAt">,
  garments: readonly Pick<OrderDetail, "status">[],
): OrderStatus => (order.cancelledAt ? "cancelled" : deriveOrderStatus(garments.map(({ status }) => status)));

export function deriveOrderStatus(statuses: readonly OrderDetailStatus[]): OrderStatus {
  // An order without garments is pending, whereas one whose garments are all cancelled is
  // cancelled, so this must look at the full list.
  if (statuses.length === 0) return "pending";
  const live = statuses.filter((status) => status !== "cancelled");
  const allAre = (wanted: OrderDetailStatus) => live.every((status) => status === wanted);

  // `every` is true of an empty list: without this line, an order with no live garment would come
  // out as delivered.
  if (live.length === 0) return "cancelled";
  if (allAre("delivered")) return "delivered";
  // Reached only when some live garment is not delivered.
  if (live.includes("delivered")) return "partially_delivered";
  if (allAre("ready_for_delivery")) return "ready_for_delivery";
  // Any other mixture is in progress, for example one garment ready and one pending.
  return allAre("pending") ? "pending" : "in_progress";
}

/** A sale of goods is delivered at once, but can still be cancelled. */
export const canCancelOrder = (line: BusinessLine, statuses: readonly OrderDetailStatus[]): boolean =>
  !isProductionLine(line) || statuses.some((status) => canTransitionOrderDetailStatus(status, "cancelled"));
