import type { EngineTile } from "#pattern/render/tile.ts";

export const UPLOAD_PREFIX = "upload-";

export const isUserTile = ({ id }: Pick<EngineTile, "id">): boolean => id.startsWith(UPLOAD_PREFIX);

/** A tile that does not say what it is counts as a strip when it is one whole repeat of its picture. */
export function isStripRepeat({ kind, meta, widthUnits, heightUnits }: EngineTile): boolean {
  if (kind) return kind === "strip";
  return !meta || (Math.abs(heightUnits - meta.sourceHeightPx) < 1 && Math.abs(widthUnits - meta.periodPx) < 1);
}

export const isMotif = (tile: EngineTile): boolean => !isStripRepeat(tile);
