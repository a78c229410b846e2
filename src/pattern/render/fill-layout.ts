/*
 * Turns an area polygon and the box of a motif's ink into motif centres and scales, plus joining
 * bars for a column. layoutFill gathers the shared inputs in a Field, returns nothing for an area
 * or motif too small to use, and picks one arrangement by mode. The column and the medallion
 * shrink the motif until there is room for it. The others keep its size, lay candidates over the
 * area's box and drop those that do not fit the outline or, for allover, do not touch it.
 */
import { run } from "#pattern/geometry/placement.ts";
import type { Rect } from "#pattern/geometry/point.ts";
import { type PolyBox, polyBox, rectFits, touches } from "#pattern/geometry/polygons.ts";
import { THINNEST_REPEAT } from "#pattern/render/rules.ts";
import type { Fill } from "#pattern/template/built-geometry.ts";

/** A motif's centre, and its scale from tile units to millimetres. */
export interface Motif {
  readonly cx: number;
  readonly cy: number;
  readonly s: number;
}

/** A bar that joins two motifs of a column. */
export interface Stem {
  readonly x: number;
  readonly y0: number;
  readonly y1: number;
  readonly w: number;
  readonly joins: readonly [Motif, Motif];
}

interface FillLayout {
  readonly motifs: readonly Motif[];
  readonly stems: readonly Stem[];
}

/** Where the motifs of a fill go, given the box of their ink. Every arrangement is centred on the area's axis. */
export function layoutFill(fill: Fill, ink: Rect, mirrored: boolean): FillLayout {
  // A missing, zero or negative count becomes undefined, which leaves the number to the
  // arrangement. A fraction is cut, so 2.9 gives 2.
  const wanted = Math.floor(fill.count ?? 0);
  const field: Field = { fill, ink, box: polyBox(fill.area), wanted: wanted > 0 ? wanted : undefined };
  const size = sizeOf(field, fill.motifSize);
  // The negated comparison also catches NaN, which comes from an ink box with neither width nor
  // height.
  if (fill.area.length < 3 || !(Math.min(size.w, size.h) >= THINNEST_REPEAT)) return { motifs: [], stems: [] };
  if (fill.mode === "column") return column(field);
  if (fill.mode === "medallion") return { motifs: medallion(field), stems: [] };
  if (fill.mode === "zigzag") return { motifs: zigzag(field, size, mirrored), stems: [] };
  const arrange = fill.mode === "grid" ? grid : fill.mode === "allover" ? allover : scatter;
  return { motifs: arrange(field, size), stems: [] };
}

interface Field {
  readonly fill: Fill;
  readonly ink: Rect;
  readonly box: PolyBox;
  readonly wanted: number | undefined;
}

/** A motif fitted into a square, with the gap to its neighbours. */
interface Size {
  readonly s: number;
  readonly w: number;
  readonly h: number;
  readonly gap: number;
}

/**
 * The smaller ratio makes the ink fit both ways: ink of 20 by 10 on a side of 10 gives s 0.5, w 10
 * and h 5. A negative gap is limited to 0.4 of the shorter side, here -2, so the pitches w + gap
 * and h + gap stay positive as divisors.
 */
function sizeOf({ fill, ink }: Field, side: number): Size {
  const s = Math.min(side / ink.w, side / ink.h);
  const [w, h] = [ink.w * s, ink.h * s];
  return { s, w, h, gap: Math.max(fill.gap, -0.4 * Math.min(w, h)) };
}

const fits = ({ fill, ink }: Field, { cx, cy, s }: Motif): boolean =>
  rectFits(fill.area, cx, cy, (ink.w * s) / 2, (ink.h * s) / 2);

/** The whole numbers from `first` to `last`. */
const range = (first: number, last: number): number[] => Array.from({ length: last - first + 1 }, (_, i) => first + i);

/** The first and the last good height, in steps of half a millimetre. Those between them need not be good. */
function feasibleY(from: number, to: number, isGood: (y: number) => boolean) {
  // The 1e-9 keeps a last step that rounding would lose. From 10 to 11.2 this gives 10, 10.5 and
  // 11, and an end clearly below the start gives no heights at all.
  const heights = range(0, Math.floor((to + 1e-9 - from) / 0.5)).map((step) => from + step * 0.5);
  const first = heights.find(isGood);
  if (first === undefined) return undefined;
  const last = heights.findLast(isGood) ?? first;
  return { middle: (first + last) / 2, span: last - first };
}

const COLUMN_TRIES = 14;

/** Shrinks the motif until the wanted number fits. */
function column(field: Field): FillLayout {
  const { fill, box, wanted } = field;
  for (let attempt = 1, side = fill.motifSize; attempt <= COLUMN_TRIES; attempt++, side *= 0.9) {
    const { s, h, gap } = sizeOf(field, side);
    const motifAt = (cy: number) => ({ cx: box.ax, cy, s });
    const room = feasibleY(box.y0 + h / 2, box.y1 - gap - h / 2, (cy) => fits(field, motifAt(cy)));
    if (!room) continue;
    // The span runs between the outermost centres, hence the extra one: a span of 50 with h + gap
    // of 20 holds 2 + 1 = 3.
    const count = Math.min(Math.floor(room.span / (h + gap)) + 1, wanted ?? Infinity);
    // Too few motifs lead to another try at 0.9 of the side. The last try, at about a quarter of
    // the motif size, takes what fits.
    if (count < (wanted ?? 1) && attempt < COLUMN_TRIES) continue;

    // Three motifs over a span of 50 get a pitch of 25, and a single one avoids the division by
    // zero. A wanted number stays together: two over a span of 100 with h + gap of 20 get 48.
    const pitch = Math.min(count > 1 ? room.span / (count - 1) : 0, wanted ? 2.4 * (h + gap) : Infinity);
    const motifs = run(room.middle, count, pitch).map(motifAt);
    const stems = motifs.slice(1).map((lower, i): Stem => {
      const upper = motifs[i]!;
      const w = Math.max(fill.motifSize / 12, 0.4);
      return { x: box.ax, y0: upper.cy + h / 2, y1: lower.cy - h / 2, w, joins: [upper, lower] };
    });
    // Overlapping motifs give a stem of negative length, which this filter drops along with the
    // very short ones.
    return { motifs, stems: fill.stem ? stems.filter(({ y0, y1 }) => y1 - y0 > 0.3) : [] };
  }
  return { motifs: [], stems: [] };
}

