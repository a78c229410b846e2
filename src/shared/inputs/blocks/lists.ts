import { z } from "#shared/inputs/zod.ts";

/**
 * A list whose `.min` and `.max` are checked after its entries and do not abort later rules. A plain zod array that is
 * too long skips its entries and the enclosing refinements, unless a check precedes its bounds.
 */
export const list = <Entry extends z.ZodType>(entry: Entry) => z.array(entry).check(() => {});

/** Whether any key occurs twice. For lists that report this once, with their own message. */
export const duplicates = (keys: readonly unknown[]): boolean => new Set(keys).size < keys.length;

type Refine<Entry> = (entries: readonly Entry[], context: z.core.$RefinementCtx) => void;

/** For lists of ids and the like: reports each entry that occurs more than once. */
export const eachOnce: Refine<string> = (entries, context) => refuseRepeats(entries, (index) => [index], context);

/** For lists of records: reports each entry that shares its key with another, at the key's path. */
export const eachOnceBy =
  <Field extends string>(field: Field): Refine<Readonly<Record<Field, unknown>>> =>
  (entries, context) =>
    refuseRepeats(
      entries.map((entry) => entry[field]),
      (index) => [index, field],
      context,
    );

/** Reports every occurrence of a repeated key. Entries without a key do not count. */
export function refuseRepeats(
  keys: readonly unknown[],
  pathOf: (index: number) => PropertyKey[],
  context: z.core.$RefinementCtx,
): void {
  const seen = countsOf(keys);
  for (const [index, key] of keys.entries()) {
    if (key === undefined || seen.get(key) === 1) continue;
    context.addIssue({ code: "custom", message: "duplicate", path: pathOf(index), input: key });
  }
}

/** For lists in which the first entry with a key wins: reports each later one, at `field`. */
export const refuseLaterRepeats =
  <Entry>(keyOf: (entry: Entry) => string, field: keyof Entry & string, message: string): Refine<Entry> =>
  (entries, context) => {
    const earlier = new Set<string>();
    for (const [index, entry] of entries.entries()) {
      const key = keyOf(entry);
      if (earlier.has(key)) context.addIssue({ code: "custom", message, path: [index, field], input: entry[field] });
      earlier.add(key);
    }
  };

/** How often each key occurs. */
export function countsOf<Key>(keys: readonly Key[]): ReadonlyMap<Key, number> {
  const counts = new Map<Key, number>();
  for (const key of keys) counts.set(key, (counts.get(key) ?? 0) + 1);
  return counts;
}
