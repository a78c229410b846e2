import type { Point } from "#pattern/geometry/point.ts";
import { perObject } from "#pattern/render/memo.ts";
import { PathItem, type SheetItem } from "#pattern/render/sheet.ts";
import { pathOfItem } from "#ui/images/paint-sheet.ts";

/* Paths are cached by their source object, and are collected with it. */

const pathOf = perObject(pathOfItem);

/** An item and its differently clipped forms share one path. */
export const itemPath = (item: SheetItem): Path2D => pathOf(item instanceof PathItem ? (item.base ?? item) : item);

export const polyPath = perObject((points: readonly Point[]) => linePath(points, true));

export function linePath(points: readonly Point[], closed: boolean): Path2D {
  const path = new Path2D();
  for (const { x, y } of points) path.lineTo(x, y);
  if (closed) path.closePath();
  return path;
}
