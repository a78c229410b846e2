import type { Point, Rect } from "#pattern/geometry/point.ts";
import type { Size } from "#pattern/template/built-geometry.ts";
import { viewFor, type ViewTransform, zoomed } from "#ui/builder/canvas/view-transform.ts";

const FIT_MARGIN = 54;
const FRAME_MARGIN = 64;
const ANIMATION_MS = 200;

interface ViewAnimation {
  readonly startedAt: number;
  readonly from: ViewTransform;
  readonly to: ViewTransform;
}

/** Which part of the sheet the canvas shows, and the transitions between views. */
export class Viewport {
  view: ViewTransform = { s: 1, ox: 0, oy: 0 };
  size: Size = { width: 1, height: 1 };
  /** Whether the user has moved the view since the last fit. An untouched view is fitted again when it is resized. */
  touched = false;
  #animation?: ViewAnimation;
  readonly #changed: () => void;

  constructor(changed: () => void) {
    this.#changed = changed;
  }

  get animating(): boolean {
    return this.#animation !== undefined;
  }

  fit({ width, height }: Size, animate: boolean): void {
    this.touched = false;
    this.#goTo(viewFor({ x: 0, y: 0, w: width, h: height }, this.size, FIT_MARGIN), animate);
  }

  zoomTo(rect: Rect): void {
    this.touched = true;
    this.#goTo(viewFor(rect, this.size, FRAME_MARGIN), true);
  }

  zoomBy(factor: number, about: Point = { x: this.size.width / 2, y: this.size.height / 2 }): void {
    this.touched = true;
    this.#goTo(zoomed(this.view, about, factor), false);
  }

  panBy(dx: number, dy: number): void {
    const { s, ox, oy } = this.view;
    this.touched = true;
    this.#goTo({ s, ox: ox + dx, oy: oy + dy }, false);
  }

  /** A touched view keeps its centre, and one that is still on its way arrives. */
  resize(width: number, height: number): void {
    const before = this.size;
    this.size = { width: Math.max(1, width), height: Math.max(1, height) };
    if (!this.touched || before.width <= 1 || before.height <= 1) return;
    const [dx, dy] = [(this.size.width - before.width) / 2, (this.size.height - before.height) / 2];
    const centred = ({ s, ox, oy }: ViewTransform) => ({ s, ox: ox + dx, oy: oy + dy });
    this.view = centred(this.view);
    if (this.#animation) {
      const { startedAt, from, to } = this.#animation;
      this.#animation = { startedAt, from: centred(from), to: centred(to) };
    }
    this.#changed();
  }

  stopAnimation(): void {
    this.#animation = undefined;
  }

  /** Call once in every frame. */
  advance(): void {
    if (!this.#animation) return;
    const { startedAt, from, to } = this.#animation;
    const elapsed = Math.min(1, (performance.now() - startedAt) / ANIMATION_MS);
    const share = 1 - (1 - elapsed) ** 3;
    const between = (key: keyof ViewTransform) => from[key] + (to[key] - from[key]) * share;
    this.view = { s: between("s"), ox: between("ox"), oy: between("oy") };
    if (elapsed === 1) this.stopAnimation();
    this.#changed();
  }

  #goTo(to: ViewTransform, animate: boolean): void {
    if (animate && !matchMedia("(prefers-reduced-motion: reduce)").matches) {
      this.#animation = { startedAt: performance.now(), from: this.view, to };
    } else {
      this.stopAnimation();
      this.view = to;
    }
    this.#changed();
  }
}
