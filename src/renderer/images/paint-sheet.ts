import { type ParsedPath, polyToPath, transformParsedInto } from "#pattern/geometry/path-data.ts";
import { perObject } from "#pattern/render/memo.ts";
import { clipOf, copiesOf, PathItem, type RenderedSheet, type SheetItem } from "#pattern/render/sheet.ts";

export type Surface = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/** Fills a sheet's ink, without its outlines, in the surface's fill style. One unit of the surface is a millimetre. */
export function paintSheet(surface: Surface, sheet: RenderedSheet): void {
  surface.save();
  surface.beginPath();
  surface.rect(0, 0, sheet.width, sheet.height);
  surface.clip();
  for (const item of sheet.layers.flatMap(({ stroke, items }) => (stroke ? [] : items))) {
    const clip = clipOf(item);
    surface.save();
    if (clip) surface.clip(new Path2D(polyToPath(clip, true)));
    surface.fill(pathOfItem(item), "evenodd");
    surface.restore();
  }
  surface.restore();
}

/** The same shape as `item.d`. Copies are added by their matrices, so that their text is never built. */
export function pathOfItem(item: SheetItem): Path2D {
  if (!(item instanceof PathItem) || !item.aff) return new Path2D(item.d);
  const path = new Path2D(new PathItem(undefined, { raw: item.raw, rings: item.rings }).d);
  for (const run of item.aff) {
    for (const [a, b, c, d, e, f] of copiesOf(run)) path.addPath(pathOfTile(run.pp), { a, b, c, d, e, f });
  }
  return path;
}

/** Path data has two decimals, which is too coarse for a tile that is only a few units high. */
const MAGNIFIED = 1000;

export const pathOfTile = perObject((paths: readonly ParsedPath[]): Path2D => {
  const commands: string[] = [];
  for (const parsed of paths) transformParsedInto(parsed, [MAGNIFIED, 0, 0, MAGNIFIED, 0, 0], commands);
  const path = new Path2D();
  path.addPath(new Path2D(commands.join(" ")), { a: 1 / MAGNIFIED, d: 1 / MAGNIFIED });
  return path;
});
