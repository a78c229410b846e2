/*
 * Maps order, garment and payment statuses to badges. A status picks a `StatusBadge`, and the
 * label functions use its key to read the text from the `Strings` that the caller passes, so the
 * tables hold no language. Garments share four badges with orders, so changing one of those
 * changes both. `garmentStateLabel` builds on the garment table and replaces its text in two cases
 * where the garment counts as cut.
 */
import type { OrderStatus } from "#shared/business/orders/order-status.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { OrderPaymentStatus } from "#shared/constants/catalogue.ts";
import type { OrderDetailStatus } from "#shared/constants/garment-statuses.ts";
import { isCuttingRole } from "#shared/constants/roles.ts";
import type { StringKey, Strings } from "#ui/strings/string-table.ts";

/** The badge variant that a status is shown in. */
type BadgeTone = "success" | "warning" | "destructive" | "secondary";

interface StatusBadge {
  /**
   * A key and not a text, so a misspelt or removed key fails to compile.
   */
  readonly label: StringKey;
  readonly tone: BadgeTone;
}

/**
 * A status added to `OrderStatus` does not compile until it has a badge here.
 */
const ORDER_BADGES = {
  pending: { label: "orderStatusPending", tone: "secondary" },
  in_progress: { label: "orderStatusInProgress", tone: "secondary" },
  ready_for_delivery: { label: "orderStatusReadyForDelivery", tone: "success" },
  partially_delivered: { label: "orderStatusPartiallyDelivered", tone: "warning" },
  delivered: { label: "orderStatusDelivered", tone: "success" },
  cancelled: { label: "orderStatusCancelled", tone: "destructive" },
} as const satisfies Record<OrderStatus, StatusBadge>;

const GARMENT_STATUSES: Readonly<Record<OrderDetailStatus, StatusBadge>> = {
  pending: ORDER_BADGES.pending,
  with_designer: { label: "garmentStatusWithDesigner", tone: "secondary" },
  returned_from_designer: { label: "garmentStatusReturnedFromDesigner", tone: "secondary" },
  ready_for_delivery: ORDER_BADGES.ready_for_delivery,
  delivered: ORDER_BADGES.delivered,
  cancelled: ORDER_BADGES.cancelled,
};

const PAYMENT_STATUSES: Readonly<Record<OrderPaymentStatus, StatusBadge>> = {
  unpaid: { label: "orderPaymentUnpaid", tone: "secondary" },
  partially_paid: { label: "orderPaymentPartiallyPaid", tone: "warning" },
  paid: { label: "orderPaymentPaid", tone: "success" },
};

export const orderStatusLabel = (status: OrderStatus, t: Strings): string => t[ORDER_BADGES[status].label];
export const orderStatusTone = (status: OrderStatus): BadgeTone => ORDER_BADGES[status].tone;

export const garmentStatusLabel = (status: OrderDetailStatus, t: Strings): string => t[GARMENT_STATUSES[status].label];
export const garmentStatusTone = (status: OrderDetailStatus): BadgeTone => GARMENT_STATUSES[status].tone;

export const paymentStatusLabel = (status: OrderPaymentStatus, t: Strings): string => t[PAYMENT_STATUSES[status].label];
export const paymentStatusTone = (status: OrderPaymentStatus): BadgeTone => PAYMENT_STATUSES[status].tone;

type LabelledGarment = Pick<OrderDetail, "status" | "designerRole" | "cutAt" | "trials">;

/** Labels a garment that is only cut as "cut", also after it was taken back from a tailor. */
export function garmentStateLabel({ status, designerRole, cutAt, trials = [] }: LabelledGarment, t: Strings): string {
  // A garment can lack a role, so that is tested before `isCuttingRole`. One that came back from a
  // role that does not cut keeps the ordinary returned label.
  const isBackFromCut = status === "returned_from_designer" && designerRole && isCuttingRole(designerRole);
  // Pending with a `cutAt` means that the cutting is already done. A single trial is enough to
  // keep the pending label; an absent list counts as no trials.
  const isTakenBack = status === "pending" && cutAt && trials.length === 0;
  // Only the text changes. The tone still follows the status, and both statuses concerned are
  // "secondary".
  return isBackFromCut || isTakenBack ? t.garmentStatusCut : garmentStatusLabel(status, t);
}
