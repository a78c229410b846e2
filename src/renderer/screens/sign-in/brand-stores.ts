/*
 * Streams the stores of one brand, selecting on the same two fields as its index.
 */
import type { Store } from "#shared/collections/store/store.schema.ts";
import type { LiveQuery } from "#ui/hooks/live-reads.ts";

export const brandStores$: LiveQuery<string, readonly Store[]> = (database, brandId) =>
  database.stores.find({ selector: { deletedAt: "", brandId }, index: ["deletedAt", "brandId"] }).$;
