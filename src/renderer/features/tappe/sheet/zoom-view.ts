import type { Point, Rect } from "#pattern/geometry/point.ts";
import type { Size } from "#ui/hooks/useMeasuredSize.ts";

/** At zoom 1. */
export const PX_PER_MM = 96 / 25.4;

const MIN_ZOOM = 0.25;
const MAX_ZOOM = 8;
const FIT_PADDING_PX = 16;

/** The picture's zoom, and its offset in pixels from the stage's top left corner. */
export interface View extends Point {
  readonly zoom: number;
}

/** Returns the view that centres a rectangle of the sheet, or `undefined` when it or the stage has no size. */
export function fittedView(stage: Size, { x, y, w, h }: Rect): View | undefined {
  if (stage.width <= 0 || stage.height <= 0 || w <= 0 || h <= 0) return undefined;
  const room = (length: number) => Math.max(1, length - 2 * FIT_PADDING_PX);
  const zoom = Math.min(MAX_ZOOM, room(stage.width) / (w * PX_PER_MM), room(stage.height) / (h * PX_PER_MM));
  const scale = PX_PER_MM * zoom;
  return { zoom, x: stage.width / 2 - (x + w / 2) * scale, y: stage.height / 2 - (y + h / 2) * scale };
}

/** The whole sheet can always be seen, however large it is. */
export const lowestZoom = (stage: Size, sheet: Rect): number =>
  Math.min(MIN_ZOOM, fittedView(stage, sheet)?.zoom ?? MIN_ZOOM);

/** The place of the sheet under `pivot` stays there. */
export function zoomedView(view: View, wanted: number, pivot: Point, lowest: number): View {
  const zoom = Math.max(lowest, Math.min(MAX_ZOOM, wanted));
  const growth = zoom / view.zoom;
  return { zoom, x: pivot.x - (pivot.x - view.x) * growth, y: pivot.y - (pivot.y - view.y) * growth };
}
