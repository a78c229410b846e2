import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import { sameJson } from "#ui/db/store/plain.ts";

/* Merges a pattern set that two editors changed, entry by entry: one gave a lane another strip, the other a new size. */

export type DesignLists = Pick<TappeSet, "params" | "groupBindings" | "paramBindings" | "codeAliases">;

/** Returns each given list of `wanted`, with what was changed in `stored` since both had the lists of `opened`. */
export function mergedLists(stored: DesignLists, wanted: Partial<DesignLists>, opened: DesignLists) {
  const { params, groupBindings, paramBindings, codeAliases } = wanted;
  return {
    ...(params && { params: merged(({ key }) => key, stored.params, opened.params, params) }),
    ...(groupBindings && {
      groupBindings: merged(({ groupId }) => groupId, stored.groupBindings, opened.groupBindings, groupBindings),
    }),
    ...(paramBindings && {
      paramBindings: merged(({ paramKey }) => paramKey, stored.paramBindings, opened.paramBindings, paramBindings),
    }),
    ...(codeAliases && {
      codeAliases: merged(({ code }) => code.toLowerCase(), stored.codeAliases, opened.codeAliases, codeAliases),
    }),
  };
}

/** Returns the stored entries with what differs between `opened` and `wanted`. */
function merged<Entry>(
  idOf: (entry: Entry) => string,
  stored: readonly Entry[] = [],
  opened: readonly Entry[] = [],
  wanted: readonly Entry[],
): Entry[] {
  const [before, after] = [opened, wanted].map((entries) => new Map(entries.map((entry) => [idOf(entry), entry])));
  const isChanged = (entry: Entry) => !sameJson(before?.get(idOf(entry)), after?.get(idOf(entry)));
  return [...stored.filter((entry) => !isChanged(entry)), ...wanted.filter(isChanged)];
}

/** Returns the lists that both tills changed, merged. An entry that both changed is the newer side's. */
export function mergeDesigns(newer: TappeSet, older: TappeSet, ancestor: TappeSet): Partial<DesignLists> {
  const isContested = (field: string) => {
    const [mine, theirs, common] = [newer, older, ancestor].map((side) => (side as Record<string, unknown>)[field]);
    return !sameJson(mine, common) && !sameJson(theirs, common) && !sameJson(mine, theirs);
  };
  const lists = Object.entries(mergedLists(older, newer, ancestor)).filter(([field]) => isContested(field));
  return {
    ...Object.fromEntries(lists),
    // Two tills give the same id to different link groups, so the strips must come from the side of the links.
    ...(isContested("linkMap") && { groupBindings: newer.groupBindings }),
  };
}
