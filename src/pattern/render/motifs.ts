// Motifs are placed whole: at the positions of a stamp, or arranged over the area of a fill.
import { polyToPath } from "#pattern/geometry/path-data.ts";
import type { Affine, Box, Polygon, Rect } from "#pattern/geometry/point.ts";
import { boxesOverlap, boxHitsPoly, polyBox } from "#pattern/geometry/polygons.ts";
import { layoutFill, type Motif, type Stem } from "#pattern/render/fill-layout.ts";
import { isMirrored } from "#pattern/render/rules.ts";
import { PathItem } from "#pattern/render/sheet.ts";
import { hasCommands, inkBox, parsedTile } from "#pattern/render/tile-shapes.ts";
import type { EngineTile } from "#pattern/render/tile.ts";
import type { Fill, Stamp } from "#pattern/template/built-geometry.ts";

/** The tile's own box, not its ink, is fitted to the stamp's size. Positions that meet a hole stay empty. */
export function stampItems(stamp: Stamp, tile: EngineTile, holes: readonly Polygon[]): PathItem[] {
  const frame = { x: 0, y: 0, w: tile.widthUnits, h: tile.heightUnits };
  const s = stamp.size / Math.max(frame.w, frame.h);
  const maps = stamp.at
    .map(({ x, y }) => ({ cx: x, cy: y, s }))
    .filter((motif) => !holes.some((hole) => boxHitsPoly(hole, boxOf(motif, frame))))
    .map((motif) => mapOf(motif, frame, isMirrored(stamp.id)));
  return copyItems(tile, maps, undefined);
}

/** The motifs, then their stems. Whatever meets a hole is left out, and so is a stem that led to it. */
export function fillArea(fill: Fill, tile: EngineTile, holes: readonly Polygon[]): PathItem[] {
  const [ink, area, mirrored] = [inkBox(tile), polyBox(fill.area), isMirrored(fill.id)];
  const isClear = (box: Box) => {
    const [x0, y0] = [Math.max(box.x0, area.x0), Math.max(box.y0, area.y0)];
    const [x1, y1] = [Math.min(box.x1, area.x1), Math.min(box.y1, area.y1)];
    return x0 >= x1 || y0 >= y1 || !holes.some((hole) => boxHitsPoly(hole, { x0, y0, x1, y1 }));
  };

  const layout = layoutFill(fill, ink, mirrored);
  const motifs = layout.motifs.filter((motif) => isClear(boxOf(motif, ink)));
  const maps = motifs.map((motif) => mapOf(motif, ink, mirrored));
  const items = copyItems(tile, maps, fill.area);
  const stems = layout.stems
    .filter(({ joins }) => joins.every((motif) => motifs.includes(motif)))
    .map(stemBox)
    .filter(isClear);
  if (items.length === 0 || stems.length === 0) return items;
  return [...items, new PathItem(fill.area, { raw: stems.map(boxPath).join(" ") })];
}

/** Returns how many motifs fit in a fill, ignoring holes. */
export const fillCapacity = (fill: Fill, tile: EngineTile | undefined): number =>
  tile && tile.paths.length > 0 ? layoutFill(fill, inkBox(tile), false).motifs.length : 0;

/** Copies that overlap go into different items: within one, the even-odd rule would leave their overlap empty. */
function copyItems(tile: EngineTile, maps: readonly Affine[], clip: Polygon | undefined): PathItem[] {
  if (!hasCommands(tile)) return [];
  const ink = inkBox(tile);
  const groups: { boxes: Box[]; ms: number[] }[] = [];
  for (const map of maps) {
    const [a, , , s, e, f] = map;
    const box = boxOf({ cx: a * (ink.x + ink.w / 2) + e, cy: s * (ink.y + ink.h / 2) + f, s }, ink);
    let group = groups.find(({ boxes }) => !boxes.some((other) => boxesOverlap(box, other, 1e-6)));
    if (!group) groups.push((group = { boxes: [], ms: [] }));
    group.boxes.push(box);
    group.ms.push(...map);
  }
  return groups.map(({ ms }) => new PathItem(clip, { aff: [{ pp: parsedTile(tile), ms }] }));
}

/** Puts the middle of `frame`, a box in tile units, on the motif's centre. */
function mapOf({ cx, cy, s }: Motif, frame: Rect, mirrored: boolean): Affine {
  const sx = mirrored ? -s : s;
  return [sx, 0, 0, s, cx - (frame.x + frame.w / 2) * sx, cy - (frame.y + frame.h / 2) * s];
}

const boxOf = ({ cx, cy, s }: Motif, { w, h }: Rect): Box => ({
  x0: cx - (w * s) / 2,
  y0: cy - (h * s) / 2,
  x1: cx + (w * s) / 2,
  y1: cy + (h * s) / 2,
});

const stemBox = ({ x, y0, y1, w }: Stem): Box => ({ x0: x - w / 2, y0, x1: x + w / 2, y1 });

const boxPath = ({ x0, y0, x1, y1 }: Box): string =>
  polyToPath(
    [
      { x: x0, y: y0 },
      { x: x1, y: y0 },
      { x: x1, y: y1 },
      { x: x0, y: y1 },
    ],
    true,
  );
