/*
 * Fills the free body on both sides of the pocket with matching strips of motifs. `addFlanks`
 * needs a `Pocket` that is already measured: the right strip lies between the pocket's wall and
 * the yoke's half width, and the left strip is its mirror image about the pocket's centre. Both
 * strips get a part and a fill in the draft, or neither does if the mode is off or the room too
 * small.
 */
import { mirrorX } from "#pattern/geometry/placement.ts";
import { FLANK_MODE } from "#pattern/template/choices.ts";
import { cornersOf, type SheetDraft } from "#pattern/template/drafting.ts";
import type { CompleteParams } from "#pattern/template/params.ts";
import type { Pocket } from "#pattern/template/pocket.ts";

const MIN_WIDTH = 24;
const MIN_HEIGHT = 40;

/** A motif takes this share of the strip's width, up to a limit. */
const MOTIF_SIZES = {
  column: { share: 0.55, limit: 60 },
  zigzag: { share: 0.4, limit: 48 },
  scatter: { share: 0.45, limit: 52 },
};

export const flankModeOf = (params: CompleteParams) => FLANK_MODE[Math.round(params.flankMotifs)];

/** Appends the strips of motifs between the pocket and the sides of the dress, which is as wide as its yoke. */
export function addFlanks(draft: SheetDraft, params: CompleteParams, pocket: Pocket, yokeBottom: number): void {
  const mode = flankModeOf(params);
  const { outer, centreX } = pocket;
  const freeLeft = outer.x + outer.w + 10;
  const freeRight = centreX + params.jeegWidth / 2 - 6;
  const usualTop = pocket.wallTop + 10;
  // A yoke that is switched off may end above the sheet.
  const highestTop = Math.max(params.margin, Math.min(usualTop, yokeBottom + 4));
  // A negative `flankStart` raises the strips beside the cap until `highestTop` stops them.
  const top = Math.max(usualTop + params.flankStart, highestTop);
  const height = outer.y + outer.h - 10 - top;
  if (!mode || freeRight - freeLeft <= MIN_WIDTH || height <= MIN_HEIGHT) return;

  const column = placeColumn(params, freeLeft, freeRight);
  const motifSize = Math.min(MOTIF_SIZES[mode].share * column.w, MOTIF_SIZES[mode].limit);
  const gap = Math.max(params.flankGap, -0.4 * motifSize);
  const rightArea = cornersOf({ ...column, y: top, h: height });
  for (const { side, name, area } of [
    { side: "L", name: "left", area: mirrorX(rightArea, centreX) },
    { side: "R", name: "right", area: rightArea },
  ]) {
    const partId = `flank-${side}`;
    draft.parts.push({ id: partId, label: `Flank strip (${name})`, outline: [area] });
    draft.fills.push({
      id: `flank.${side}`,
      partId,
      label: `Flank motifs, ${name}`,
      area,
      mode,
      motifSize,
      gap,
      linkGroup: "flank",
    });
  }
}

function placeColumn(
  { flankOffsetX, flankWidth }: CompleteParams,
  left: number,
  right: number,
): { x: number; w: number } {
  const free = right - left;
  // Without a set width, the column gives up the offset on both sides, so that it still fits after
  // the shift: 129 free and an offset of 30 leave 69, which ends exactly at the free edge.
  const wanted = flankWidth > 0 ? flankWidth : free - 2 * Math.abs(flankOffsetX);
  const width = Math.min(Math.max(wanted, MIN_WIDTH), free);
  const centre = (left + right) / 2 + flankOffsetX;
  return { x: Math.max(left, Math.min(right - width, centre - width / 2)), w: width };
}
