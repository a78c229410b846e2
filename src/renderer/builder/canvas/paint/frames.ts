/*
 * Draws the outlines, knobs, labels and padlock of the pieces of the template, for the active
 * piece and for the one under the pointer. Outlines are painted in millimetres under a scaled
 * context, while knobs and labels are placed in pixels through `toScreen`, so the two kinds cannot
 * share one transform. For the active piece, a list of occupied boxes is handed from step to step,
 * so each label can keep clear of what was placed before it. During a drag the piece is looked up
 * afresh by its id, since the gesture keeps the state from the press.
 */
import type { Point, Rect } from "#pattern/geometry/point.ts";
import { t } from "#pattern/strings/lookup.ts";
import type { Frame, Handle } from "#pattern/template/built-geometry.ts";
import { effectivePocketInset, POCKET_INSET } from "#pattern/template/pocket-inset.ts";
import { polyPath } from "#ui/builder/canvas/art-paths.ts";
import { TEAL } from "#ui/builder/canvas/constants.ts";
import type { HandleDrag } from "#ui/builder/canvas/gestures/gesture.ts";
import { accent, DARK, LABEL, LOCKED, white } from "#ui/builder/canvas/paint/palette.ts";
import {
  boxAround,
  centreOf,
  DASHED,
  offset,
  type Painting,
  paintPath,
  rectPath,
} from "#ui/builder/canvas/paint/pen.ts";
import { pill, pillAvoid, sizeVars, solidPill } from "#ui/builder/canvas/paint/pills.ts";
import { drawDimension, drawKnob, lockButton } from "#ui/builder/canvas/paint/symbols.ts";
import type { Scene } from "#ui/builder/canvas/scene.ts";
import { isCount } from "#ui/builder/canvas/snapping.ts";
import type { LockBox } from "#ui/builder/canvas/view-state.ts";
import { toScreen } from "#ui/builder/canvas/view-transform.ts";
import { formatLen } from "#ui/builder/units.ts";

/**
 * The workspace must exceed both measures on screen to get its label: at 2 px per mm, one of 80 ×
 * 40 mm is 160 px wide and stays unlabelled.
 */
const MIN_WORKSPACE_PX = { w: 170, h: 50 };
/**
 * Insets this near to zero read as touching, so 0.004 mm is not reported as a gap or an overlap.
 */
const TOUCHING_MM = 0.005;

/** In millimetres. */
export function paintFrameOutlines(painting: Painting): void {
  const { context, view, scene, state } = painting;
  const ghost = ghostFrameOf(painting);
  // A hovered item gets its own tint, so the outline of the piece gives way to it.
  // `paintGhostKnobs` lacks this condition, so the knobs stay visible.
  if (ghost && !state.hover.itemId) {
    const outline = scene.pocketOutline(ghost);
    const look = { fill: accent(0.07), edge: accent(0.7), width: 1.5, dash: DASHED };
    paintPath(context, outline ? polyPath(outline) : rectPath(ghost.outer), look, view.s);
  }
  if (scene.activeFrame) paintPath(context, rectPath(scene.activeFrame.outer), { edge: TEAL }, view.s);
  const workspace = scene.selectedFrame?.inner;
  if (workspace)
    paintPath(context, rectPath(workspace), { fill: accent(0.05), edge: accent(0.85), dash: DASHED }, view.s);
}

export function paintGhostKnobs(painting: Painting): void {
  const ghost = ghostFrameOf(painting);
  if (ghost) paintKnobs(painting, ghost, "ghost");
}

