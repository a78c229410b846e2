import type { RenderedSheet } from "#pattern/render/sheet.ts";
import type { Size } from "#pattern/template/built-geometry.ts";
import { changedArea } from "#ui/builder/canvas/art-bounds.ts";
import { inkReach, paintArt } from "#ui/builder/canvas/paint-art.ts";
import type { ViewTransform } from "#ui/builder/canvas/view-transform.ts";

const FULL_MARGIN = 0.5;
const THIN_MARGIN = 0.04;
const MAX_BITMAP_SIDE = 7000;

/** The sheet as one frame shows it. */
export interface SheetFrame {
  readonly sheet: RenderedSheet;
  readonly view: ViewTransform;
  readonly size: Size;
  readonly dpr: number;
}

interface Painted extends SheetFrame {
  /** How many pixels the bitmap reaches beyond each edge of the viewport. */
  readonly margin: number;
  readonly draft: boolean;
}

/**
 * Keeps the artwork, which is many thousands of tile copies, in a bitmap that reaches beyond the viewport. A pan only
 * moves the bitmap and a zoom scales it. While the design changes it is repainted with a thin margin only.
 * What is painted within a frame is always a draft; only `refresh` is sharp.
 */
export class ArtCache {
  #bitmap = document.createElement("canvas");
  #painted?: Painted;

  /** Returns "stale" when a `refresh` should follow once things have settled. */
  draw(target: CanvasRenderingContext2D, frame: SheetFrame): "ok" | "stale" {
    const painted = this.#paintedFor(frame);
    const { x, y, ratio, slack } = placementOf(painted, frame);
    const scaled = Math.abs(ratio - 1) > 0.0001;
    const { width, height } = this.#bitmap;
    const { dpr } = frame;
    target.save();
    target.resetTransform();
    target.imageSmoothingQuality = "high";
    if (scaled) target.drawImage(this.#bitmap, x * dpr, y * dpr, width * ratio, height * ratio);
    // On whole pixels the bitmap is copied and stays sharp; between them it would be resampled.
    else target.drawImage(this.#bitmap, Math.round(x * dpr), Math.round(y * dpr));
    target.restore();
    return painted.draft || scaled || slack < painted.margin / 4 ? "stale" : "ok";
  }

  refresh(frame: SheetFrame): void {
    this.#paint(frame, marginOf(frame, false), false);
  }

  /** Frees the bitmap's memory at once, because it can be hundreds of megabytes. */
  release(): void {
    this.#painted = undefined;
    this.#bitmap.width = 0;
  }

  #paintedFor(frame: SheetFrame): Painted {
    const painted = this.#painted;
    if (painted && (painted.sheet !== frame.sheet || painted.dpr !== frame.dpr)) {
      return sameView(painted, frame) ? this.#patch(painted, frame) : this.#paint(frame, marginOf(frame, true), true);
    }
    return painted && covers(painted, frame) ? painted : this.#paint(frame, marginOf(frame, false), true);
  }

  #paint(frame: SheetFrame, margin: number, draft: boolean): Painted {
    const { sheet, dpr } = frame;
    const { width, height } = bitmapSize(frame, margin);
    if (this.#bitmap.width !== width || this.#bitmap.height !== height) Object.assign(this.#bitmap, { width, height });
    const pixels = { x0: 0, y0: 0, x1: width, y1: height };
    paintArt(this.#bitmap.getContext("2d")!, sheet, { view: onBitmap(frame, margin), dpr, pixels, draft });
    this.#painted = { ...frame, margin, draft };
    return this.#painted;
  }

  /** Repaints only what has changed, out to a thin margin. The rest stays sharp. */
  #patch(painted: Painted, frame: SheetFrame): Painted {
    const { sheet, dpr } = frame;
    const margin = Math.min(painted.margin, marginOf(frame, true));
    if (margin < painted.margin) this.#crop(painted, margin);
    const view = onBitmap(frame, margin);
    const reach = inkReach(view, dpr);
    const { x0, y0, x1, y1 } = changedArea(painted.sheet, sheet);
    const pixels = {
      x0: Math.max(0, Math.floor(view.ox + x0 * view.s - reach)),
      y0: Math.max(0, Math.floor(view.oy + y0 * view.s - reach)),
      x1: Math.min(this.#bitmap.width, Math.ceil(view.ox + x1 * view.s + reach)),
      y1: Math.min(this.#bitmap.height, Math.ceil(view.oy + y1 * view.s + reach)),
    };
    paintArt(this.#bitmap.getContext("2d")!, sheet, { view, dpr, pixels, draft: true });
    this.#painted = { ...frame, margin, draft: true };
    return this.#painted;
  }

  /** The browser copies a displayed bitmap whole before painting on it again, so keep it small during a drag. */
  #crop(painted: Painted, margin: number): void {
    const cropped = Object.assign(document.createElement("canvas"), bitmapSize(painted, margin));
    const corner = Math.round((margin - painted.margin) * painted.dpr);
    cropped.getContext("2d")!.drawImage(this.#bitmap, corner, corner);
    this.release();
    this.#bitmap = cropped;
  }
}

const bitmapSize = ({ size, dpr }: SheetFrame, margin: number): Size => ({
  width: Math.ceil((size.width + 2 * margin) * dpr),
  height: Math.ceil((size.height + 2 * margin) * dpr),
});

const sameView = (a: SheetFrame, b: SheetFrame): boolean => a.view === b.view && a.size === b.size && a.dpr === b.dpr;

const onBitmap = ({ view, dpr }: SheetFrame, margin: number): ViewTransform => ({
  s: dpr * view.s,
  ox: dpr * (view.ox + margin),
  oy: dpr * (view.oy + margin),
});

function marginOf({ size, dpr }: SheetFrame, thin: boolean): number {
  const side = Math.max(size.width, size.height);
  const room = Math.max(0, (MAX_BITMAP_SIDE / dpr - side) / 2);
  const margin = thin ? side * THIN_MARGIN : Math.min(side * FULL_MARGIN, room);
  return Math.floor(margin * dpr) / dpr;
}

const covers = (painted: Painted, frame: SheetFrame): boolean => placementOf(painted, frame).slack >= 0;

/** Where the bitmap's corner lies in another view, how it is scaled, and how far it reaches past the nearest edge. */
function placementOf({ view: then, size, margin }: Painted, { view: now, size: viewport }: SheetFrame) {
  const ratio = now.s / then.s;
  const x = now.ox - then.ox * ratio - margin * ratio;
  const y = now.oy - then.oy * ratio - margin * ratio;
  const right = x + (size.width + 2 * margin) * ratio - viewport.width;
  const bottom = y + (size.height + 2 * margin) * ratio - viewport.height;
  return { x, y, ratio, slack: Math.min(-x, -y, right, bottom) };
}
