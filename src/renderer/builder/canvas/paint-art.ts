import { type Affine, type Box, cyclic, distance, type Polygon } from "#pattern/geometry/point.ts";
import { boxesOverlap, polyBox, signedArea } from "#pattern/geometry/polygons.ts";
import { type AffineRun, clipOf, copiesOf, type RenderedSheet, type SheetItem } from "#pattern/render/sheet.ts";
import { boxOfCopy, boxOfItem, runOf } from "#ui/builder/canvas/art-bounds.ts";
import { itemPath, polyPath } from "#ui/builder/canvas/art-paths.ts";
import { rectPath } from "#ui/builder/canvas/paint/pen.ts";
import { fillRow, INK, rowsOf, scaleOf, suitsPicture } from "#ui/builder/canvas/tile-rows.ts";
import { toSheet, type ViewTransform } from "#ui/builder/canvas/view-transform.ts";
import { pathOfTile } from "#ui/images/paint-sheet.ts";

const OUTLINE = "#8a959b";
/** Only the patches that hide the hairlines at corners are narrower than this. */
const PATCH_MM = 1;

interface Job {
  readonly context: CanvasRenderingContext2D;
  /** From millimetres to the bitmap's own pixels. */
  readonly view: ViewTransform;
  /** What is painted of the sheet. */
  readonly area: Box;
  readonly draft: boolean;
}

interface PaintArtOptions {
  /** From millimetres to the bitmap's own pixels. */
  readonly view: ViewTransform;
  readonly dpr: number;
  /** The whole pixels of the bitmap that are painted anew. */
  readonly pixels: Box;
  readonly draft: boolean;
}

/**
 * Paints the ink and the outlines. A draft repeats small pictures of the tiles instead of filling their paths: it is a
 * little soft, and takes the same time however fine the tiles are.
 */
export function paintArt(context: CanvasRenderingContext2D, sheet: RenderedSheet, options: PaintArtOptions): void {
  const { view, dpr, pixels, draft } = options;
  const { x0, y0, x1, y1 } = pixels;
  if (x1 <= x0 || y1 <= y0) return;
  const reach = inkReach(view, dpr);
  const area = polyBox([
    toSheet(view, { x: x0 - reach, y: y0 - reach }),
    toSheet(view, { x: x1 + reach, y: y1 + reach }),
  ]);
  context.save();
  context.clip(rectPath({ x: x0, y: y0, w: x1 - x0, h: y1 - y0 }));
  context.clearRect(x0, y0, x1 - x0, y1 - y0);
  context.setTransform(view.s, 0, 0, view.s, view.ox, view.oy);
  Object.assign(context, { fillStyle: INK, strokeStyle: OUTLINE, lineWidth: outlineMm(view, dpr), miterLimit: 4 });
  for (const { stroke, items } of sheet.layers) {
    const seen = items.filter((item) => touch(boxOfItem(item), area));
    if (stroke) for (const item of seen) context.stroke(itemPath(item));
    else for (const group of byClip(seen)) fillItems({ context, view, area, draft }, group);
  }
  context.restore();
}

/** How many pixels an item may colour beyond its box: a mitre of an outline, or the soft edge of a draft. */
export const inkReach = (view: ViewTransform, dpr: number): number => 2 * outlineMm(view, dpr) * view.s + 2;

const outlineMm = ({ s }: ViewTransform, dpr: number): number => Math.max(0.25, (0.8 * dpr) / s);

const touch = (a: Box, b: Box): boolean => boxesOverlap(a, b, -Number.EPSILON);

interface ClipGroup {
  readonly clip: Polygon | undefined;
  readonly items: SheetItem[];
}

/** The even and the odd repeats of a run follow each other and have one clip, which is costly to set. */
function byClip(items: readonly SheetItem[]): ClipGroup[] {
  const groups: ClipGroup[] = [];
  for (const item of items) {
    const [clip, last] = [clipOf(item), groups.at(-1)];
    if (last && last.clip === clip) last.items.push(item);
    else groups.push({ clip, items: [item] });
  }
  return groups;
}

/**
 * Each item is filled separately, as in the exports: in one even-odd path, overlapping items would erase each other.
 */
function fillItems(job: Job, { clip, items }: ClipGroup): void {
  const { context, draft } = job;
  if (clip && draft && isPatch(clip)) return;
  context.save();
  if (clip) context.clip(polyPath(clip));
  for (const item of items) {
    const run = runOf(item);
    context.save();
    if (run) fillRun(job, run);
    else context.fill(itemPath(item), "evenodd");
    context.restore();
  }
  context.restore();
}

function fillRun(job: Job, run: AffineRun): void {
  const { context, view, draft } = job;
  const rows = draft ? rowsOf(run) : undefined;
  if (rows?.every(({ first }) => suitsPicture(run.pp, scaleOf(first) * view.s))) {
    for (const row of rows) {
      enterCopy(job, row.first);
      fillRow(context, run.pp, row, scaleOf(row.first) * view.s);
    }
    return;
  }
  // The copies of one item never overlap, so they can be filled one by one, and those out of sight left out.
  for (const copy of copiesOf(run)) {
    if (!touch(boxOfCopy(run, copy), job.area)) continue;
    enterCopy(job, copy);
    context.fill(pathOfTile(run.pp), "evenodd");
  }
}

function enterCopy({ context, view: { s, ox, oy } }: Job, [a, b, c, d, e, f]: Affine): void {
  context.setTransform(a * s, b * s, c * s, d * s, e * s + ox, f * s + oy);
}

function isPatch(clip: Polygon): boolean {
  const length = Math.max(...clip.map((point, index) => distance(point, cyclic(clip, index + 1))));
  return Math.abs(signedArea(clip)) < PATCH_MM * length;
}
