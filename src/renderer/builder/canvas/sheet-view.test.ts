/*
 * Drives the sheet canvas with synthetic pointer, key and wheel events, and checks what they leave
 * in the store and in the view. openCanvas builds a new store, stage and canvas and returns
 * helpers that turn sheet millimetres into pixels and send whole gestures. Sizes, selection and
 * undo are read from the store; panning and zooming show in which sheet point lies under a given
 * pixel. The helpers' positions come from the fit at the start, so they hold only until a test
 * pans or zooms.
 */
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { laneAt } from "#pattern/design/hit-tests.ts";
import type { Point } from "#pattern/geometry/point.ts";
import { setLang } from "#pattern/strings/lookup.ts";
import type { ParamMap } from "#pattern/template/params.ts";
import { connectCanvas, viewDataOf } from "#ui/builder/canvas/connect-canvas.ts";
import { toScreen, viewFor } from "#ui/builder/canvas/view-transform.ts";
import { h } from "#ui/builder/dom.ts";
import { DEFAULT_CHROME } from "#ui/builder/env/chrome.ts";
import { Inst } from "#ui/builder/env/inst.ts";
import { Store } from "#ui/builder/store/store.ts";

const SIZE = { width: 1400, height: 1400 };

/** A canvas on a real store. No frame ever runs, so nothing is painted and a drag arrives with its commit. */
function openCanvas(params: ParamMap = {}, readOnly = false) {
  setLang("en");
  const store = new Store({ state: { params }, readOnly });
  const stage = h("div");
  const wrapper = document.body.appendChild(h("div", null, stage));
  let stageHeight = SIZE.height;
  // The height is a getter, so that setHeight can change it later; the width stays fixed.
  Object.defineProperties(stage, { clientWidth: { value: SIZE.width }, clientHeight: { get: () => stageHeight } });
  const onNotify = vi.fn<(message: string) => void>();
  const inst = new Inst(
    wrapper,
    { readOnly, chrome: DEFAULT_CHROME, keyboard: "scoped", hostState: true, onNotify },
    store,
  );
  inst.raf = () => 0;
  // Must be in place before the canvas is connected, since setHeight later calls the callbacks
  // recorded here.
  const resizes = vi.spyOn(inst, "observeResize");
  store.notify = inst.toast;
  onTestFinished(() => inst.dispose());

  let cursorMm: Point | null = null;
  const view = connectCanvas(inst, stage, (mm) => (cursorMm = mm));
  store.subscribe(() => view.setData(viewDataOf(store)));
  // The subscription alone delivers nothing; this hands the view its first data.
  store.emit();
  const canvas = stage.querySelector("canvas")!;
  // A synthetic pointer is not an active one, and a real capture would reject its id.
  canvas.setPointerCapture = () => {};
  const { width, height } = store.built.sheet;
  // Worked out apart from the view, so the tests know where a millimetre lies without asking the
  // canvas.
  const fitted = viewFor({ x: 0, y: 0, w: width, h: height }, SIZE, 54);

  const send = (event: Event, fields: object) => {
    // Fields such as timeStamp are read-only and cannot be given to a constructor, so they are
    // defined on the event itself.
    for (const [name, value] of Object.entries(fields)) Object.defineProperty(event, name, { value });
    canvas.dispatchEvent(event);
    return event;
  };
  const pointer = (type: string, { x, y }: Point, more: object = {}) =>
    send(new PointerEvent(`pointer${type}`), { clientX: x, clientY: y, pointerId: 1, button: 0, ...more });
  // Sends a single move that covers the whole way; more goes to all three events, so a modifier or
  // pointer id holds throughout.
  const drag = (from: Point, dx: number, dy: number, more: object = {}) => {
    const to = { x: from.x + dx, y: from.y + dy };
    pointer("down", from, more);
    pointer("move", to, more);
    pointer("up", to, more);
  };
  const at = (mm: Point) => toScreen(fitted, mm);
  return {
    store,
    view,
    wrapper,
    onNotify,
    s: fitted.s,
    at,
    // Changes the height first and then reports it, as a callback may read the stage at once.
    setHeight: (height: number) => {
      stageHeight = height;
      for (const [, report] of resizes.mock.calls) report();
    },
    pointer,
    drag,
    // Includes a move to the same spot, so even a plain click passes through the move handling.
    click: (point: Point, more: object = {}) => drag(point, 0, 0, more),
    knob: (id: string) => at(store.frames.flatMap(({ handles }) => handles).find((knob) => knob.id === id)!.at),
    lane: (partId: string) => {
      const lane = store.built.lanes.find((candidate) => candidate.partId.startsWith(partId))!;
      return { id: lane.id, at: at(laneAt(lane, 0.22)) };
    },
    pocketBody: () => {
      const { x, y, w, h } = store.frame("pendul")!.outer;
      return at({ x: x + w / 2, y: y + h * 0.7 });
    },
    // Returns whether the key was taken. Without cancelable, defaultPrevented would stay false
    // whatever a handler did.
    key: (key: string, more: object = {}) =>
      send(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }), more).defaultPrevented,
    wheel: (deltaY: number, more: object = {}) =>
      send(new WheelEvent("wheel", { deltaY }), { clientX: 700, clientY: 700, ...more }),
    // Sends a real pointer move, so it would carry on a drag if called while the pointer is down.
    // The same result before and after a gesture means that the view stood still under that pixel.
    sheetPointAt: (point: Point): Point => {
      pointer("move", point);
      return cursorMm!;
    },
  };
}

