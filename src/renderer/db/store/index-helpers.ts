import { COLLECTION_SOFT_DELETES, type CollectionName } from "#shared/constants/collections.ts";
import { ALL_SCHEMAS, type AnyCollectionName } from "#shared/registry/schemas.ts";
import { SPARSE_INDEX_FIELDS } from "#shared/registry/sparse-index-fields.ts";
import { localIndexesOf } from "#ui/db/store/local-indexes.ts";
import type { IndexOf } from "#ui/db/store/query.ts";

export const declaredIndexes = <C extends AnyCollectionName>(collection: C): readonly IndexOf<C>[] =>
  (ALL_SCHEMAS[collection].indexes ?? []) as readonly IndexOf<C>[];

/** The indexed fields that some documents of the collection lack. */
export function sparseFieldsOf(collection: AnyCollectionName): readonly string[] {
  const required: readonly string[] = ALL_SCHEMAS[collection].required;
  const local = localIndexesOf(collection).flatMap((index) => index.filter((field) => !required.includes(field)));
  return [...new Set([...(SPARSE_INDEX_FIELDS[collection] ?? []), ...local])];
}

/** The longest index that consists only of the given fields. */
export const indexForFields = <C extends AnyCollectionName>(
  collection: C,
  fields: readonly string[],
): IndexOf<C> | undefined =>
  declaredIndexes(collection)
    .filter((index) => index.every((field) => fields.includes(field)))
    .toSorted((a, b) => b.length - a.length)[0];

/** An index that holds every document, for a collection with sparse indexes. */
export function completeScanIndex<C extends AnyCollectionName>(collection: C): IndexOf<C> | undefined {
  const sparse = sparseFieldsOf(collection);
  if (sparse.length === 0) return undefined;
  return declaredIndexes(collection).find((index) => !index.some((field) => sparse.includes(field)));
}

/** A condition for any of the ids, together with their smallest and largest as bounds. */
export function inWithBounds(ids: readonly string[]) {
  const sorted = ids.toSorted((a, b) => (a < b ? -1 : a > b ? 1 : 0));
  return { $in: ids, $gte: sorted[0] ?? "", $lte: sorted.at(-1) ?? "" };
}

/** The selector that leaves out soft-deleted documents, if the collection has them. */
export const liveRecordFilter = (collection: CollectionName): { readonly deletedAt?: "" } =>
  COLLECTION_SOFT_DELETES[collection] ? { deletedAt: "" } : {};

export const isLiveRecord = (collection: CollectionName, record: { readonly deletedAt?: string }): boolean =>
  !COLLECTION_SOFT_DELETES[collection] || record.deletedAt === "";
