import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";

/* Rules about pattern sets that both their writers and the pattern engine need. */

export type GroupBinding = TappeSet["groupBindings"][number];

type DefaultMark = Pick<TappeSet, "id" | "active" | "isDefault">;

export const isActiveDefault = (set: DefaultMark): boolean => set.active && set.isDefault;

/** Two tills can each make a default while offline; the smallest id lets every till pick the same one. */
export const pickDefaultSet = <Set extends DefaultMark>(sets: readonly Set[]): Set | undefined =>
  sets.filter(isActiveDefault).sort((a, b) => (a.id < b.id ? -1 : 1))[0];

/** Also true for a default set while the line has a second one, because setting it again clears the other. */
export const offersSetDefault = (set: DefaultMark, lineSets: readonly DefaultMark[]): boolean =>
  set.active && (!set.isDefault || lineSets.filter(isActiveDefault).length > 1);

/** Returns the active sets that would lose a fixed tile or an alias if the tile were retired. */
export const setsUsingTile = (sets: readonly TappeSet[], tileId: string): TappeSet[] =>
  sets.filter(
    ({ active, groupBindings, codeAliases = [] }) =>
      active && [...groupBindings, ...codeAliases].some((entry) => entry.tileId === tileId),
  );

/** The prefixes of link groups made by unlinking and by linking. */
export const SOLO = "solo:";
export const MIX = "mix-";

/** Whether a user made the group. A frame's copy of a group has "@" after that group's id. */
export const isCustomGroup = (groupId: string): boolean =>
  groupId.startsWith(SOLO) || groupId.startsWith(MIX) || groupId.indexOf("@") > 0;

/**
 * Returns the bindings without those of custom groups that were dissolved. Ids of custom groups are used again, and the
 * next group of that id must not inherit the binding.
 */
export function liveGroupBindings({
  groupBindings,
  linkMap,
}: Pick<TappeSet, "groupBindings" | "linkMap">): GroupBinding[] {
  const linked = new Set(linkMap.map(({ groupId }) => groupId));
  return groupBindings.filter(({ groupId }) => !isCustomGroup(groupId) || linked.has(groupId));
}
