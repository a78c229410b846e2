import type { TiledItem } from "#pattern/template/built-geometry.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";

type LinkedItem = Pick<TiledItem, "id" | "linkGroup">;
type Tiles = Pick<SetState, "linkMap" | "laneOverrides" | "groupAssignments">;

export const effectiveGroupId = (state: Pick<SetState, "linkMap">, item: LinkedItem): string =>
  state.linkMap?.[item.id] ?? item.linkGroup;

/** An item's own entry overrides its group's, even when it says that the item is empty. */
export function resolveTileId(state: Tiles, item: LinkedItem): string | null {
  if (Object.hasOwn(state.laneOverrides, item.id)) return state.laneOverrides[item.id] ?? null;
  return state.groupAssignments[effectiveGroupId(state, item)] ?? null;
}

/** Returns a tile for each item that shows one. */
export const shownTileIds = (state: Tiles, items: readonly LinkedItem[]): string[] =>
  items.flatMap((item) => resolveTileId(state, item) ?? []);