describe("clicks", () => {
  it("reach the piece first, then its lanes, then any lane; empty paper selects the whole set", () => {
    const { store, click, lane, at, wrapper } = openCanvas();
    const [hem, sleeve] = [lane("daaman"), lane("aasteen")];
    const selection = () => [store.selectedFrameId, store.selectedLaneId];
    click(hem.at);
    expect(selection()).toEqual(["daaman", null]);
    expect(wrapper.querySelector(".sheet-view-live")?.textContent).toMatch(/^Selected: Hem/);
    // The same spot again: with its piece selected, the click now goes through to the lane. From
    // then on the sleeve's lane is reached with a single click.
    click(hem.at);
    expect(selection()).toEqual([null, hem.id]);
    click(sleeve.at);
    expect(selection()).toEqual([null, sleeve.id]);
    click(at({ x: 1, y: 1 }));
    expect(selection()).toEqual([null, null]);
    // With Ctrl or Shift a click collects lanes in multi.
    click(hem.at, { ctrlKey: true });
    click(sleeve.at, { shiftKey: true });
    expect(store.multi).toEqual([hem.id, sleeve.id]);
  });

  it("become a pan beyond 4 px, which selects nothing", () => {
    const { store, drag, lane, sheetPointAt } = openCanvas();
    const { at } = lane("daaman");
    const grabbed = sheetPointAt(at);
    drag(at, 5, 0);
    expect(store.selectedFrameId).toBeNull();
    // A pan keeps the grabbed point under the pointer, so it is now found 5 px further right.
    expect(sheetPointAt({ x: at.x + 5, y: at.y }).x).toBeCloseTo(grabbed.x);
  });
});

describe("the pocket's body", () => {
  // The first two rows slip by no more than the 4 px allowed to a click; the third shows that a
  // mere press does not round a fraction.
  it.each([
    [40, 2],
    [40, 4],
    [40.5, 0],
  ])("stays at inset %d when a click slips by %d px", (pocketInset, slip) => {
    const { store, drag, pocketBody } = openCanvas({ pocketInset });
    drag(pocketBody(), 0, slip);
    expect([store.state.params.pocketInset, store.canUndo, store.selectedFrameId]).toEqual([
      pocketInset,
      false,
      "pendul",
    ]);
  });

  // Down lowers the inset: 40 - 20 gives 20. Pulling 37 would leave 3, which snaps to 0, and
  // pushing up by 250 would give 290, which is stored as 260.
  it.each([
    ["follows a drag", 20, 20],
    ["is drawn to touching the yoke", 37, 0],
    ["is stored as fully inside", -250, 260],
  ])("%s", (_, downMm, expected) => {
    const { store, drag, pocketBody, s } = openCanvas({ pocketInset: 40 });
    drag(pocketBody(), 0, downMm * s);
    expect([store.state.params.pocketInset, store.selectedFrameId]).toEqual([expected, "pendul"]);
  });

  it("neither moves nor pans when it is locked, and says so once", () => {
    const { store, pointer, pocketBody, sheetPointAt, onNotify } = openCanvas({ pocketInset: 40 });
    store.setLock("pendul", true);
    // Forgets any notice from locking, so that only those of the drag are counted.
    onNotify.mockClear();
    const from = pocketBody();
    const grabbed = sheetPointAt(from);
    pointer("down", from);
    // Two moves, because a notice sent on every move would pass with one.
    for (const dy of [10, 20]) pointer("move", { x: from.x, y: from.y + dy });
    pointer("up", from);
    expect([store.state.params.pocketInset, sheetPointAt(from)]).toEqual([40, grabbed]);
    expect(onNotify).toHaveBeenCalledOnce();
  });
});

