import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import { sameJson } from "#ui/db/store/plain.ts";

export type DesignLists = Pick<TappeSet, "params" | "groupBindings" | "paramBindings" | "codeAliases" | "linkMap">;

/**
 * Merges a pattern set that two editors changed, entry by entry: one gave a lane another strip, the other a new size.
 * Returns the lists that both changed since `ancestor`. An entry that both changed is the newer side's.
 */
export function mergeDesigns(newer: DesignLists, older: DesignLists, ancestor: DesignLists): Partial<DesignLists> {
  const isContested = (field: keyof DesignLists) =>
    !sameJson(newer[field], ancestor[field]) &&
    !sameJson(older[field], ancestor[field]) &&
    !sameJson(newer[field], older[field]);
  const merged = <Field extends keyof DesignLists>(field: Field, idOf: (entry: EntryOf<Field>) => string) =>
    isContested(field) && { [field]: mergedList(idOf, newer[field], older[field], ancestor[field]) };
  return {
    ...merged("params", ({ key }) => key),
    ...merged("groupBindings", ({ groupId }) => groupId),
    ...merged("paramBindings", ({ paramKey }) => paramKey),
    ...merged("codeAliases", ({ code }) => code.toLowerCase()),
    // Two editors give the same id to different link groups, so the strips must come from the side of the links.
    ...(isContested("linkMap") && { groupBindings: newer.groupBindings }),
  };
}

type EntryOf<Field extends keyof DesignLists> = NonNullable<DesignLists[Field]>[number];

/** Returns the older side's entries, except those that the newer side changed. */
function mergedList<Entry>(
  idOf: (entry: Entry) => string,
  newer: readonly Entry[] = [],
  older: readonly Entry[] = [],
  ancestor: readonly Entry[] = [],
): Entry[] {
  const [before, after] = [ancestor, newer].map((entries) => new Map(entries.map((entry) => [idOf(entry), entry])));
  const isChanged = (entry: Entry) => !sameJson(before?.get(idOf(entry)), after?.get(idOf(entry)));
  return [...older.filter((entry) => !isChanged(entry)), ...newer.filter(isChanged)];
}