/** The name, padlock, sizes and knobs of the piece that is being worked on. Returns the padlock. */
export function paintShownFrame(painting: Painting): LockBox | undefined {
  const { context, view, scene, state } = painting;
  const drag = state.gesture?.handleDrag;
  // The drag holds the frame as it was at the press.
  const frame = drag ? scene.frame(drag.frame.id) : scene.activeFrame;
  if (!frame) return undefined;
  const locked = scene.isLocked(frame.id);
  // Knobs claim their places before the labels do. The spread makes a new array, so later pushes
  // leave `state.covered` unchanged.
  const placed = [...state.covered, ...knobsOf(painting, frame).map(({ at }) => boxAround(toScreen(view, at), 28))];

  const nameAt = offset(toScreen(view, frame.outer), 0, -12);
  const name = pillAvoid(context, frame.label, nameAt, solidPill(locked ? LOCKED : TEAL), placed);
  // The padlock hangs on the name: if `pillAvoid` finds no room and returns null, there is no
  // padlock and no box to click either.
  const padlock = name && !drag && !state.readOnly ? lockButton(context, name, locked) : undefined;
  if (padlock) placed.push(padlock);

  // A piece that is active without being selected shows its sizes only while it is dragged.
  if (drag || frame === scene.selectedFrame) paintSizes(painting, frame, placed);
  paintKnobs(painting, frame, "idle");
  if (drag) {
    const at = state.cursor ?? toScreen(view, drag.handle.at);
    pill(context, dragText(scene, drag), besideDrag(at), solidPill(DARK));
  }
  return padlock && { id: frame.id, box: padlock };
}

/**
 * The label starts 16 px to the right of the pointer, with its middle 20 px above it.
 */
export const besideDrag = (pointer: Point): Point => offset(pointer, 16, -20);

/** The piece under the pointer, while it is not the active one and nothing is being dragged. */
function ghostFrameOf({ scene, state }: Painting): Frame | undefined {
  const frame = scene.frame(state.hover.frameId);
  // No gesture counts as a press, so the ghost survives until a gesture enters another mode.
  return frame !== scene.activeFrame && (state.gesture?.mode ?? "press") === "press" ? frame : undefined;
}

/**
 * The reserved boxes and the drawn knobs both come from here, so a locked or read-only piece keeps
 * no space free for knobs it does not show.
 */
const knobsOf = ({ scene, state }: Painting, frame: Frame): readonly Handle[] =>
  state.readOnly || scene.isLocked(frame.id) ? [] : frame.handles;

function paintSizes(painting: Painting, { inner, dimensions }: Frame, placed: Rect[]): void {
  const { context, view, scene } = painting;
  if (inner && inner.w * view.s > MIN_WORKSPACE_PX.w && inner.h * view.s > MIN_WORKSPACE_PX.h) {
    const text = t("stage.workspacePill", sizeVars({ width: inner.w, height: inner.h }, scene.data.unit));
    const style = { align: "center", colour: LABEL, background: white(0.88), border: accent(0.35) } as const;
    pillAvoid(context, text, toScreen(view, centreOf(inner)), style, placed);
  }
  for (const dimension of dimensions) drawDimension(painting, dimension, placed);
}

function paintKnobs(painting: Painting, frame: Frame, resting: "ghost" | "idle"): void {
  const { context, view, state } = painting;
  const knobs = knobsOf(painting, frame);
  const drag = state.gesture?.handleDrag;
  // Compared by id, because the drag's handle belongs to the frame from the press and may be
  // another object than the current one.
  const dragged = knobs.find(({ id }) => drag?.frame.id === frame.id && id === drag.handle.id);
  const hovered = knobs.find(({ id }) => state.hover.frameId === frame.id && id === state.hover.knobId);
  for (const knob of knobs) {
    const unlessDragged = knob === hovered ? "hover" : resting;
    drawKnob(context, toScreen(view, knob.at), knob === dragged ? "active" : unlessDragged, knob.axis);
  }
  // During a drag the label with the value takes the place of this one.
  if (hovered && !drag) pill(context, hovered.label, offset(toScreen(view, hovered.at), 14, -24), solidPill(DARK));
}

function dragText({ data }: Scene, { handle, value }: HandleDrag): string {
  // Counts are shown whole while the dragged value is still fractional: 7.6 reads as 8.
  if (handle.paramKey !== POCKET_INSET) {
    return `${handle.label}  ${isCount(handle.paramKey) ? Math.round(value) : formatLen(value, data.unit)}`;
  }
  // The dragged value overrides the stored one in a copy of the parameters, so the text follows
  // the drag without changing the state.
  const inset = effectivePocketInset({ ...data.state.params, [POCKET_INSET]: value });
  if (Math.abs(inset) <= TOUCHING_MM) return t("stage.insetTouch");
  // The sign chooses the wording and the number is shown without it: an inset of -3 mm reads as a
  // gap of 3 mm.
  return t(inset > 0 ? "stage.insetInto" : "stage.insetGap", { v: formatLen(Math.abs(inset), data.unit) });
}
