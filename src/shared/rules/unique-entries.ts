import { COLLECTION_SOFT_DELETES, type CollectionName } from "#shared/constants/collections.ts";
import type { UniqueKey } from "#shared/rules/model.ts";

/** Returns one key for each combination where a field is in a list, and none when the key does not apply. */
export function uniqueEntriesOf(
  collection: CollectionName,
  { fields, where = {}, ...key }: UniqueKey,
  document: Readonly<Record<string, unknown>>,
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
