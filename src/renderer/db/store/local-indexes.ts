import type { AnyCollectionName } from "#shared/registry/schemas.ts";

/**
 * Indexes that only the till has, for lists that the schemas' indexes cannot sort. Adding one changes no schema and no
 * version; the next start builds it. Each one slows every write of its collection, so add one only for a real read.
 * A field that documents may lack must be listed in `SPARSE_INDEX_FIELDS`.
 */
export const LOCAL_INDEXES = {
  // The newest or oldest garments of some statuses. For garments of any status, pass all statuses to `$in`.
  order_details: [["brandId", "storeId", "status", "createdAt"]],
  // The work that a branch's artisans handed back, without reading all the work that they finished.
  designer_assignments: [["brandId", "storeId", "outcome", "endedAt"]],
  // A branch's newest deliveries, without reading its whole ledger.
  stock_movements: [["brandId", "storeId", "reason", "occurredAt"]],
} as const satisfies Indexes;

type Indexes = Readonly<Partial<Record<AnyCollectionName, readonly (readonly string[])[]>>>;

export const localIndexesOf = (collection: AnyCollectionName): readonly (readonly string[])[] =>
  (LOCAL_INDEXES as Indexes)[collection] ?? [];
