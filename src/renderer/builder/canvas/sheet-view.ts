import type { Rect } from "#pattern/geometry/point.ts";
import { t } from "#pattern/strings/lookup.ts";
import type { BuiltGeometry } from "#pattern/template/built-geometry.ts";
import { announcementOf } from "#ui/builder/canvas/announcement.ts";
import { ArtCache, type SheetFrame } from "#ui/builder/canvas/art-cache.ts";
import { clearHover, refreshHover, restingCursor } from "#ui/builder/canvas/input/hover.ts";
import { listenToKeys } from "#ui/builder/canvas/input/keys.ts";
import { listenToPointers } from "#ui/builder/canvas/input/pointers.ts";
import { listenToTileDrops } from "#ui/builder/canvas/input/tile-drops.ts";
import { listenToWheel } from "#ui/builder/canvas/input/wheel.ts";
import { paintOverlays, paintTable } from "#ui/builder/canvas/paint/paint.ts";
import { tableColoursOf } from "#ui/builder/canvas/paint/palette.ts";
import { PartPictures } from "#ui/builder/canvas/part-pictures.ts";
import { Scene } from "#ui/builder/canvas/scene.ts";
import type { SheetViewData, SheetViewEvents, Tool } from "#ui/builder/canvas/view-contract.ts";
import type { ViewState } from "#ui/builder/canvas/view-state.ts";
import { Viewport } from "#ui/builder/canvas/viewport.ts";
import { setText } from "#ui/builder/dom.ts";
import { DOCUMENT_ENV, type SheetViewEnv } from "#ui/builder/env/view-env.ts";
import type { WheelMode } from "#ui/builder/store/prefs.ts";

/** How long nothing must change before the artwork is repainted sharp. */
const QUIET_MS = 140;

/** The builder's canvas. It shows the snapshots that it is given and reports gestures, but holds no design state. */
export class SheetView {
  wheelMode: WheelMode = "auto";
  /** Gets the scale in pixels per millimetre. */
  onZoom?: (scale: number) => void;
  onTool?: (tool: Tool) => void;
  onTrackpad?: () => void;

  readonly #canvas = document.createElement("canvas");
  readonly #live = document.createElement("div");
  readonly #art = new ArtCache();
  readonly #parts = new PartPictures();
  readonly #lifetime = new AbortController();
  readonly #env: SheetViewEnv;
  readonly #state: ViewState;
  readonly #resizes: { disconnect(): void };
  #frame?: number;
  #quietTimer?: number;
  #windowHeight = 0;
  #reportedScale?: number;
  /** The geometry that was last painted sharp, which also happens during a drag when a slider is held still. */
  #sharpened?: BuiltGeometry;

