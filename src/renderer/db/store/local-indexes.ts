import type { AnyCollectionName } from "#shared/registry/schemas.ts";

/**
 * Indexes that only the till has, for lists that the schemas' indexes cannot sort. Adding one changes no schema and no
 * version; the next start builds it. Each one slows every write of its collection, so add one only for a real read.
 * An index leaves out the documents that lack one of its fields, so a query that names it must ask for that field.
 */
export const LOCAL_INDEXES = {
  order_details: [
    // The newest or oldest garments of some statuses. For garments of any status, pass all statuses to `$in`.
    ["brandId", "storeId", "status", "createdAt"],
    // The same, holding only the garments that were sent to design.
    ["brandId", "storeId", "status", "createdAt", "readyForDesignAt"],
  ],
  orders: [
    // The order list by payment standing, and by business line with any standings.
    ["brandId", "storeId", "paymentStatus", "createdAt"],
    ["brandId", "storeId", "businessLine", "paymentStatus", "createdAt"],
    // Holds only the cancelled orders, in the order in which they were taken.
    ["brandId", "storeId", "createdAt", "cancelledAt"],
  ],
  designer_assignments: [
    // The work that a branch's artisans handed back, without reading all the work that they finished.
    ["brandId", "storeId", "outcome", "endedAt"],
    // One artisan's work in a period, without reading everybody else's.
    ["brandId", "designerId", "endedAt"],
  ],
  // A customer's newest payments: a walk-in customer has thousands.
  payments: [["brandId", "customerId", "paidAt"]],
  // A branch's newest deliveries, without reading its whole ledger.
  stock_movements: [["brandId", "storeId", "reason", "occurredAt"]],
} as const satisfies Indexes;

type Indexes = Readonly<Partial<Record<AnyCollectionName, readonly (readonly string[])[]>>>;

export const localIndexesOf = (collection: AnyCollectionName): readonly (readonly string[])[] =>
  (LOCAL_INDEXES as Indexes)[collection] ?? [];
