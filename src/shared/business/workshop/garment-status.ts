import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { OrderDetailStatus } from "#shared/constants/garment-statuses.ts";
import { type DesignerRole, isCuttingRole } from "#shared/constants/roles.ts";

/** The statuses that a garment may move to from each status. Delivered and cancelled are final. */
export const ORDER_DETAIL_STATUS_TRANSITIONS: Readonly<Record<OrderDetailStatus, readonly OrderDetailStatus[]>> = {
  pending: ["with_designer", "ready_for_delivery", "cancelled"],
  with_designer: ["pending", "returned_from_designer", "cancelled"],
  returned_from_designer: ["with_designer", "ready_for_delivery", "cancelled"],
  // It can also go back to its status before it was shelved.
  ready_for_delivery: ["delivered", "returned_from_designer", "pending", "cancelled"],
  delivered: [],
  cancelled: [],
};

export const canTransitionOrderDetailStatus = (from: OrderDetailStatus, to: OrderDetailStatus): boolean =>
  ORDER_DETAIL_STATUS_TRANSITIONS[from].includes(to);

export const IN_SHOP_STATUSES = ["pending", "with_designer", "returned_from_designer", "ready_for_delivery"] as const;
export type InShopStatus = (typeof IN_SHOP_STATUSES)[number];

/** Neither handed over nor cancelled. */
export const isInShop = (status: OrderDetailStatus): status is InShopStatus =>
  status !== "delivered" && status !== "cancelled";

/**
 * A garment can be changed only before work on it has begun. One that was taken back is `pending` again, but what has been
 * cut or sewn stays so: it then still has its cut, its trials or its maker.
 */
export const canEditOrderDetail = (garment: Pick<OrderDetail, "status" | "cutAt" | "trials" | "designerId">): boolean =>
  garment.status === "pending" && !isWorkDone(garment) && !garment.designerId;

/** Something is cut or sewn, which stays so when the garment is taken back. */
export const isWorkDone = ({ cutAt, trials = [] }: Pick<OrderDetail, "cutAt" | "trials">): boolean =>
  Boolean(cutAt) || trials.length > 0;

/** Measurements may still be recorded. */
export const canSizeOrderDetail = (status: OrderDetailStatus): boolean => isInShop(status);

/** Also true after the garment has come back, because it keeps the artisan of its last step. */
export const isHeldByCutter = ({ designerRole }: { readonly designerRole?: DesignerRole }): boolean =>
  designerRole !== undefined && isCuttingRole(designerRole);
