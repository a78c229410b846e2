import { isRecord } from "#shared/utils/unknown-values.ts";
import { sameJson } from "#ui/db/store/plain.ts";

type Fields = Readonly<Record<string, unknown>>;

/**
 * Takes each field from the side that changed it, or from the newer side if both did. Removing a field counts as a
 * change.
 */
export function mergeFieldwise(
  master: Fields,
  fork: Fields,
  ancestor: Fields,
  masterIsNewer: boolean,
  deepFields: readonly string[] = [],
): Record<string, unknown> {
  const merged: Record<string, unknown> = { ...ancestor };
  for (const field of new Set([...Object.keys(master), ...Object.keys(fork), ...Object.keys(ancestor)])) {
    const [mine, theirs, common] = [master[field], fork[field], ancestor[field]];
    const masterChanged = !sameJson(mine, common);
    const forkChanged = !sameJson(theirs, common);
    if (!masterChanged && !forkChanged) continue;

    const isContested = masterChanged && forkChanged;
    if (isContested && deepFields.includes(field) && isRecord(mine) && isRecord(theirs) && isRecord(common)) {
      merged[field] = mergeFieldwise(mine, theirs, common, masterIsNewer);
      continue;
    }
    const winner = (isContested ? masterIsNewer : masterChanged) ? mine : theirs;
    if (winner === undefined) delete merged[field];
    else merged[field] = winner;
  }
  return merged;
}

/**
 * Returns the common ancestor when head office may have what was sent: each field that it shows as sent, and the earlier
 * value of any other. Of the objects in `deepFields`, each member.
 */
export function sharedFields(master: Fields, sent: Fields, base: Fields, deepFields: readonly string[] = []): Fields {
  const shared: Record<string, unknown> = {};
  for (const field of Object.keys({ ...base, ...sent })) {
    const [shown, given, earlier] = [master[field], sent[field], base[field]];
    const isDeep = deepFields.includes(field) && isRecord(shown) && isRecord(given) && isRecord(earlier);
    const value = isDeep ? sharedFields(shown, given, earlier) : sameJson(shown, given) ? given : earlier;
    if (value !== undefined) shared[field] = value;
  }
  return shared;
}

/** The union of both lists, head office's entries first. What either side added to an entry later stays. */
export function unionAppendOnly(master: unknown, fork: unknown): unknown {
  if (!Array.isArray(master)) return Array.isArray(fork) ? fork : master;
  if (!Array.isArray(fork)) return master;
  const entries = new Map<string, unknown>();
  for (const entry of [...master, ...fork] as readonly unknown[]) {
    const identity = elementIdentity(entry);
    if (!entries.has(identity) || (hasAddition(entry) && !hasAddition(entries.get(identity)))) {
      entries.set(identity, entry);
    }
  }
  return [...entries.values()];
}

/** A measurement can be voided, and a trial be given the day of the next one. Otherwise entries never change. */
const hasAddition = (entry: unknown): boolean =>
  isRecord(entry) && (entry["voidedAt"] ?? entry["nextTrialDate"]) !== undefined;

function elementIdentity(element: unknown): string {
  if (isRecord(element)) {
    const { assetId, id } = element;
    if (typeof assetId === "string") return `asset:${assetId}`;
    if (id !== undefined) return `id:${JSON.stringify(id)}`;
  }
  return `json:${JSON.stringify(element)}`;
}

export function higherOf(master: unknown, fork: unknown): unknown {
  if (!Number.isFinite(fork)) return master;
  return Number.isFinite(master) ? Math.max(Number(master), Number(fork)) : fork;
}
