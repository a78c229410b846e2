import type { Order } from "#shared/collections/order/order.schema.ts";
import type { WriteSteps } from "#ui/db/store/collection-steps.ts";

/**
 * The collections that a movement of money uses, in one transaction so that a power cut cannot leave them inconsistent.
 */
export const BOOKS = ["payments", "fiscal_invoices", "orders", "order_details"] as const;

export type Books = { readonly [Name in (typeof BOOKS)[number]]: WriteSteps<Name> };

/** An order's garments and payments, as the transaction sees them. */
export function* readEntries(books: Books, { id: orderId, brandId }: Pick<Order, "id" | "brandId">) {
  const garments = yield* books.order_details.find({ selector: { orderId }, index: ["orderId", "detailNumber"] });
  const payments = yield* books.payments.find({
    selector: { brandId, orderId },
    index: ["brandId", "orderId", "paidAt"],
  });
  return { garments, payments };
}
