import { type Affine, type Box, cyclic, distance, type Polygon } from "#pattern/geometry/point.ts";
import { boxesOverlap, polyBox, signedArea } from "#pattern/geometry/polygons.ts";
import {
  type AffineRun,
  clipOf,
  copiesOf,
  PathItem,
  type RenderedSheet,
  type SheetItem,
} from "#pattern/render/sheet.ts";
import { itemPath, polyPath } from "#ui/builder/canvas/art-paths.ts";
import { boxOfTile, fillRow, INK, rowsOf, scaleOf, suitsPicture } from "#ui/builder/canvas/tile-rows.ts";
import { toSheet, type ViewTransform } from "#ui/builder/canvas/view-transform.ts";
import { pathOfTile } from "#ui/images/paint-sheet.ts";

const OUTLINE = "#8a959b";
/** The patches that hide the hairlines at corners are narrower, and nothing else is. */
const PATCH_MM = 1;

interface Job {
  readonly context: CanvasRenderingContext2D;
  /** From millimetres to the bitmap's own pixels. */
  readonly view: ViewTransform;
  /** What the bitmap shows of the sheet. */
  readonly area: Box;
  readonly draft: boolean;
}

/**
 * Paints the ink and the outlines. A draft repeats small pictures of the tiles instead of filling their paths: it is a
 * little soft, and takes the same time however fine the tiles are.
 */
export function paintArt(
  context: CanvasRenderingContext2D,
  sheet: RenderedSheet,
  { view, dpr, draft }: { readonly view: ViewTransform; readonly dpr: number; readonly draft: boolean },
): void {
  const { width, height } = context.canvas;
  const area = polyBox([toSheet(view, { x: 0, y: 0 }), toSheet(view, { x: width, y: height })]);
  context.setTransform(view.s, 0, 0, view.s, view.ox, view.oy);
  context.fillStyle = INK;
  context.strokeStyle = OUTLINE;
  context.lineWidth = Math.max(0.25, (0.8 * dpr) / view.s);
  for (const { stroke, items } of sheet.layers) {
    for (const item of items) {
      if (stroke) context.stroke(itemPath(item));
      else fillItem({ context, view, area, draft }, item);
    }
  }
}

/** Each by itself, as in the exports: joined under the even-odd rule, items would erase each other where they overlap. */
function fillItem(job: Job, item: SheetItem): void {
  const { context, area, draft } = job;
  const clip = clipOf(item);
  if (clip && (!boxesOverlap(polyBox(clip), area, 0) || (draft && isPatch(clip)))) return;
  context.save();
  if (clip) context.clip(polyPath(clip));
  const runs = item instanceof PathItem && !item.raw && !item.rings?.length ? item.aff : undefined;
  if (runs?.length === 1) fillRun(job, runs[0]!);
  else context.fill(itemPath(item), "evenodd");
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
    if (!reachesInto(job.area, boxOfTile(run.pp), copy)) continue;
    enterCopy(job, copy);
    context.fill(pathOfTile(run.pp), "evenodd");
  }
}

function enterCopy({ context, view: { s, ox, oy } }: Job, [a, b, c, d, e, f]: Affine): void {
  context.setTransform(a * s, b * s, c * s, d * s, e * s + ox, f * s + oy);
}

function reachesInto(area: Box, { x0, y0, x1, y1 }: Box, copy: Affine): boolean {
  const [a, b, c, d, e, f] = copy;
  const [x, y] = [a * x0 + c * y0 + e, b * x0 + d * y0 + f];
  const reach = Math.hypot(x1 - x0, y1 - y0) * scaleOf(copy);
  return boxesOverlap({ x0: x - reach, y0: y - reach, x1: x + reach, y1: y + reach }, area, 0);
}

function isPatch(clip: Polygon): boolean {
  const length = Math.max(...clip.map((point, index) => distance(point, cyclic(clip, index + 1))));
  return Math.abs(signedArea(clip)) < PATCH_MM * length;
}
