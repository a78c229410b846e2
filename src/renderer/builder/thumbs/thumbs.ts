import type { ParamMap } from "#pattern/template/params.ts";
import { h } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { type PaintOptions, paintParams, setShownSize, stripsSignature } from "#ui/builder/thumbs/paint-params.ts";

/** A picture costs a build, and with strips a render, so none is repainted until a drag has come to rest. */
const REPAINT_MS = 160;

interface Thumb {
  readonly canvas: HTMLCanvasElement;
  signature?: string;
  timer?: number;
}

/** Thumbnails of sheets. Requesting one is cheap: it is painted later, and only if it has changed. */
export class Thumbs {
  readonly #inst: Inst;
  readonly #thumbs = new Map<string, Thumb>();

  constructor(inst: Inst) {
    this.#inst = inst;
  }

  /** Returns the one canvas of this key, so placing it again moves it. */
  thumbFor(key: string, params: ParamMap, options: PaintOptions): HTMLCanvasElement {
    const inst = this.#inst;
    const thumb = this.#thumbs.get(key) ?? { canvas: h("canvas", { class: "thumb", "aria-hidden": "true" }) };
    this.#thumbs.set(key, thumb);
    const signature = JSON.stringify([params, options, options.withStrips && stripsSignature(inst.store)]);
    if (signature === thumb.signature) return thumb.canvas;

    const delay = thumb.signature === undefined ? 0 : REPAINT_MS;
    thumb.signature = signature;
    setShownSize(thumb.canvas, options);
    inst.clearTimeout(thumb.timer);
    thumb.timer = inst.setTimeout(() => paintParams(inst.store, params, thumb.canvas, options), delay);
    return thumb.canvas;
  }
}