  constructor(host: HTMLElement, events: SheetViewEvents, env: SheetViewEnv = DOCUMENT_ENV) {
    const canvas = this.#canvas;
    this.#env = env;
    this.#state = {
      readOnly: env.readOnly,
      events,
      viewport: new Viewport(() => this.#viewChanged()),
      lastHandles: new Map(),
      tool: "select",
      spaceHeld: false,
      hover: {},
      covered: [],
      lockBoxes: [],
      setCursorStyle: (style) => canvas.style.setProperty("cursor", style),
      requestDraw: () => this.requestDraw(),
    };

    if (getComputedStyle(host).position === "static") host.style.position = "relative";
    Object.assign(canvas, { className: "sheet-view-canvas", tabIndex: 0, role: "application" });
    this.setAriaLabel(t("stage.canvasAria"));
    this.#live.className = "sheet-view-live";
    this.#live.setAttribute("aria-live", "polite");
    host.append(canvas, this.#live);

    const { signal } = this.#lifetime;
    listenToPointers(this.#state, canvas, signal);
    listenToWheel(this.#state, canvas, this, signal);
    listenToTileDrops(this.#state, canvas, signal);
    listenToKeys(this.#state, canvas, env, this, signal);
    // A canvas does not redraw its text by itself when a font arrives.
    document.fonts?.addEventListener("loadingdone", () => this.requestDraw(), { signal });
    this.#resizes = env.observeResize(host, () => this.#resize(host));
    this.#resize(host);
  }

  /** True while a knob, the pocket or a handle of the sheet is dragged. */
  get isResizing(): boolean {
    const { gesture } = this.#state;
    return Boolean(gesture?.handleDrag ?? gesture?.sheetDrag);
  }

  setData(data: SheetViewData): void {
    const previous = this.#state.scene;
    const scene = new Scene(data, previous);
    this.#state.scene = scene;
    if (!previous) this.fit(false);
    // A dragged size is announced once, when it is let go.
    const isSamePiece = previous?.selectedFrame?.id === scene.selectedFrame?.id;
    if (!(this.isResizing && isSamePiece)) setText(this.#live, announcementOf(scene));
    refreshHover(this.#state);
    this.requestDraw();
  }

  fit(animate = true): void {
    const { scene, viewport } = this.#state;
    if (scene) viewport.fit(scene.data.built.sheet, animate);
  }

  zoomToFrame(id: string): void {
    const frame = this.#state.scene?.frame(id);
    if (frame) this.#state.viewport.zoomTo(frame.outer);
  }

  setTool(tool: Tool): void {
    const state = this.#state;
    if (state.tool === tool) return;
    state.tool = tool;
    if (tool === "hand") clearHover(state);
    state.setCursorStyle(restingCursor(state));
    this.onTool?.(tool);
    this.requestDraw();
  }

  /** Lights up an item and those linked with it, until the pointer next moves over the canvas. */
  setExternalHover(itemId: string | null): void {
    this.#state.cursor = undefined;
    this.#state.hover = { itemId: itemId ?? undefined };
    this.requestDraw();
  }

  /** Says where the host floats something over the canvas, in pixels from its corner. */
  setCovered(boxes: readonly Rect[]): void {
    this.#state.covered = boxes;
    this.requestDraw();
  }

  setAriaLabel(text: string): void {
    this.#canvas.setAttribute("aria-label", text);
  }

  requestDraw(): void {
    if (this.#frame === undefined && !this.#lifetime.signal.aborted)
      this.#frame = this.#env.raf(() => this.#runFrame());
  }

  destroy(): void {
    this.#lifetime.abort();
    this.#env.cancelRaf(this.#frame);
    this.#env.clearTimeout(this.#quietTimer);
    this.#resizes.disconnect();
    this.#art.release();
    this.#parts.release();
    this.#canvas.remove();
    this.#live.remove();
  }

  #viewChanged(): void {
    const { s } = this.#state.viewport.view;
    if (s !== this.#reportedScale) this.onZoom?.(s);
    this.#reportedScale = s;
    this.requestDraw();
  }

  #resize(host: HTMLElement): void {
    const { viewport } = this.#state;
    const { clientWidth: width, clientHeight: height } = host;
    if (width === viewport.size.width && innerHeight === this.#windowHeight) {
      // A notice has come or gone beneath the canvas. It must move nothing, least of all during a drag.
      viewport.size = { width, height: Math.max(1, height) };
    } else {
      viewport.resize(width, height);
      if (!viewport.touched) this.fit(false);
    }
    this.#windowHeight = innerHeight;
    this.requestDraw();
  }

  #runFrame(): void {
    const { viewport, gesture } = this.#state;
    try {
      viewport.advance();
      gesture?.flush?.();
    } finally {
      // Only now, so that the draws which those two requested are served by this frame.
      this.#frame = undefined;
    }
    if (viewport.animating) this.requestDraw();
    this.#paint();
  }

  #paint(): void {
    const state = this.#state;
    const colours = tableColoursOf(this.#canvas);
    const context = this.#prepareContext();
    paintTable(context, state, colours);
    if (!state.scene) return;
    const stale = this.#drawArt(context, state.scene.data) === "stale";
    const busy = state.viewport.animating || this.isResizing;
    this.#env.clearTimeout(this.#quietTimer);
    if (stale && !busy) this.#quietTimer = this.#env.setTimeout(() => this.#sharpen(), QUIET_MS);
    state.lockBoxes = paintOverlays(context, state, colours);
  }

  /** Resizing clears a canvas, so it is deferred to the frame that repaints it. Otherwise a folding panel flickers. */
  #prepareContext(): CanvasRenderingContext2D {
    const canvas = this.#canvas;
    const { size } = this.#state.viewport;
    const dpr = devicePixelRatio || 1;
    const [width, height] = [Math.round(size.width * dpr), Math.round(size.height * dpr)];
    if (canvas.width !== width || canvas.height !== height) {
      Object.assign(canvas, { width, height });
      Object.assign(canvas.style, { width: `${size.width}px`, height: `${size.height}px` });
    }
    const context = canvas.getContext("2d")!;
    context.setTransform(dpr, 0, 0, dpr, 0, 0);
    return context;
  }

  #drawArt(context: CanvasRenderingContext2D, data: SheetViewData): "ok" | "stale" {
    if (this.isResizing && !data.live) this.#parts.prepare(data, this.#framing());
    if (!data.live || data.built === this.#sharpened)
      return this.#art.draw(context, { ...this.#framing(), sheet: data.sheet });
    this.#parts.draw(context, data, this.#framing());
    return "stale";
  }

  #sharpen(): void {
    const data = this.#state.scene?.data;
    if (data) this.#art.refresh({ ...this.#framing(), sheet: data.sheet });
    if (!data?.live) this.#parts.release();
    this.#sharpened = data?.built;
    this.requestDraw();
  }

  #framing(): Omit<SheetFrame, "sheet"> {
    const { view, size } = this.#state.viewport;
    return { view, size, dpr: devicePixelRatio || 1 };
  }
}
