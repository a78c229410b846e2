import { PARAM_BY_KEY, type ParamMap, paramValue } from "#pattern/template/params.ts";
import { ADULT_WAJAB, sizedParams } from "#pattern/template/sizing.ts";

export const SHEET_LOCK = "sheet";

/** In the order of cleaned lists. */
const LOCK_IDS = [SHEET_LOCK, "jeeg", "pendul", "daaman", "aasteen", "shalwar", "back"] as const;
type LockId = (typeof LOCK_IDS)[number];

/** Each is locked by its group's lock. Counts and choices are style, and stay editable under a lock. */
const LOCKABLE_KEYS = new Set(["sheetMode", "sheetWidth", "sheetHeight", ...Object.keys(sizedParams(ADULT_WAJAB))]);

/** The triangle piece locks with the pocket. */
export const lockIdOf = (frameId: string): string => (frameId === "tikon" ? "pendul" : frameId);

export function lockOwner(key: string): LockId | undefined {
  const group = PARAM_BY_KEY.get(key)?.group;
  return LOCKABLE_KEYS.has(key) && group !== "size" ? group : undefined;
}

export function isLockedKey(locks: readonly string[] | undefined, key: string): boolean {
  const owner = lockOwner(key);
  return owner !== undefined && (locks?.includes(owner) ?? false);
}

/** Returns the patch without the locked values, and the locks that blocked a real change. */
export function stripLocked(
  patch: ParamMap,
  locks: readonly string[] | undefined,
  current: ParamMap,
): { patch: ParamMap; refused: LockId[] } {
  const allowed: Record<string, number> = {};
  const refused = new Set<LockId>();
  for (const [key, value] of Object.entries(patch)) {
    const owner = lockOwner(key);
    if (owner === undefined || !locks?.includes(owner)) allowed[key] = value;
    else if (value !== paramValue(current, key)) refused.add(owner);
  }
  return { patch: allowed, refused: [...refused] };
}

/** Returns the lock ids in a stored value, each once and in one order, so that equal sets compare equal. */
export function cleanLocks(value: unknown): LockId[] {
  if (!Array.isArray(value)) return [];
  const held = new Set(value.filter((entry) => typeof entry === "string").map(lockIdOf));
  return LOCK_IDS.filter((id) => held.has(id));
}
