import { frameAt, hitItem, inRect, pointInPoly } from "#pattern/design/hit-tests.ts";
import type { SheetItem } from "#pattern/design/sheet-items.ts";
import { distance, type Point } from "#pattern/geometry/point.ts";
import type { Frame, Handle } from "#pattern/template/built-geometry.ts";
import { SHEET_LOCK } from "#pattern/template/locks.ts";
import { POCKET_INSET } from "#pattern/template/pocket-inset.ts";
import { HANDLE_HIT, TOUCH_HIT } from "#ui/builder/canvas/constants.ts";
import { type SheetHandle, sheetHandlesOf } from "#ui/builder/canvas/handles.ts";
import type { ViewState } from "#ui/builder/canvas/view-state.ts";
import { toScreen, toSheet, type ViewTransform } from "#ui/builder/canvas/view-transform.ts";

/* What lies under a point of the canvas. Points and distances are in pixels. */

const ITEM_HIT = 4;

interface Hit {
  readonly item?: SheetItem;
  readonly frame?: Frame;
}

export interface Knob {
  readonly frame: Frame;
  readonly handle: Handle;
}

export const lockAt = ({ lockBoxes }: ViewState, point: Point): string | undefined =>
  lockBoxes.find(({ box }) => inRect(point, box))?.id;

/** The hovered piece counts too, so that its knobs can be dragged without selecting it first. */
export function knobAt({ scene, readOnly, hover, viewport }: ViewState, point: Point, touch = false): Knob | undefined {
  if (!scene || readOnly) return undefined;
  for (const frame of [scene.activeFrame, scene.frame(hover.frameId)]) {
    if (!frame || scene.isLocked(frame.id)) continue;
    const handle = nearest(frame.handles, viewport.view, point, touch);
    if (handle) return { frame, handle };
  }
  return undefined;
}

/** Whether the sheet shows its name, padlock and sizes. It has handles only if it is not locked as well. */
export const isSheetActive = ({ scene, readOnly, events }: ViewState): boolean =>
  !readOnly && events.sheetDrag !== undefined && scene?.wholeSetSelected === true;

export function sheetHandleAt(state: ViewState, point: Point, touch = false): SheetHandle | undefined {
  const { scene, viewport } = state;
  if (!scene || !isSheetActive(state) || scene.isLocked(SHEET_LOCK)) return undefined;
  return nearest(sheetHandlesOf(scene.data.built.sheet), viewport.view, point, touch);
}

export function hitAt({ scene, viewport }: ViewState, point: Point): Hit {
  if (!scene) return {};
  const { cuts, frames } = scene.data.built;
  const onSheet = toSheet(viewport.view, point);
  const covered = cuts.filter(({ hole }) => pointInPoly(onSheet, hole)).flatMap(({ partIds }) => partIds);
  const uncovered = scene.items.filter(({ partId }) => !covered.includes(partId));
  const item = hitItem(uncovered, onSheet, ITEM_HIT / viewport.view.s);
  if (item) return { item, frame: scene.frameOf(item) };
  const holdsPoint = (frame: Frame) => {
    const outline = cuts.length > 0 ? scene.pocketOutline(frame) : undefined;
    return !outline || pointInPoly(onSheet, outline);
  };
  return { frame: frameAt(frames, onSheet, holdsPoint) };
}

/** What a click selects: first the piece, then what is inside it. `direct` skips the piece. */
export function targetAt(state: ViewState, point: Point, direct: boolean): Hit {
  const hit = hitAt(state, point);
  const { scene } = state;
  if (!scene || !hit.frame) return hit;
  const reachesItem = direct || scene.data.pickMode || scene.data.selectedLaneId || hit.frame === scene.activeFrame;
  return reachesItem ? hit : { frame: hit.frame };
}

/** The pocket or its triangle, with the handle that slides them. */
export function pocketBodyAt(state: ViewState, point: Point, modified: boolean, touch = false): Knob | undefined {
  const { scene, viewport } = state;
  if (!scene || state.readOnly || modified || scene.data.pickMode || state.tool === "hand") return undefined;
  const handle = scene.frame("pendul")?.handles.find(({ paramKey }) => paramKey === POCKET_INSET);
  const { item, frame } = hitAt(state, point);
  const outline = frame && scene.pocketOutline(frame);
  if (!handle || !frame || !outline || !pointInPoly(toSheet(viewport.view, point), outline)) return undefined;
  // A finger on a piece that is not active pans, and the lanes of the active piece keep their own press.
  const isOtherPress = frame === scene.activeFrame ? item?.kind === "lane" : touch;
  return isOtherPress ? undefined : { frame, handle };
}

/** Returns the nearest one. On a tie the last wins, because it is painted on top. */
function nearest<Placed extends { readonly at: Point }>(
  handles: readonly Placed[],
  view: ViewTransform,
  point: Point,
  touch: boolean,
): Placed | undefined {
  let found: Placed | undefined;
  let reach: number = touch ? TOUCH_HIT : HANDLE_HIT;
  for (const handle of handles) {
    const away = distance(toScreen(view, handle.at), point);
    if (away <= reach) [found, reach] = [handle, away];
  }
  return found;
}
