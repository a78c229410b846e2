import type { SheetItem } from "#pattern/design/sheet-items.ts";
import { effectiveGroupId, shownTileIds } from "#pattern/template/tile-resolution.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";
import { SOLO } from "#shared/business/tappe/sets.ts";
import { groupBy } from "#shared/utils/group-by.ts";

/*
 * Every item belongs to exactly one link group, and a tile is chosen per group. The left and right half of something
 * form an atom, which always moves as one. This file has the queries; `link-edits.ts` has the changes.
 */

export type LinkItem = Pick<SheetItem, "id" | "kind" | "linkGroup">;
export type Links = Pick<SetState, "linkMap" | "groupAssignments" | "laneOverrides">;
type LinkMap = NonNullable<SetState["linkMap"]>;

/** Given in turn to the groups of two or more items. */
export const GROUP_COLORS = [
  "#0f9d8a",
  "#9333ea",
  "#db2777",
  "#16a34a",
  "#0891b2",
  "#c2410c",
  "#6d28d9",
  "#65a30d",
] as const;

const MAX_FOREIGN_ENTRIES = 600;
const MAX_FOREIGN_ITEM_ID_LENGTH = 80;
const MAX_FOREIGN_GROUP_ID_LENGTH = 120;

export const mirrorKey = (itemId: string): string =>
  itemId
    .replace(/^jeeg\.[LR]\.(?=.)/, "jeeg.*.")
    .replace(/^(aasteen|shalwar)\.[12]\.(?=.)/, "$1.*.")
    .replace(/^flank\.[LR]$/, "flank.*");

export const groupIdOf = (state: Links, item: LinkItem): string =>
  Object.hasOwn(state.laneOverrides, item.id) ? SOLO + item.id : effectiveGroupId(state, item);

export const isSolo = (groupId: string): boolean => groupId.startsWith(SOLO);

/** Returns the members of every group, in the order of each group's first item. */
export const membersByGroup = <Item extends LinkItem>(items: readonly Item[], state: Links): Map<string, Item[]> =>
  groupBy(items, (item) => groupIdOf(state, item));

export function atomOf<Item extends LinkItem>(items: readonly Item[], id: string): Item[] {
  const key = mirrorKey(id);
  return items.filter((item) => mirrorKey(item.id) === key);
}

export const expandAtoms = <Item extends LinkItem>(items: readonly Item[], ids: readonly string[]): Item[] => [
  ...new Set(ids.flatMap((id) => atomOf(items, id))),
];

/** Returns the other members of an item's group. */
export function mates<Item extends LinkItem>(items: readonly Item[], state: Links, id: string): Item[] {
  const item = items.find((candidate) => candidate.id === id);
  return item ? items.filter((other) => other !== item && groupIdOf(state, other) === groupIdOf(state, item)) : [];
}

export const linkedIds = (items: readonly LinkItem[], state: Links, id: string | null | undefined): Set<string> =>
  new Set(id ? mates(items, state, id).map((mate) => mate.id) : []);

/** Returns the groups of two or more items. */
export const linkGroups = (items: readonly LinkItem[], state: Links): { id: string; ids: string[] }[] =>
  [...membersByGroup(items, state)]
    .filter(([, members]) => members.length > 1)
    .map(([id, members]) => ({ id, ids: members.map((member) => member.id) }));

export const distinctTiles = (items: readonly LinkItem[], state: Links, ids: readonly string[]): string[] => [
  ...new Set(shownTileIds(state, expandAtoms(items, ids))),
];

/** Returns the items outside a frame that share a group with one inside it. */
export function sharedOutside<Item extends LinkItem>(
  items: readonly Item[],
  state: Links,
  frameIds: readonly string[],
): Item[] {
  const groups = new Set(items.filter(({ id }) => frameIds.includes(id)).map((item) => groupIdOf(state, item)));
  return items.filter((item) => !frameIds.includes(item.id) && groups.has(groupIdOf(state, item)));
}

export const hasOwnLinks = ({ linkMap = {}, laneOverrides }: Links, ids: readonly string[]): boolean =>
  ids.some((id) => Object.hasOwn(linkMap, id) || Object.hasOwn(laneOverrides, id));

export const hasCustomLinks = ({ linkMap, laneOverrides }: Links): boolean =>
  Object.keys({ ...linkMap, ...laneOverrides }).length > 0;

export const sameLinks = (a: LinkMap = {}, b: LinkMap = {}): boolean =>
  Object.keys({ ...a, ...b }).every((itemId) => a[itemId] === b[itemId]);

/** Returns what is usable of a link map from a file or a saved setup. */
export function cleanLinkMap(raw: unknown): Record<string, string> {
  if (typeof raw !== "object" || raw === null || Array.isArray(raw)) return {};
  const usable = Object.entries(raw).filter(
    ([itemId, groupId]) =>
      itemId.length <= MAX_FOREIGN_ITEM_ID_LENGTH &&
      typeof groupId === "string" &&
      groupId !== "" &&
      groupId.length <= MAX_FOREIGN_GROUP_ID_LENGTH,
  );
  return Object.fromEntries(usable.slice(0, MAX_FOREIGN_ENTRIES));
}
