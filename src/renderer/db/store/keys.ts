import type { IndexKey, KeyRange, StoredRecord } from "#ui/db/store/port.ts";

/** Sorts after every string and number, so it ends the range of all keys with a common prefix. */
export const LAST_KEY: readonly never[] = [];

/** IndexedDB's key order: numbers, then strings, then arrays. */
export function compareKeys(a: unknown, b: unknown): number {
  const difference = rankOf(a) - rankOf(b);
  if (difference !== 0) return difference;
  if (Array.isArray(a) && Array.isArray(b)) {
    const at = a.findIndex((part, index) => index >= b.length || compareKeys(part, b[index]) !== 0);
    if (at < 0) return a.length - b.length;
    return at >= b.length ? 1 : compareKeys(a[at], b[at]);
  }
  const [left, right] = [a as string, b as string];
  return left < right ? -1 : left > right ? 1 : 0;
}

const rankOf = (key: unknown): number => (typeof key === "number" ? 0 : typeof key === "string" ? 1 : 2);

/** A record's key in an index; `undefined` if a field is missing or is not a valid key. */
export function indexKeyOf(record: StoredRecord, index: readonly string[]): IndexKey | undefined {
  const parts = index.map((path) => valueAt(record, path));
  if (!parts.every((part) => typeof part === "string" || (typeof part === "number" && !Number.isNaN(part)))) {
    return undefined;
  }
  const [first] = parts as string[];
  return index.length === 1 ? first : (parts as string[]);
}

export function isInRange(key: IndexKey, { lower, upper, lowerOpen, upperOpen }: KeyRange): boolean {
  if (lower !== undefined && compareKeys(key, lower) < (lowerOpen ? 1 : 0)) return false;
  return upper === undefined || compareKeys(key, upper) <= (upperOpen ? -1 : 0);
}

/** IndexedDB throws on such a range instead of returning nothing. */
export function isEmptyRange({ lower, upper, lowerOpen = false, upperOpen = false }: KeyRange): boolean {
  if (lower === undefined || upper === undefined) return false;
  const difference = compareKeys(lower, upper);
  return difference > 0 || (difference === 0 && (lowerOpen || upperOpen));
}

/** A field of a document; a dotted path reaches into its objects. */
export const valueAt = (record: Readonly<Record<string, unknown>>, path: string): unknown =>
  path.includes(".")
    ? path.split(".").reduce<unknown>((value, name) => (value as Record<string, unknown> | undefined)?.[name], record)
    : record[path];