describe("handles", () => {
  // A finger gets a wider reach than a mouse: 13 px misses with one and hits with the other.
  it.each([
    ["mouse", 11, true],
    ["mouse", 13, false],
    ["touch", 13, true],
  ])("a %s pressed %d px beside a knob drags it: %s", (pointerType, away, taken) => {
    const { store, drag, knob, s } = openCanvas({ jeegWidth: 400 });
    store.selectFrame("jeeg");
    const { x, y } = knob("jeeg.w");
    drag({ x: x + away, y }, 10 * s, 0, { pointerType });
    // The width grows on both sides, so 10 mm of drag adds 20. The 11 or 13 px between press and
    // knob do not count towards it.
    expect(store.state.params.jeegWidth).toBe(taken ? 420 : 400);
  });

  it("a second finger commits the drag and starts a pinch", () => {
    const { store, view, pointer, knob, s } = openCanvas({ jeegWidth: 400 });
    const scales: number[] = [];
    view.onZoom = (scale) => scales.push(scale / s);
    store.selectFrame("jeeg");
    const { x, y } = knob("jeeg.w");
    const first = { x: x + 10 * s, y };
    pointer("down", { x, y });
    pointer("move", first);
    pointer("down", { x: first.x + 100, y }, { pointerId: 2 });
    // The fingers were 100 px apart and are now 200, hence the one expected zoom factor of 2.
    pointer("move", { x: first.x + 200, y }, { pointerId: 2 });
    pointer("up", first, { pointerId: 2 });
    // The finger that stays down must neither zoom nor resume the knob's drag.
    pointer("move", { x: 300, y: 300 });
    pointer("up", first);
    expect(scales).toEqual([expect.closeTo(2)]);
    expect(store.state.params.jeegWidth).toBe(420);
    store.undo();
    // One undo empties the history, so the interrupted drag was committed as a single step.
    expect(store.canUndo).toBe(false);
  });

  it("a third finger on the glass moves nothing, whichever of them is lifted first", () => {
    const { view, pointer, sheetPointAt, s } = openCanvas();
    let scale = s;
    view.onZoom = (next) => (scale = next);
    const before = sheetPointAt({ x: 700, y: 700 });
    // The index starts at 0, so the pointers get the ids 1 to 3; the lift that follows uses the
    // default id, 1.
    for (const [at, x] of [300, 500, 1100].entries()) pointer("down", { x, y: 700 }, { pointerId: at + 1 });
    pointer("up", { x: 300, y: 700 });
    pointer("move", { x: 1100, y: 700 }, { pointerId: 3 });
    for (const pointerId of [2, 3]) pointer("up", { x: 700, y: 700 }, { pointerId });
    expect([scale, sheetPointAt({ x: 700, y: 700 })]).toEqual([s, before]);
  });

  // Only the dragged edge moves, so 23 mm count once: 1120 + 23 is 1143 with Shift and settles at
  // 1140 without it. A drag far past the opposite edge stops at 100.
  it.each([
    [23, false, 1140],
    [23, true, 1143],
    [-2000, false, 100],
  ])("the sheet's edge dragged by %d mm (Shift: %s) gives a width of %d", (mm, shiftKey, width) => {
    const { store, drag, at, s } = openCanvas({ sheetMode: 1, sheetWidth: 1120, sheetHeight: 1503 });
    // The 30 px sideways slip must leave the height alone.
    drag(at({ x: 1120, y: 751 }), mm * s, 30, { shiftKey });
    expect(store.built.sheet).toEqual({ width, height: 1503 });
  });

  it("a notice that comes beneath the canvas during a drag changes no size, and moves nothing", () => {
    const { store, pointer, at, s, setHeight, wheel, sheetPointAt } = openCanvas({
      sheetMode: 1,
      sheetWidth: 1120,
      sheetHeight: 1503,
    });
    const edge = at({ x: 1120, y: 751 });
    const dragged = { x: edge.x + 20 * s, y: edge.y };
    pointer("down", edge);
    // The stage shrinks between press and move. If the view were fitted again here, the same
    // pixels would mean other millimetres and the width would miss 1140.
    setHeight(1200);
    pointer("move", dragged);
    pointer("up", dragged);
    expect(store.built.sheet).toEqual({ width: 1140, height: 1503 });

    // Zooms first, so that the view is no longer the fitted one when the height changes back.
    wheel(100);
    const before = sheetPointAt(edge);
    setHeight(SIZE.height);
    expect(sheetPointAt(edge)).toEqual(before);
  });

  it("a mere press on the sheet's corner does not fix its size", () => {
    const { store, click, at } = openCanvas();
    const { width, height } = store.built.sheet;
    click(at({ x: width, y: height }));
    expect([store.state.params.sheetMode, store.canUndo]).toEqual([0, false]);
  });

  it("leave a typed size as it is when they are only pressed", () => {
    // Sizes that a drag would not settle on by itself, so any rounding during a press would show.
    const sizes = { jeegWidth: 412.5, sheetMode: 1, sheetWidth: 1123, sheetHeight: 1503 };
    const { store, click, at, knob } = openCanvas(sizes);
    click(at({ x: 1123, y: 1503 }));
    store.selectFrame("jeeg");
    click(knob("jeeg.w"));
    expect(store.state.params).toMatchObject(sizes);
  });

  it("are not offered to a viewer", () => {
    const { store, drag, knob, key, sheetPointAt } = openCanvas({}, true);
    store.selectFrame("jeeg");
    const from = knob("jeeg.w");
    const grabbed = sheetPointAt(from);
    drag(from, 30, 0);
    // For a viewer the press on the knob falls through to a pan.
    expect(sheetPointAt({ x: from.x + 30, y: from.y }).x).toBeCloseTo(grabbed.x);
    expect(key("ArrowRight")).toBe(false);
  });
});

