/*
 * Finds documents that would break a collection's unique keys, without scanning the collection.
 * Each index maps an entry to the id of its owner. `takenBy` only looks, so `replace` must follow
 * for each document that is stored.
 */
import type { WireDocument } from "#dev/head-office/wire.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import type { UniqueKey } from "#shared/rules/model.ts";
import { integrityRulesFor } from "#shared/rules/registry.ts";
import { uniqueEntriesOf } from "#shared/rules/unique-entries.ts";

interface TakenKey {
  readonly key: UniqueKey;
  /** The id of the document that holds the key. */
  readonly id: string;
}

export type UniqueKeys = ReturnType<typeof indexUniqueKeys>;

/** Builds one index for each unique key in a collection's rules. */
export function indexUniqueKeys(collection: CollectionName, documents: Iterable<WireDocument>) {
  // A collection without unique rules gets no indexes, and `takenBy` then finds nothing.
  const indexes = (integrityRulesFor(collection)?.unique ?? []).map((key) => ({
    key,
    owners: new Map<string, string>(),
  }));
  for (const document of documents) replace(undefined, document);
  return { takenBy, replace };

  // Returns the first conflict. A document's own entries do not count, so it can be saved again
  // unchanged.
  function takenBy(document: WireDocument): TakenKey | undefined {
    for (const { key, owners } of indexes) {
      for (const entry of uniqueEntriesOf(collection, key, document)) {
        const id = owners.get(entry);
        if (id !== undefined && id !== document.id) return { key, id };
      }
    }
    return undefined;
  }

  // Old entries go first; otherwise an unchanged key would be deleted right after being set.
  function replace(previous: WireDocument | undefined, next: WireDocument): void {
    for (const { key, owners } of indexes) {
      if (previous) for (const entry of uniqueEntriesOf(collection, key, previous)) owners.delete(entry);
      for (const entry of uniqueEntriesOf(collection, key, next)) owners.set(entry, next.id);
    }
  }
}
