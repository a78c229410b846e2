import {
  atomOf,
  distinctTiles,
  expandAtoms,
  groupIdOf,
  type LinkItem,
  type Links,
  membersByGroup,
  mirrorKey,
} from "#pattern/design/link-groups.ts";
import { classOf } from "#pattern/design/sheet-items.ts";
import { resolveTileId } from "#pattern/template/tile-resolution.ts";
import { isCustomGroup, MIX, SOLO } from "#shared/business/tappe/sets.ts";

/* Changes of the link structure. Each changes the state in place, and keeps the tiles that the person sees. */

export interface EditableLinks {
  linkMap?: Record<string, string>;
  groupAssignments: Record<string, string | null>;
  laneOverrides: Record<string, string | null>;
}

/** Too few atoms, strips with motifs, already one group, or fit to be linked. */
export type LinkVerdict = "few" | "mixed" | "same" | "ok";

export function linkCheck(items: readonly LinkItem[], state: Links, ids: readonly string[]): LinkVerdict {
  const picked = expandAtoms(items, ids);
  const countOf = (keyOf: (item: LinkItem) => string) => new Set(picked.map(keyOf)).size;
  if (countOf(({ id }) => mirrorKey(id)) < 2) return "few";
  if (countOf(({ kind }) => classOf(kind)) > 1) return "mixed";
  return countOf((item) => groupIdOf(state, item)) === 1 ? "same" : "ok";
}

/** Makes a new group of the items. It shows `tile`; without one, the first tile that they showed. */
export function linkItems(
  items: readonly LinkItem[],
  state: EditableLinks,
  ids: readonly string[],
  tile?: string | null,
): LinkVerdict {
  const verdict = linkCheck(items, state, ids);
  if (verdict !== "ok") return verdict;
  const shown = tile === undefined ? firstTile(items, state, ids) : tile;
  edit(items, state, () => moveToGroup(state, expandAtoms(items, ids), freshGroupId(state), shown));
  return verdict;
}

/** Gives each atom a group of its own. Returns how many were not alone already. */
export const unlinkItems = (items: readonly LinkItem[], state: EditableLinks, ids: readonly string[]): number =>
  edit(items, state, () => {
    let count = 0;
    for (const id of ids) {
      const atom = atomOf(items, id);
      const groups = new Set(atom.map((item) => groupIdOf(state, item)));
      const isAlone =
        groups.size <= 1 && items.every((item) => atom.includes(item) || !groups.has(groupIdOf(state, item)));
      if (isAlone) continue;
      moveToGroup(state, atom, SOLO + mirrorKey(id), firstTile(items, state, [id]));
      count++;
    }
    return count;
  });

/** Puts the atoms back into their template groups. */
export function relinkItems(items: readonly LinkItem[], state: EditableLinks, ids: readonly string[]): void {
  setLinkMap(
    items,
    state,
    {},
    expandAtoms(items, ids).map(({ id }) => id),
  );
}

/** Gives a frame its own copy of every group that it shares with items outside. Returns how many it split. */
export const frameOwn = (
  items: readonly LinkItem[],
  state: EditableLinks,
  frameId: string,
  frameIds: readonly string[],
): number =>
  edit(items, state, () => {
    let count = 0;
    for (const [groupId, members] of membersByGroup(items, state)) {
      const inside = members.filter(({ id }) => frameIds.includes(id));
      if (inside.length === 0 || inside.length === members.length) continue;
      const tile = state.groupAssignments[groupId] ?? null;
      moveToGroup(state, inside, frameCopyId(state, groupId, frameId, tile), tile);
      count++;
    }
    return count;
  });

export const frameFollow = relinkItems;

/** Puts a saved link map on the state: whole, or for the listed items only. */
export function setLinkMap(
  items: readonly LinkItem[],
  state: EditableLinks,
  map: Readonly<Record<string, string>>,
  only?: readonly string[],
): void {
  edit(items, state, () => {
    if (!only) {
      state.linkMap = { ...map };
      state.laneOverrides = {};
      return;
    }
    const linkMap = (state.linkMap ??= {});
    for (const id of only) {
      const groupId = map[id];
      if (groupId === undefined) delete linkMap[id];
      else linkMap[id] = groupId;
      delete state.laneOverrides[id];
    }
  });
}

export const resetLinks = (items: readonly LinkItem[], state: EditableLinks): void => setLinkMap(items, state, {});

/** Turns an older state's tiles of single items into groups. Returns whether anything changed. */
export function migrateOverrides(state: Omit<EditableLinks, "laneOverrides"> & Partial<EditableLinks>): boolean {
  const overrides = Object.entries(state.laneOverrides ?? {});
  const changes = state.linkMap === undefined || overrides.length > 0;
  const linkMap = (state.linkMap ??= {});
  for (const [itemId, tileId] of overrides) state.groupAssignments[(linkMap[itemId] ??= SOLO + itemId)] = tileId;
  state.laneOverrides = {};
  return changes;
}

function edit<Result>(items: readonly LinkItem[], state: EditableLinks, change: () => Result): Result {
  const shownBefore = new Map(items.map((item) => [item, resolveTileId(state, item)]));
  const result = change();
  tidy(items, state, shownBefore);
  return result;
}

function tidy(
  items: readonly LinkItem[],
  state: EditableLinks,
  shownBefore: ReadonlyMap<LinkItem, string | null>,
): void {
  const { linkMap = {}, groupAssignments } = state;
  for (const { id, linkGroup } of items) if (linkMap[id] === linkGroup) delete linkMap[id];

  const groups = membersByGroup(items, state);
  for (const [groupId, members] of groups) {
    const tile = members.map((item) => shownBefore.get(item)).find(Boolean);
    if (tile && !Object.hasOwn(groupAssignments, groupId)) groupAssignments[groupId] = tile;
  }

  // The link map also names the groups of pieces that are switched off, which show their tiles again when switched on.
  const inUse = new Set([...groups.keys(), ...Object.values(linkMap)]);
  for (const groupId of Object.keys(groupAssignments)) {
    if (isCustomGroup(groupId) && !inUse.has(groupId)) delete groupAssignments[groupId];
  }
}

function moveToGroup(state: EditableLinks, members: readonly LinkItem[], groupId: string, tile: string | null): void {
  const linkMap = (state.linkMap ??= {});
  for (const { id } of members) {
    linkMap[id] = groupId;
    delete state.laneOverrides[id];
  }
  state.groupAssignments[groupId] = tile;
}

/** An earlier copy may still hold other items. They are joined only if that changes nobody's tile. */
function frameCopyId({ groupAssignments, linkMap = {} }: Links, groupId: string, frameId: string, tile: string | null) {
  const taken = new Set(Object.values(linkMap));
  let copyId = `${groupId}@${frameId}`;
  while (taken.has(copyId) && (groupAssignments[copyId] ?? null) !== tile) copyId += `@${frameId}`;
  return copyId;
}

const firstTile = (items: readonly LinkItem[], state: Links, ids: readonly string[]) =>
  distinctTiles(items, state, ids)[0] ?? null;

function freshGroupId({ groupAssignments, linkMap = {} }: Links): string {
  const taken = new Set([...Object.keys(groupAssignments), ...Object.values(linkMap)]);
  let number = 1;
  while (taken.has(`${MIX}${number}`)) number++;
  return `${MIX}${number}`;
}
