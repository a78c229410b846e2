import type { CollectionName } from "#shared/constants/collections.ts";
import { ALWAYS_WRITABLE_FIELDS } from "#shared/rules/model.ts";
import { integrityRulesFor } from "#shared/rules/registry.ts";

/**
 * Lets the server's copy of a frozen document win over the merged one, except in the fields that a frozen document
 * still admits. A document that this terminal alone has frozen merges like any other.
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
