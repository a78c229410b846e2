import { canRecut, isFaultFix, offeredRolesFor } from "#shared/business/workshop/assignment.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";

export const isInPool = ({ status, readyForDesignAt }: OrderDetail): boolean =>
  status === "pending" && Boolean(readyForDesignAt);

export const nextRolesOf = ({ garment, order }: GarmentWithOrder, brand: Brand) =>
  offeredRolesFor(garment, brand.businessLineWorkflow, order.businessLine);

/** Whether the counter may give the garment to an artisan now. */
export function isRoutable(row: GarmentWithOrder, brand: Brand): boolean {
  if (row.garment.status === "pending") return !isInPool(row.garment);
  return row.garment.status === "returned_from_designer" && nextRolesOf(row, brand).length > 0;
}

/** A fault goes back to one named artisan, so it is given only from its own row. */
export const joinsBatch = (row: GarmentWithOrder, brand: Brand): boolean =>
  isRoutable(row, brand) && !isFaultFix(row.garment);

export const offersRecut = (garment: OrderDetail): boolean => canRecut(garment) && !isInPool(garment);
