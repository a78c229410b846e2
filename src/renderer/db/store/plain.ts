/**
 * A copy that holds nothing but data, without members that have no value. The caller may go on changing what it gave,
 * and readers share the copy, so it is frozen.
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

/** Equal as data: a member without a value counts as absent, the order of members doesn't count. */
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
