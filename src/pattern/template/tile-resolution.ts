import type { TiledItem } from "#pattern/template/built-geometry.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";

type LinkedItem = Pick<TiledItem, "id" | "linkGroup">;

export const effectiveGroupId = (state: Pick<SetState, "linkMap">, item: LinkedItem): string =>
  state.linkMap?.[item.id] ?? item.linkGroup;

/** An item's own entry overrides its group's, even when it says that the item is empty. */
export function resolveTileId(
  state: Pick<SetState, "linkMap" | "laneOverrides" | "groupAssignments">,
  item: LinkedItem,
): string | null {
  if (Object.hasOwn(state.laneOverrides, item.id)) return state.laneOverrides[item.id] ?? null;
  return state.groupAssignments[effectiveGroupId(state, item)] ?? null;
}
