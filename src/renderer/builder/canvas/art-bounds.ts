import { parsePath, pathBBox } from "#pattern/geometry/path-data.ts";
import type { Affine, Box } from "#pattern/geometry/point.ts";
import { polyBox } from "#pattern/geometry/polygons.ts";
import { perObject } from "#pattern/render/memo.ts";
import {
  type AffineRun,
  clipOf,
  copiesOf,
  PathItem,
  type RenderedSheet,
  type SheetItem,
} from "#pattern/render/sheet.ts";
import { boxOfTile } from "#ui/builder/canvas/tile-rows.ts";

/** Returns the item's copies, if it consists of the copies of one tile and nothing else. */
export const runOf = (item: SheetItem): AffineRun | undefined =>
  item instanceof PathItem && !item.raw && !item.rings?.length && item.aff?.length === 1 ? item.aff[0] : undefined;

export function boxOfCopy({ pp }: AffineRun, [a, b, c, d, e, f]: Affine): Box {
  const { x0, y0, x1, y1 } = boxOfTile(pp);
  return polyBox([x0, x1].flatMap((x) => [y0, y1].map((y) => ({ x: a * x + c * y + e, y: b * x + d * y + f }))));
}

/** A box that holds all of an item's ink. */
export const boxOfItem = perObject((item: SheetItem): Box => {
  const [clip, run] = [clipOf(item), runOf(item)];
  if (clip) return polyBox(clip);
  return run ? around(copiesOf(run).map((copy) => boxOfCopy(run, copy))) : pathBBox(parsePath(item.d));
});

export const boxOfSheet = perObject(({ layers }: RenderedSheet) =>
  around(layers.flatMap(({ items }) => items.map(boxOfItem))),
);

/**
 * Returns a box around everything that differs between two sheets, or an inverted box if nothing does. The renderer
 * reuses unchanged items.
 */
export function changedArea(before: RenderedSheet, after: RenderedSheet): Box {
  const [old, fresh] = [itemsByIdentity(before), itemsByIdentity(after)];
  const changed = [...old, ...fresh].filter(([identity]) => !old.has(identity) || !fresh.has(identity));
  return around(changed.map(([, item]) => boxOfItem(item)));
}

/** Solids are made anew in every rendering, and are short enough to compare. */
const itemsByIdentity = perObject(
  ({ layers }: RenderedSheet) =>
    new Map(
      layers.flatMap(({ stroke, items }) =>
        items.map((item) => [stroke || item instanceof PathItem ? item : item.d, item] as const),
      ),
    ),
);

const around = (boxes: readonly Box[]): Box =>
  boxes.reduce(
    (all, { x0, y0, x1, y1 }) => ({
      x0: Math.min(all.x0, x0),
      y0: Math.min(all.y0, y0),
      x1: Math.max(all.x1, x1),
      y1: Math.max(all.y1, y1),
    }),
    polyBox([]),
  );
