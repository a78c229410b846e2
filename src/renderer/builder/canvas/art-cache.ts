import type { RenderedSheet } from "#pattern/render/sheet.ts";
import type { Size } from "#pattern/template/built-geometry.ts";
import { paintArt } from "#ui/builder/canvas/paint-art.ts";
import type { ViewTransform } from "#ui/builder/canvas/view-transform.ts";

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
  readonly draft: boolean;
}

/**
 * Keeps the artwork, which is many thousands of tile copies, in a bitmap that reaches beyond the viewport. A pan only
 * moves the bitmap and a zoom scales it. While the design changes it is repainted with a thin margin only.
 * What is painted within a frame is always a draft; only `refresh` is sharp.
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
    return painted.draft || scaled || slack < painted.margin / 4 ? "stale" : "ok";
  }

  refresh(shot: Shot): void {
    this.#paint(shot, { thin: false, draft: false });
  }

  /** Gives the bitmap's memory back at once: it can be some hundred megabytes. */
  release(): void {
    this.#painted = undefined;
    this.#bitmap.width = 0;
  }

  #paintedFor(shot: Shot): Painted {
    const painted = this.#painted;
    if (!painted) return this.#paint(shot, { thin: false, draft: true });
    if (painted.dpr !== shot.dpr || painted.sheet !== shot.sheet) return this.#paint(shot, { thin: true, draft: true });
    return covers(painted, shot) ? painted : this.#paint(shot, { thin: false, draft: true });
  }

  #paint(shot: Shot, { thin, draft }: { thin: boolean; draft: boolean }): Painted {
    const { sheet, view, size, dpr } = shot;
    const margin = marginOf(shot, thin);
    const width = Math.ceil((size.width + 2 * margin) * dpr);
    const height = Math.ceil((size.height + 2 * margin) * dpr);
    const context = this.#bitmap.getContext("2d")!;
    if (this.#bitmap.width === width && this.#bitmap.height === height) context.reset();
    else Object.assign(this.#bitmap, { width, height });

    const onBitmap = { s: dpr * view.s, ox: dpr * (view.ox + margin), oy: dpr * (view.oy + margin) };
    paintArt(context, sheet, { view: onBitmap, dpr, draft });
    this.#painted = { ...shot, margin, draft };
    return this.#painted;
  }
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
