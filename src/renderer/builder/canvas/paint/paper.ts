/*
 * Draws the paper under the artwork and, above it, the warning for content that does not fit and
 * the controls of the sheet. Paper and controls are placed in pixels, but the overflow tint
 * expects the context to be in millimetres already. `sheetOverhang` steers all three: it adds a
 * light ground below the paper, switches the tint on and colours the label of a drag.
 */
import { t } from "#pattern/strings/lookup.ts";
import { SHEET_LOCK } from "#pattern/template/locks.ts";
import { sheetOverhang } from "#pattern/template/overhang.ts";
import { hexA, TEAL, WARN } from "#ui/builder/canvas/constants.ts";
import { sheetHandlesOf } from "#ui/builder/canvas/handles.ts";
import { isSheetActive } from "#ui/builder/canvas/hit-testing.ts";
import { besideDrag } from "#ui/builder/canvas/paint/frames.ts";
import { DARK, LIGHT_BACKDROP, LOCKED, type TableColours } from "#ui/builder/canvas/paint/palette.ts";
import { boxAround, DASHED, type Painting, paintPath, rectPath } from "#ui/builder/canvas/paint/pen.ts";
import { pill, sizeVars, solidPill } from "#ui/builder/canvas/paint/pills.ts";
import { drawDimension, drawKnob, lockButton } from "#ui/builder/canvas/paint/symbols.ts";
import type { LockBox } from "#ui/builder/canvas/view-state.ts";
import { clamp, toScreen } from "#ui/builder/canvas/view-transform.ts";

const DIMENSION_GAP_PX = 16;
/** Farther than the paper's shadow reaches. */
const BEYOND_CANVAS_PX = 64;

export function paintPaper({ context, view, scene, state }: Painting): void {
  const { sheet, content } = scene.data.built;
  const { size } = state.viewport;
  // Clipped to the canvas, because at the greatest zoom the paper and its shadow are hundreds of thousands of pixels
  // long.
  const fillFromOrigin = ({ width, height }: typeof size) => {
    // On a canvas 800 px wide, an edge at 5000 px is cut to 864 px, where neither it nor its
    // shadow can be seen. Paper wholly to one side ends up with no width.
    const [left, right] = [0, width].map((x) => cut(view.ox + x * view.s, size.width)) as [number, number];
    const [top, bottom] = [0, height].map((y) => cut(view.oy + y * view.s, size.height)) as [number, number];
    context.fillRect(left, top, right - left, bottom - top);
  };
  context.save();
  // Black ink beyond the paper's edge would be lost on a dark table.
  context.fillStyle = LIGHT_BACKDROP;
  // Goes before the paper, which then covers all but the part that sticks out.
  if (sheetOverhang(scene.data)) fillFromOrigin(content);
  // The shadow is set after the light ground is filled, so the paper alone casts one.
  Object.assign(context, { fillStyle: "#fff", shadowColor: "rgba(20,30,40,.22)", shadowBlur: 18, shadowOffsetY: 4 });
  fillFromOrigin(sheet);
  context.restore();
}

/** Tints what does not fit on a fixed sheet, in millimetres. */
export function paintOverflow({ context, view, scene }: Painting): void {
  if (!sheetOverhang(scene.data)) return;
  const { width, height } = scene.data.built.sheet;
  const { content } = scene.data.built;
  const beyond = new Path2D();
  // Content of 220 × 310 mm on a sheet of 200 × 300 mm gives strips of 20 × 310 and 220 × 10. They
  // overlap in the corner, but share one path and are filled once, so the corner is no darker.
  if (content.width > width) beyond.rect(width, 0, content.width - width, Math.max(height, content.height));
  if (content.height > height) beyond.rect(0, height, Math.max(width, content.width), content.height - height);
  paintPath(context, beyond, { fill: hexA(WARN, 0.16) });
  paintPath(context, rectPath({ x: 0, y: 0, w: width, h: height }), { edge: WARN, width: 1.25, dash: DASHED }, view.s);
}

/** The sheet's name, padlock, sizes and handles, while the whole set is selected. Returns the padlock. */
export function paintSheetHandles(painting: Painting, colours: TableColours): LockBox | undefined {
  const { context, view, scene, state } = painting;
  if (!isSheetActive(state)) return undefined;
  const {
    built: { sheet },
    unit,
  } = scene.data;
  const locked = scene.isLocked(SHEET_LOCK);
  // A locked sheet offers no handles, and thus reserves no boxes for them either.
  const handles = locked ? [] : sheetHandlesOf(sheet);
  // The name has a fixed place above the sheet's origin. It does not dodge anything; the
  // dimensions are given its box instead.
  const name = pill(context, t("lock.sheetName"), { x: view.ox, y: view.oy - 14 }, solidPill(locked ? LOCKED : TEAL));
  const padlock = lockButton(context, name, locked);
  const placed = [name, padlock, ...handles.map(({ at }) => boxAround(toScreen(view, at), 24))];

  const to = { x: sheet.width, y: sheet.height };
  // Turned into millimetres so that the gap looks the same at every zoom: at 2 px per mm it is 8
  // mm.
  const gap = DIMENSION_GAP_PX / view.s;
  for (const dimension of [
    { from: { x: 0, y: sheet.height }, to, offset: gap, label: t("stage.sheetW") },
    { from: { x: sheet.width, y: 0 }, to, offset: -gap, label: t("stage.sheetH") },
  ]) {
    drawDimension(painting, dimension, placed, colours.accent);
  }

  const drag = state.gesture?.sheetDrag;
  for (const { id, at } of handles) {
    // The dragged handle stays active even when the pointer is no longer over it.
    const unlessDragged = id === state.hover.sheetHandleId ? "hover" : "idle";
    drawKnob(context, toScreen(view, at), id === drag?.handleId ? "active" : unlessDragged);
  }
  if (drag && state.cursor) {
    const text = t("stage.sheetDrag", sizeVars(drag, unit));
    // The label takes the warning colour as soon as the size reached leaves content overhanging.
    pill(context, text, besideDrag(state.cursor), solidPill(sheetOverhang(scene.data) ? WARN : DARK));
  }
  return { id: SHEET_LOCK, box: padlock };
}

/**
 * Leaves a position within the canvas as it is, and holds others at most 64 px outside.
 */
const cut = (position: number, extent: number): number => clamp(position, -BEYOND_CANVAS_PX, extent + BEYOND_CANVAS_PX);
