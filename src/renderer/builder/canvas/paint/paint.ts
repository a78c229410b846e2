/*
 * Paints the canvas in two passes, with the table and paper below the artwork and the marks and
 * controls above it. The upper pass starts in millimetres and then returns to pixels, so text and
 * knobs keep their size at every zoom.
 */
import { isRtl } from "#pattern/strings/lookup.ts";
import { paintFrameOutlines, paintGhostKnobs, paintShownFrame } from "#ui/builder/canvas/paint/frames.ts";
import { paintBadges, paintItems } from "#ui/builder/canvas/paint/items.ts";
import { paintLabels } from "#ui/builder/canvas/paint/labels.ts";
import type { TableColours } from "#ui/builder/canvas/paint/palette.ts";
import { paintOverflow, paintPaper, paintSheetHandles } from "#ui/builder/canvas/paint/paper.ts";
import type { Context } from "#ui/builder/canvas/paint/pen.ts";
import { drawRulers } from "#ui/builder/canvas/paint/rulers.ts";
import { paintTip } from "#ui/builder/canvas/paint/tips.ts";
import type { LockBox, ViewState } from "#ui/builder/canvas/view-state.ts";

/** Paints what lies under the artwork. */
export function paintTable(context: Context, state: ViewState, colours: TableColours): void {
  const { scene, viewport } = state;
  context.fillStyle = colours.backdrop;
  context.fillRect(0, 0, viewport.size.width + 1, viewport.size.height + 1);
  if (scene) paintPaper({ context, state, scene, view: viewport.view });
}

/** Paints what lies over the artwork, from the bottom up. Returns where the padlock buttons are. */
export function paintOverlays(context: Context, state: ViewState, colours: TableColours): LockBox[] {
  const { scene, viewport } = state;
  // Without a scene there is nothing to click, so the list of padlocks is empty.
  if (!scene) return [];
  const { view } = viewport;
  const painting = { context, state, scene, view };
  // Set outside the save below, so these settings also hold for the pixel part.
  Object.assign(context, { direction: isRtl() ? "rtl" : "ltr", textBaseline: "middle", miterLimit: 4 });

  context.save();
  // Multiplies the current transform instead of replacing it, so a scale set by the caller stays
  // in force.
  context.transform(view.s, 0, 0, view.s, view.ox, view.oy);
  paintOverflow(painting);
  const badges = paintItems(painting);
  paintFrameOutlines(painting);
  context.restore();

  paintLabels(painting);
  paintBadges(painting, badges);
  paintGhostKnobs(painting);
  // The array is evaluated in order, so the sheet's handles are painted over those of the piece.
  const padlocks = [paintShownFrame(painting), paintSheetHandles(painting, colours)];
  paintTip(painting);
  drawRulers(painting, colours);
  return padlocks.filter((padlock) => padlock !== undefined);
}
