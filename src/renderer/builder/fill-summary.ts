import { fillCapacity } from "#pattern/render/motifs.ts";
import type { EngineTile } from "#pattern/render/tile.ts";
import { t } from "#pattern/strings/lookup.ts";
import type { Fill } from "#pattern/template/built-geometry.ts";

/** Returns how many motifs the area shows, or `null` when only a tile could tell. */
function capacityOf(fill: Fill, tile: EngineTile | null | undefined): number | null {
  const ownCount = fill.count || null;
  if (!tile) return ownCount;
  try {
    return fillCapacity(fill, tile);
  } catch {
    return ownCount; // Drawing the tile fails too, and reports it.
  }
}

export function fillSummary(fill: Fill, tile: EngineTile | null | undefined): string {
  const mode = t(`fill.${fill.mode}`);
  const capacity = capacityOf(fill, tile);
  return capacity === null ? mode : t("fill.summary", { mode, n: capacity });
}