/** One large motif, between two small ones when three are wanted. */
function medallion(field: Field): Motif[] {
  const { fill, box, wanted = 1 } = field;
  const gap = Math.max(fill.gap, 0);
  let side = Math.min(Math.max(1, Math.min(box.w, box.h) - 2 * gap), fill.motifSize);
  for (let attempt = 1; attempt <= 30; attempt++, side *= 0.94) {
    const sizes = (wanted >= 3 ? [0.45, 1, 0.45] : [1]).map((share) => sizeOf(field, share * side));
    // A gap is counted after each motif, so heightOf(i) is where motif i begins and the whole
    // stack keeps a gap below it. With a gap of 2 and heights 9, 20 and 9, the middle centre lies
    // 11 + 10 = 21 below the top.
    const heightOf = (count: number) => sizes.slice(0, count).reduce((sum, { h }) => sum + h + gap, 0);
    const stackAt = (top: number) => sizes.map(({ s, h }, i) => ({ cx: box.ax, cy: top + heightOf(i) + h / 2, s }));
    const lowestTop = box.y1 - heightOf(sizes.length);
    const room = feasibleY(box.y0, lowestTop, (top) => stackAt(top).every((motif) => fits(field, motif)));
    if (room) return stackAt(room.middle);
  }
  return [];
}

function grid(field: Field, { s, w, h, gap }: Size): Motif[] {
  const { box } = field;
  // The last column needs no gap after it, so one gap is added to the width: 100 with w 20 and gap
  // 5 gives floor(105 / 25) = 4.
  const columns = run(box.ax, Math.max(1, Math.floor((box.w + gap) / (w + gap))), w + gap);
  const rows = run(box.y0 + box.h / 2, Math.max(1, Math.floor((box.h + gap) / (h + gap))), h + gap);
  return rows.flatMap((cy) => columns.map((cx) => ({ cx, cy, s }))).filter((motif) => fits(field, motif));
}

/** A half-drop repeat over the whole area. The item's clip cuts the motifs at its edge. */
function allover({ fill, box }: Field, { s, w, h, gap }: Size): Motif[] {
  const reach = Math.ceil(box.w / 2 / (w + gap)) + 1;
  const rows = range(0, Math.ceil((box.h + h) / (h + gap)) + 1);
  return range(-reach, reach)
    .flatMap((k) => {
      // The remainder of a negative odd number is -1, so the test compares with 0, not 1.
      const drop = k % 2 === 0 ? 0 : 0.5;
      return rows.map((row) => ({ cx: box.ax + k * (w + gap), cy: box.y0 + h / 2 + (row - drop) * (h + gap), s }));
    })
    .filter(({ cx, cy }) => touches(fill.area, cx, cy, w / 2, h / 2));
}

function zigzag(field: Field, { s, w, h, gap }: Size, mirrored: boolean): Motif[] {
  const { box, wanted } = field;
  const rowPitch = 0.62 * (h + gap);
  const motifs = range(0, Math.floor((box.h - h) / rowPitch))
    .map((row) => {
      const side = (row % 2 === 1) === mirrored ? -1 : 1;
      return { cx: box.ax + (side * (w + gap)) / 2, cy: box.y0 + h / 2 + row * rowPitch, s };
    })
    .filter((motif) => fits(field, motif))
    .slice(0, wanted);
  const [first, last] = [motifs[0], motifs.at(-1)];
  if (!first || !last) return [];
  // The slice keeps the topmost motifs, so they are moved to the middle of the box. If one of them
  // would then leave the outline, all stay where they were.
  const shift = box.y0 + box.h / 2 - (first.cy + last.cy) / 2;
  const centred = motifs.map(({ cx, cy }) => ({ cx, cy: cy + shift, s }));
  return centred.every((motif) => fits(field, motif)) ? centred : motifs;
}

function scatter(field: Field, { s, w, h, gap }: Size): Motif[] {
  const { box } = field;
  // Odd rows move sideways by half a column pitch, w + gap, into the spaces of the rows beside
  // them.
  const [columnPitch, rowPitch] = [2 * (w + gap), 1.15 * (h + gap)];
  const reach = Math.floor(box.w / 2 / columnPitch) + 1;
  return run(box.y0 + box.h / 2, Math.max(1, Math.floor((box.h - h) / rowPitch) + 1), rowPitch)
    .flatMap((cy, row) => range(-reach, reach).map((k) => ({ cx: box.ax + (k + (row % 2) / 2) * columnPitch, cy, s })))
    .filter((motif) => fits(field, motif));
}
