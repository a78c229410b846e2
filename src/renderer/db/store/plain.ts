/**
 * A deep copy without `undefined` members. It is a copy because the caller may go on changing the original, and frozen
 * because readers share it.
 */
export function plainCopy<T>(value: T): T {
  if (Array.isArray(value)) return Object.freeze(value.map((entry) => plainCopy<unknown>(entry))) as T;
  if (typeof value !== "object" || value === null) return value;
  const copy: Record<string, unknown> = {};
  for (const [name, member] of Object.entries(value)) {
    if (member !== undefined) copy[name] = plainCopy(member);
  }
  return Object.freeze(copy) as T;
}

export function deepFreeze<T>(value: T): T {
  if (typeof value !== "object" || value === null || Object.isFrozen(value)) return value;
  Object.freeze(value);
  for (const member of Object.values(value)) deepFreeze(member);
  return value;
}

/** Deep equality. An `undefined` member counts as absent, and the order of members is ignored. */
export function sameJson(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (typeof a !== "object" || typeof b !== "object" || a === null || b === null) return false;
  if (Array.isArray(a) || Array.isArray(b)) {
    if (!Array.isArray(a) || !Array.isArray(b) || a.length !== b.length) return false;
    return a.every((entry, at) => sameJson(entry ?? null, b[at] ?? null));
  }
  const left = a as Readonly<Record<string, unknown>>;
  const right = b as Readonly<Record<string, unknown>>;
  let present = 0;
  for (const name in left) {
    if (left[name] === undefined) continue;
    if (!sameJson(left[name], right[name])) return false;
    present++;
  }
  for (const name in right) if (right[name] !== undefined) present--;
  return present === 0;
}
