/*
 * Counts how many items show each tile, then deals the least used ones out to groups without a
 * tile. The state is only read; the caller applies the returned map.
 */
import { groupIdOf, type Links } from "#pattern/design/link-groups.ts";
import type { SheetItem } from "#pattern/design/sheet-items.ts";
import type { EngineTile } from "#pattern/render/tile.ts";
import { resolveTileId } from "#pattern/template/tile-resolution.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { isMotif, isStripRepeat, isUserTile } from "#ui/builder/tile-kind.ts";

/** Returns a tile id for each empty group: the least used tiles in turn, strips to lanes and motifs to the rest. */
export function tilesForEmptyGroups(
  items: readonly SheetItem[],
  state: Links,
  tiles: readonly EngineTile[],
): Map<string, string> {
  const itemsByTile = groupBy(items, (item) => resolveTileId(state, item) ?? "");
  const usage = ({ id }: EngineTile) => itemsByTile.get(id)?.length ?? 0;
  const ranked = tiles.toSorted((a, b) => usage(a) - usage(b));
  const strips = uploadsIfAny(ranked.filter(isStripRepeat));
  // Without strips, lanes draw on all ranked tiles. Other areas have no such fallback and get
  // nothing without motifs.
  const nextForLane = inTurn(strips.length > 0 ? strips : ranked);
  const nextForArea = inTurn(uploadsIfAny(ranked.filter(isMotif)));

  const chosen = new Map<string, string>();
  for (const [groupId, [first]] of groupBy(itemsByTile.get("") ?? [], (item) => groupIdOf(state, item))) {
    // The group's first item decides for the whole group.
    const tile = first?.kind === "lane" ? nextForLane() : nextForArea();
    if (tile) chosen.set(groupId, tile.id);
  }
  return chosen;
}

/**
 * A single user tile in the pool keeps all others out.
 */
const uploadsIfAny = (pool: readonly EngineTile[]) => (pool.some(isUserTile) ? pool.filter(isUserTile) : pool);

function inTurn(pool: readonly EngineTile[]): () => EngineTile | undefined {
  let taken = 0;
  // Three tiles come as 0, 1, 2, 0. An empty pool gives the index NaN, hence `undefined`.
  return () => pool[taken++ % pool.length];
}
