import type { OrderStatus } from "#shared/business/orders/order-status.ts";
import type { OrderPaymentStatus } from "#shared/constants/catalogue.ts";
import type { OrderDetailStatus } from "#shared/constants/garment-statuses.ts";
import { type DesignerRole, isCuttingRole } from "#shared/constants/roles.ts";
import type { StringKey, Strings } from "#ui/strings/string-table.ts";

/** The badge variant that a status is shown in. */
type BadgeTone = "success" | "warning" | "destructive" | "secondary";

interface StatusBadge {
  readonly label: StringKey;
  readonly tone: BadgeTone;
}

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

/** Labels a garment that has come back from a cutter as "cut". */
export const garmentStateLabel = (
  garment: { readonly status: OrderDetailStatus; readonly designerRole?: DesignerRole | undefined },
  t: Strings,
): string =>
  garment.status === "returned_from_designer" && garment.designerRole && isCuttingRole(garment.designerRole)
    ? t.garmentStatusCut
    : garmentStatusLabel(garment.status, t);
