import type { CollectionName } from "#shared/constants/collections.ts";
import { ALWAYS_WRITABLE_FIELDS } from "#shared/rules/model.ts";
import { integrityRulesFor } from "#shared/rules/registry.ts";

/**
 * If the server's copy is frozen, it wins over the merged one, except in the fields that are still editable when
 * frozen. A document that is frozen only on this terminal merges like any other.
 */
export function frozenMasterWins<D extends Readonly<Record<string, unknown>>>(
  collection: CollectionName,
  master: D,
  merged: D,
): D {
  const { frozenOnceSet, editableWhenFrozen = [] } = integrityRulesFor(collection)?.immutable ?? {};
  if (frozenOnceSet === undefined || master[frozenOnceSet] === undefined) return merged;

  const open = new Set<string>([...editableWhenFrozen, ...ALWAYS_WRITABLE_FIELDS]);
  return Object.fromEntries([
    ...Object.entries(master).filter(([field]) => !open.has(field)),
    ...Object.entries(merged).filter(([field]) => open.has(field)),
  ]) as D;
}
