import { z } from "#shared/inputs/zod.ts";

/**
 * A list whose bounds (`.min`, `.max`) are judged after its entries and stop no later rule. The library's own list, once
 * too long, is refused unread and stops the rules of the objects around it, unless a check comes before its bounds.
 */
export const list = <Entry extends z.ZodType>(entry: Entry) => z.array(entry).check(() => {});

/** Whether a key occurs twice; for lists that report this once, in a sentence of their own. */
export const duplicates = (keys: readonly unknown[]): boolean => new Set(keys).size < keys.length;

/**
 * Reports every entry whose key occurs more than once, at that entry. The key is the entry itself or, with a name, that
 * field of it; entries without the field do not count.
 */
export function eachOnce(): (entries: readonly unknown[], context: z.core.$RefinementCtx) => void;
export function eachOnce<Field extends string>(
  field: Field,
): (entries: readonly Readonly<Partial<Record<Field, unknown>>>[], context: z.core.$RefinementCtx) => void;
export function eachOnce(field?: string) {
  return (entries: readonly unknown[], context: z.core.$RefinementCtx): void => {
    const keys = entries.map((entry) => (field === undefined ? entry : Reflect.get(Object(entry), field)));
    const seen = countsOf(keys);
    for (const [index, key] of keys.entries()) {
      if (key === undefined || seen.get(key) === 1) continue;
      const path = field === undefined ? [index] : [index, field];
      context.addIssue({ code: "custom", message: "duplicate", path, input: key });
    }
  };
}

/** How often each key occurs. */
export function countsOf<Key>(keys: readonly Key[]): ReadonlyMap<Key, number> {
  const counts = new Map<Key, number>();
  for (const key of keys) counts.set(key, (counts.get(key) ?? 0) + 1);
  return counts;
}
