import { expect } from "vitest";
import type { Point } from "#pattern/geometry/point.ts";
import type { BuilderPage } from "./builder-page.ts";

/** What an expression for a point of the sheet may use, beside `store`. */
const PLACES = `
  const knob = (id) => store.frames.flatMap((frame) => frame.handles).find((handle) => handle.id === id).at;
  const middleOf = (id) => (({ x, y, w, h }) => ({ x: x + w / 2, y: y + h * 0.6 }))(store.frame(id).outer);
  const laneOf = (id) => (([a, b]) => ({ x: a.x * 0.63 + b.x * 0.37, y: a.y * 0.63 + b.y * 0.37 }))(store.frameItems(id)[0].lane.path);
`;

/** Notes where each frame really paints the sheet, and its padlock button. */
const WATCH_VIEW = `
  const { transform } = CanvasRenderingContext2D.prototype;
  CanvasRenderingContext2D.prototype.transform = function (s, b, c, d, ox, oy) {
    if (this.canvas.className === "sheet-view-canvas") window.sheetView = { canvas: this.canvas, s, ox, oy, at: performance.now() };
    transform.call(this, s, b, c, d, ox, oy);
  };
  const { roundRect } = Path2D.prototype;
  Path2D.prototype.roundRect = function (x, y, w, h, radius) {
    if (w === 22 && h === 18) window.padlock = { x: x + 11, y: y + 9 };
    roundRect.call(this, x, y, w, h, radius);
  };
  window.builder.store.emit();
`;

/** Drives the builder's canvas by places on the sheet. */
export function canvasOf(builder: BuilderPage) {
  async function watch(): Promise<void> {
    await builder.page.evaluate(`if (!window.sheetView) { ${WATCH_VIEW} }`);
    await builder.settle();
  }

  async function pointAt(place: string): Promise<Point> {
    await watch();
    return builder.run<Point>(`{
      ${PLACES}
      const { canvas, s, ox, oy } = window.sheetView;
      const { left, top } = canvas.getBoundingClientRect();
      const { x, y } = ${place};
      return { x: left + ox + x * s, y: top + oy + y * s };
    }`);
  }

  async function drag(place: string, dx: number, dy: number): Promise<void> {
    const { mouse } = builder.page;
    const { x, y } = await pointAt(place);
    await mouse.move(x, y);
    await mouse.down();
    await mouse.move(x + dx, y + dy, { steps: 4 });
    await mouse.up();
    await builder.settle();
  }

  return {
    get element() {
      return builder.page.locator(".sheet-view-canvas");
    },
    pointAt,
    drag,
    click: (place: string) => drag(place, 0, 0),
    async clickPadlock(): Promise<void> {
      await this.element.click({ position: await builder.page.evaluate<Point>("window.padlock") });
      await builder.settle();
    },
    /** The canvas's pixels, to compare with those of another moment. */
    ink: () => builder.page.evaluate<string>("window.sheetView.canvas.toDataURL()"),
    /** Waits until the canvas has stopped painting: the view has arrived and the artwork is sharp. */
    async rest(): Promise<void> {
      await watch();
      const quietFor = () => builder.page.evaluate<number>("performance.now() - window.sheetView.at");
      await expect.poll(quietFor, { timeout: 20_000 }).toBeGreaterThan(300);
      await builder.settle();
    },
  };
}
