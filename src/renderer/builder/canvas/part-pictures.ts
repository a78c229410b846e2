import type { Box, Point } from "#pattern/geometry/point.ts";
import { uidOf } from "#pattern/render/memo.ts";
import { renderSheet } from "#pattern/render/render-sheet.ts";
import type { RenderedSheet } from "#pattern/render/sheet.ts";
import type { BuiltGeometry } from "#pattern/template/built-geometry.ts";
import { resolveTileId } from "#pattern/template/tile-resolution.ts";
import { YOKE_PART_IDS } from "#pattern/template/yoke.ts";
import { isObject } from "#shared/utils/unknown-values.ts";
import { boxOfSheet } from "#ui/builder/canvas/art-bounds.ts";
import type { SheetFrame } from "#ui/builder/canvas/art-cache.ts";
import { inkReach, paintArt } from "#ui/builder/canvas/paint-art.ts";
import type { SheetViewData } from "#ui/builder/canvas/view-contract.ts";
import { toScreen, type ViewTransform } from "#ui/builder/canvas/view-transform.ts";

/** How far a picture reaches past the viewport, so that a part which is cut off there can move a little. */
const MARGIN_PX = 64;
/** Canvases grow in steps, so that a growing part does not need a new one in every frame. */
const CANVAS_STEP_PX = 64;
const SAME_MM = 1e-6;
const [LEFT_HALF, RIGHT_HALF] = YOKE_PART_IDS;

type PartGeometry = Pick<BuiltGeometry, "parts" | "lanes" | "stamps" | "fills" | "solids" | "cuts">;

interface Drawing {
  readonly geometry: PartGeometry;
  /** Everything else that the drawing depends on. */
  readonly look: string;
  readonly sheet: RenderedSheet;
  picture?: Picture;
}

interface Picture {
  readonly canvas: HTMLCanvasElement;
  readonly scale: number;
  /** What it shows, in pixels from the sheet's origin. */
  readonly pixels: Box;
}

/** A picture, and the pixel from which its `pixels` count. */
interface PlacedPicture extends Picture, Point {
  /** Its `pixels` count leftwards. */
  readonly isMirrored?: boolean;
}

/**
 * The artwork while a size is dragged. A drag reshapes one or two parts and only moves the others, so each part has a
 * draft of its own, and only a reshaped one is rendered and painted again.
 */
export class PartPictures {
  readonly #drawings = new Map<string, Drawing>();

  /** Call it when a knob is pressed: the first move would otherwise have to render every part. */
  prepare(data: SheetViewData, framing: Omit<SheetFrame, "sheet">): void {
    this.#placedPictures(data, framing);
  }

  draw(target: CanvasRenderingContext2D, data: SheetViewData, framing: Omit<SheetFrame, "sheet">): void {
    target.save();
    for (const { canvas, pixels, x, y, isMirrored } of this.#placedPictures(data, framing)) {
      const { x0, y0, x1, y1 } = pixels;
      target.setTransform(isMirrored ? -1 : 1, 0, 0, 1, x, y);
      target.drawImage(canvas, 0, 0, x1 - x0, y1 - y0, x0, y0, x1 - x0, y1 - y0);
    }
    target.restore();
  }

  release(): void {
    for (const { picture } of this.#drawings.values()) if (picture) picture.canvas.width = 0;
    this.#drawings.clear();
  }

  /** The pictures of the parts in view. */
  #placedPictures(data: SheetViewData, { view, size, dpr }: Omit<SheetFrame, "sheet">): PlacedPicture[] {
    const onDevice = { s: view.s * dpr, ox: view.ox * dpr, oy: view.oy * dpr };
    const axis = yokeMirrorAxis(data, onDevice);
    return [...partIdsOf(data.built)].flatMap((partId) => {
      if (partId === RIGHT_HALF && axis !== undefined) return [];
      const { drawing, shift } = this.#drawingOf(partId, data);
      const origin = toScreen(onDevice, shift);
      const [x, y] = [Math.round(origin.x), Math.round(origin.y)];
      const seen = { x0: -x, y0: -y, x1: Math.ceil(size.width * dpr) - x, y1: Math.ceil(size.height * dpr) - y };
      const picture = pictureOf(drawing, onDevice.s, dpr, seen);
      if (!picture) return [];
      const placed = { ...picture, x, y };
      if (partId !== LEFT_HALF || axis === undefined) return [placed];
      return [placed, { ...placed, x: Math.round(2 * axis - origin.x), isMirrored: true }];
    });
  }

  /** `shift` is how far the part has moved since it was drawn, in millimetres. */
  #drawingOf(partId: string, data: SheetViewData): { drawing: Drawing; shift: Point } {
    const { built, state, lib, outlines } = data;
    const geometry = geometryOf(built, partId);
    const look = [uidOf(lib), outlines, state.params.cornerFit, tilesOf(data, partId)].join();

