import { clipOf, type RenderedSheet, type SheetItem } from "#pattern/render/sheet.ts";
import type { Size } from "#pattern/template/built-geometry.ts";
import { itemPath, polyPath } from "#ui/builder/canvas/art-paths.ts";
import type { ViewTransform } from "#ui/builder/canvas/view-transform.ts";

const INK = "#111";
const OUTLINE = "#8a959b";
const FULL_MARGIN = 0.5;
const THIN_MARGIN = 0.04;
const MAX_BITMAP_SIDE = 7000;

/** The sheet as one frame shows it. */
export interface Shot {
  readonly sheet: RenderedSheet;
  readonly view: ViewTransform;
  readonly size: Size;
  readonly dpr: number;
}

interface Painted extends Shot {
  /** How many pixels were painted beyond each edge of the viewport. */
  readonly margin: number;
  readonly thin: boolean;
}

/**
 * Keeps the artwork, which is many thousands of tile copies, in a bitmap that reaches beyond the viewport. A pan only
 * moves the bitmap and a zoom scales it. While the design changes it is repainted with a thin margin only.
 */
export class ArtCache {
  readonly #bitmap = document.createElement("canvas");
  #painted?: Painted;

  /** Returns "stale" when a `refresh` should follow once things have settled. */
  draw(target: CanvasRenderingContext2D, shot: Shot): "ok" | "stale" {
    const painted = this.#paintedFor(shot);
    const { x, y, ratio, slack } = placementOf(painted, shot);
    const scaled = Math.abs(ratio - 1) > 0.0001;
    const { width, height } = this.#bitmap;
    const { dpr } = shot;
    target.save();
    target.resetTransform();
    target.imageSmoothingQuality = "high";
    if (scaled) target.drawImage(this.#bitmap, x * dpr, y * dpr, width * ratio, height * ratio);
    // On whole pixels the bitmap is copied and stays sharp; between them it would be resampled.
    else target.drawImage(this.#bitmap, Math.round(x * dpr), Math.round(y * dpr));
    target.restore();
    return painted.thin || scaled || slack < painted.margin / 4 ? "stale" : "ok";
  }

  refresh(shot: Shot): void {
    this.#paint(shot, false);
  }

  /** Gives the bitmap's memory back at once: it can be some hundred megabytes. */
  release(): void {
    this.#painted = undefined;
    this.#bitmap.width = 0;
  }

  #paintedFor(shot: Shot): Painted {
    const painted = this.#painted;
    if (!painted) return this.#paint(shot, false);
    if (painted.dpr !== shot.dpr || painted.sheet !== shot.sheet) return this.#paint(shot, true);
    return covers(painted, shot) ? painted : this.#paint(shot, false);
  }

  #paint(shot: Shot, thin: boolean): Painted {
    const { sheet, view, size, dpr } = shot;
    const margin = marginOf(shot, thin);
    const width = Math.ceil((size.width + 2 * margin) * dpr);
    const height = Math.ceil((size.height + 2 * margin) * dpr);
    const context = this.#bitmap.getContext("2d")!;
    if (this.#bitmap.width === width && this.#bitmap.height === height) context.reset();
    else Object.assign(this.#bitmap, { width, height });

    context.setTransform(dpr * view.s, 0, 0, dpr * view.s, dpr * (view.ox + margin), dpr * (view.oy + margin));
    context.fillStyle = INK;
    context.strokeStyle = OUTLINE;
    context.lineWidth = Math.max(0.25, 0.8 / view.s);
    for (const { stroke, items } of sheet.layers) {
      for (const item of items) {
        if (stroke) context.stroke(itemPath(item));
        else fillItem(context, item);
      }
    }
    this.#painted = { ...shot, margin, thin };
    return this.#painted;
  }
}

/** Each by itself, as in the exports: joined under the even-odd rule, items would erase each other where they overlap. */
function fillItem(context: CanvasRenderingContext2D, item: SheetItem): void {
  const clip = clipOf(item);
  context.save();
  if (clip) context.clip(polyPath(clip));
  context.fill(itemPath(item), "evenodd");
  context.restore();
}

function marginOf({ size, dpr }: Shot, thin: boolean): number {
  const side = Math.max(size.width, size.height);
  const room = Math.max(0, (MAX_BITMAP_SIDE / dpr - side) / 2);
  const margin = thin ? side * THIN_MARGIN : Math.min(side * FULL_MARGIN, room);
  return Math.floor(margin * dpr) / dpr;
}

const covers = (painted: Painted, shot: Shot): boolean => placementOf(painted, shot).slack >= 0;

/** Where the bitmap's corner lies in another view, how it is scaled, and how far it reaches past the nearest edge. */
function placementOf({ view: then, size, margin }: Painted, { view: now, size: viewport }: Shot) {
  const ratio = now.s / then.s;
  const x = now.ox - then.ox * ratio - margin * ratio;
  const y = now.oy - then.oy * ratio - margin * ratio;
  const right = x + (size.width + 2 * margin) * ratio - viewport.width;
  const bottom = y + (size.height + 2 * margin) * ratio - viewport.height;
  return { x, y, ratio, slack: Math.min(-x, -y, right, bottom) };
}
