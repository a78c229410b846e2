import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";

type StampingBrand = Pick<Brand, "readyAtFrom"> | undefined;

type ReadyStamp = Pick<OrderDetail, "readyAt">;

/** Empty until head office has set `readyAtFrom`, which it does once all of the brand's terminals can stamp. */
export const readyStampFor = (brand: StampingBrand, now: string): ReadyStamp =>
  brand?.readyAtFrom ? { readyAt: now } : {};

/** The fields that a shelving saga needs to stamp the garment as ready, and to undo that. */
export const readyFieldsFor = (
  brand: StampingBrand,
  garment: ReadyStamp,
): { readonly readyAtFrom?: string; readonly previousReadyAt?: string } => ({
  ...(brand?.readyAtFrom && { readyAtFrom: brand.readyAtFrom }),
  ...(garment.readyAt && { previousReadyAt: garment.readyAt }),
});