    const known = this.#drawings.get(partId);
    if (known?.look === look) {
      const [from, to] = [anchorOf(known.geometry), anchorOf(geometry)];
      const shift = { x: to.x - from.x, y: to.y - from.y };
      if (isMoved(known.geometry, geometry, shift)) return { drawing: known, shift };
    }
    const sheet = renderSheet({ ...built, ...geometry }, { ...state, includeOutlines: outlines }, lib, { draft: true });
    // A scale of 0 never matches, so the old canvas is reused but repainted.
    const drawing = { geometry, look, sheet, picture: known?.picture && { ...known.picture, scale: 0 } };
    this.#drawings.set(partId, drawing);
    return { drawing, shift: { x: 0, y: 0 } };
  }
}

const partIdsOf = ({ parts, lanes, stamps, fills, solids }: BuiltGeometry): Set<string> =>
  new Set([...parts.map(({ id }) => id), ...[...lanes, ...stamps, ...fills, ...solids].map(({ partId }) => partId)]);

function geometryOf({ parts, lanes, stamps, fills, solids, cuts }: BuiltGeometry, id: string): PartGeometry {
  const isOwn = ({ partId }: { readonly partId: string }) => partId === id;
  return {
    parts: parts.filter((part) => part.id === id),
    lanes: lanes.filter(isOwn),
    stamps: stamps.filter(isOwn),
    fills: fills.filter(isOwn),
    solids: solids.filter(isOwn),
    cuts: cuts.filter(({ partIds }) => partIds.includes(id)),
  };
}

const tilesOf = ({ built: { lanes, stamps, fills }, state }: SheetViewData, partId: string): string =>
  [...lanes, ...stamps, ...fills]
    .filter((item) => item.partId === partId)
    .map((item) => resolveTileId(state, item))
    .join();

/**
 * The yoke is the costliest piece to draw, and its right half is usually the left one mirrored. Returns the x between
 * the halves, or `undefined` if their tiles differ or the left one is cut off by the viewport.
 */
function yokeMirrorAxis(data: SheetViewData, view: ViewTransform): number | undefined {
  const outer = data.built.frames.find(({ id }) => id === "jeeg")?.outer;
  if (!outer || tilesOf(data, LEFT_HALF) !== tilesOf(data, RIGHT_HALF)) return undefined;
  const left = toScreen(view, outer).x;
  return left < 0 ? undefined : left + (outer.w * view.s) / 2;
}

const anchorOf = ({ parts, lanes, fills }: PartGeometry): Point =>
  parts[0]?.outline[0]?.[0] ?? lanes[0]?.path[0] ?? fills[0]?.area[0] ?? { x: 0, y: 0 };

/** Whether `after` equals `before` but for the shift of every coordinate. */
function isMoved(before: unknown, after: unknown, shift: Point, key = ""): boolean {
  if (typeof before === "number" && typeof after === "number") {
    const expected = key === "x" ? shift.x : key === "y" || key === "capY" ? shift.y : 0;
    return Math.abs(after - before - expected) < SAME_MM;
  }
  if (!isObject(before) || !isObject(after)) return before === after;
  const keys = Object.keys(before);
  return (
    keys.length === Object.keys(after).length && keys.every((name) => isMoved(before[name], after[name], shift, name))
  );
}

/**
 * Paints the drawing unless its picture already covers the visible part. Returns `undefined` if none of it is visible.
 */
function pictureOf(drawing: Drawing, scale: number, dpr: number, seen: Box): Picture | undefined {
  const { sheet, picture } = drawing;
  const fromOrigin: ViewTransform = { s: scale, ox: 0, oy: 0 };
  const reach = inkReach(fromOrigin, dpr);
  const ink = boxOfSheet(sheet);
  const inkWithin = (margin: number): Box => ({
    x0: Math.max(seen.x0 - margin, Math.floor(ink.x0 * scale - reach)),
    y0: Math.max(seen.y0 - margin, Math.floor(ink.y0 * scale - reach)),
    x1: Math.min(seen.x1 + margin, Math.ceil(ink.x1 * scale + reach)),
    y1: Math.min(seen.y1 + margin, Math.ceil(ink.y1 * scale + reach)),
  });
  const needed = inkWithin(0);
  if (needed.x1 <= needed.x0 || needed.y1 <= needed.y0) return undefined;
  if (picture?.scale === scale && holds(picture.pixels, needed)) return picture;

  const pixels = inkWithin(MARGIN_PX);
  const own = { x0: 0, y0: 0, x1: pixels.x1 - pixels.x0, y1: pixels.y1 - pixels.y0 };
  const canvas = picture?.canvas ?? document.createElement("canvas");
  if (canvas.width < own.x1 || canvas.height < own.y1) {
    Object.assign(canvas, { width: own.x1 + CANVAS_STEP_PX, height: own.y1 + CANVAS_STEP_PX });
  }
  const view = { ...fromOrigin, ox: -pixels.x0, oy: -pixels.y0 };
  paintArt(canvas.getContext("2d")!, sheet, { view, dpr, pixels: own, draft: true });
  drawing.picture = { canvas, scale, pixels };
  return drawing.picture;
}

const holds = (outer: Box, inner: Box): boolean =>
  outer.x0 <= inner.x0 && outer.y0 <= inner.y0 && outer.x1 >= inner.x1 && outer.y1 >= inner.y1;