describe("arrow keys", () => {
  // In centimetres a press adds 10 mm, or 1 mm with Shift. In inches it goes to the next quarter:
  // 560 mm is about 22.05 in, and 22.25 in is 565.15 mm.
  it.each([
    ["cm", false, 570],
    ["cm", true, 561],
    ["in", false, 565.15],
  ] as const)("in %s (Shift: %s) widen the yoke from 560 to %d", (unit, shiftKey, expected) => {
    const { store, key } = openCanvas({ jeegWidth: 560 });
    // With nothing selected the key is left to the page.
    expect(key("ArrowRight")).toBe(false);
    store.setUnit(unit);
    store.selectFrame("jeeg");
    expect(key("ArrowRight", { shiftKey })).toBe(true);
    expect(store.state.params.jeegWidth).toBe(expected);
  });

  it("move the knob that was used last, also away from where a drag would snap", () => {
    const { store, key, click, knob } = openCanvas({ pocketInset: 0 });
    store.selectFrame("pendul");
    // The click moves nothing, but makes this the knob that the arrows act on.
    click(knob("pendul.inset"));
    key("ArrowUp");
    expect(store.state.params.pocketInset).toBe(1);
  });

  it("change nothing behind a dialog", () => {
    const { store, key, wrapper } = openCanvas();
    store.selectFrame("jeeg");
    wrapper.append(h("dialog", { open: true }));
    key("ArrowRight");
    expect(store.canUndo).toBe(false);
  });
});

it("a focused disclosure keeps Space, although the pointer rests on the canvas", () => {
  const { wrapper, pointer } = openCanvas();
  pointer("move", { x: 700, y: 700 });
  const summary = h("summary");
  wrapper.append(h("details", null, summary));
  const press = new KeyboardEvent("keydown", { key: " ", code: "Space", bubbles: true, cancelable: true });
  // dispatchEvent returns false once a handler prevents the default, which here would keep Space
  // from toggling the disclosure.
  expect(summary.dispatchEvent(press)).toBe(true);
});

describe("the wheel", () => {
  it("zooms about the pointer by a notch, but pans soon after a trackpad was used", () => {
    const { view, wheel, sheetPointAt, s, onNotify } = openCanvas();
    const pointer = { x: 700, y: 700 };
    let scale = s;
    view.onZoom = (next) => (scale = next);
    const before = sheetPointAt(pointer);
    wheel(100, { timeStamp: 0 });
    expect(scale / s).toBeCloseTo(0.852, 3);
    expect(sheetPointAt(pointer).y).toBeCloseTo(before.y);

    // Two tiny deltas mark a trackpad, so the 100 that follows half a second later pans instead of
    // zooming.
    wheel(0.5, { timeStamp: 1000 });
    wheel(0.5, { timeStamp: 1000 });
    wheel(100, { timeStamp: 1500 });
    wheel(100, { timeStamp: 5000, shiftKey: true });
    // The vertical pans add up to 0.5 + 0.5 + 100 = 101 px, and Shift turns the last 100 sideways;
    // dividing by the scale gives millimetres.
    expect(sheetPointAt(pointer)).toEqual({
      x: expect.closeTo(before.x + 100 / scale),
      y: expect.closeTo(before.y + 101 / scale),
    });
    expect(onNotify).toHaveBeenCalledOnce();

    // However large the delta, zooming in ends at 80 px per mm.
    wheel(-1e6, { ctrlKey: true });
    expect(scale).toBe(80);
  });

  // The deltas are 100 divided by the scaling, with the small error of single precision, so a
  // fraction alone must not mark a trackpad.
  it.each([
    [1, 100],
    [1.25, 80],
    [1.5, 66.66666793823242],
    [2.25, 44.44444274902344],
  ])("is a mouse's at a display scaling of %d, where a notch has %d px", (scaling, deltaY) => {
    vi.stubGlobal("devicePixelRatio", scaling);
    const { view, wheel, s, onNotify } = openCanvas();
    let scale = s;
    view.onZoom = (next) => (scale = next);
    wheel(deltaY);
    expect(scale).toBeLessThan(s);
    expect(onNotify).not.toHaveBeenCalled();
  });
});
