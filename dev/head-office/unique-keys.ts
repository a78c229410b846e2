import type { WireDocument } from "#dev/head-office/wire.ts";
import { COLLECTION_SOFT_DELETES, type CollectionName } from "#shared/constants/collections.ts";
import type { UniqueKey } from "#shared/rules/model.ts";
import { integrityRulesFor } from "#shared/rules/registry.ts";

interface TakenKey {
  readonly key: UniqueKey;
  /** The id of the document that holds the key. */
  readonly id: string;
}

export type UniqueKeys = ReturnType<typeof indexUniqueKeys>;

/** Builds one index for each unique key in a collection's rules. */
export function indexUniqueKeys(collection: CollectionName, documents: Iterable<WireDocument>) {
  const indexes = (integrityRulesFor(collection)?.unique ?? []).map((key) => ({
    key,
    owners: new Map<string, string>(),
  }));
  for (const document of documents) replace(undefined, document);
  return { takenBy, replace };

  function takenBy(document: WireDocument): TakenKey | undefined {
    for (const { key, owners } of indexes) {
      for (const entry of entriesOf(collection, key, document)) {
        const id = owners.get(entry);
        if (id !== undefined && id !== document.id) return { key, id };
      }
    }
    return undefined;
  }

  function replace(previous: WireDocument | undefined, next: WireDocument): void {
    for (const { key, owners } of indexes) {
      if (previous) for (const entry of entriesOf(collection, key, previous)) owners.delete(entry);
      for (const entry of entriesOf(collection, key, next)) owners.set(entry, next.id);
    }
  }
}

/** Returns one key for each combination where a field is in a list, and none when the key does not apply. */
function entriesOf(
  collection: CollectionName,
  { fields, where = {}, ...key }: UniqueKey,
  document: WireDocument,
): string[] {
  const isLive = !COLLECTION_SOFT_DELETES[collection] || document["deletedAt"] === "";
  if (!isLive || Object.entries(where).some(([field, value]) => document[field] !== value)) return [];
  const combinations = fields.reduce<readonly unknown[][]>(
    (heads, field) => heads.flatMap((head) => valuesAt(document, field).map((value) => [...head, value])),
    [[]],
  );
  return combinations.map((combination) => {
    const entry = JSON.stringify(combination);
    return key.caseInsensitive ? entry.toLowerCase() : entry;
  });
}

/** Returns the values at a dotted path, one for each element of any lists on the path. A missing value is null. */
export function valuesAt(value: unknown, path: string): readonly unknown[] {
  const [field = "", ...rest] = path.split(".");
  const member = (value as Readonly<Record<string, unknown>> | null)?.[field] ?? null;
  const members: readonly unknown[] = Array.isArray(member) ? member : [member];
  return rest.length === 0 ? members : members.flatMap((one) => valuesAt(one, rest.join(".")));
}
