/*
 * Chooses one line of text for what lies under the pointer and paints it as a pill beside the
 * cursor. A drop target comes before anything hovered, and hover texts appear only while no
 * gesture runs or a press has not yet become another one. The text functions only look things up
 * in the scene; tip alone paints, and does nothing without a cursor or text.
 */
import type { SheetItem } from "#pattern/design/sheet-items.ts";
import { t } from "#pattern/strings/lookup.ts";
import { tileName } from "#pattern/strings/template-texts.ts";
import { TEAL } from "#ui/builder/canvas/constants.ts";
import { twinsOf } from "#ui/builder/canvas/paint/items.ts";
import { DARK } from "#ui/builder/canvas/paint/palette.ts";
import { offset, type Painting } from "#ui/builder/canvas/paint/pen.ts";
import { joinParts, pill, type PillStyle, solidPill } from "#ui/builder/canvas/paint/pills.ts";
import type { Scene } from "#ui/builder/canvas/scene.ts";
import type { Hover } from "#ui/builder/canvas/view-state.ts";
import { fillSummary } from "#ui/builder/fill-summary.ts";

/** Nearer than this to the right edge, a tip grows to the left. */
const TIP_ROOM_PX = 330;

/** Says beside the pointer what is under it, or what a dragged tile would fill. */
export function paintTip(painting: Painting): void {
  const { scene, state } = painting;
  const target = scene.item(state.drop?.itemId);
  if (target) tip(painting, dropText(scene, target, state.drop?.only ?? false), solidPill(TEAL));
  else if ((state.gesture?.mode ?? "press") === "press") tip(painting, hoverText(scene, state.hover), { colour: DARK });
}

function tip({ context, state }: Painting, text: string, style: PillStyle): void {
  const { cursor, viewport } = state;
  if (!cursor || !text) return;
  // In a viewport 1400 px wide the tip flips to the left once the cursor is past x 1070, where
  // fewer than 330 px remain.
  const nearEdge = viewport.size.width - cursor.x < TIP_ROOM_PX;
  pill(context, text, offset(cursor, nearEdge ? -14 : 14, 22), { ...style, align: nearEdge ? "right" : "left" });
}

function hoverText(scene: Scene, { itemId, frameId, knobId, onPocketBody }: Hover): string {
  const item = scene.item(itemId);
  const frame = scene.frame(frameId);
  const bodyHint = (key: string) => t(frame && scene.isLocked(frame.id) ? "lock.tipLockedBody" : key);
  if (!item) {
    // Over a knob the piece's own tip is left out.
    if (!frame || knobId) return "";
    return joinParts(frame.label, onPocketBody ? bodyHint("stage.tipPocket") : t("stage.tipFrame"));
  }
  // A tile id that the library lacks also gives undefined here, so such an item reads as empty.
  const tile = scene.tileOf(item);
  return joinParts(
    item.label,
    item.kind === "lane" && item.codeField,
    item.kind === "fill" && fillSummary(item.fill, tile),
    tile ? tileName(tile) : t(item.kind === "fill" ? "stage.emptyDropMotif" : "stage.empty"),
    onPocketBody && bodyHint("stage.tipBody"),
  );
}

function dropText(scene: Scene, target: SheetItem, only: boolean): string {
  const { label } = target;
  const n = scene.linkedWith(target).length;
  if (n === 0) return t("stage.dropOn", { label });
  // Whether the drop is for this item only matters just when others are linked to it, hence the
  // earlier return for 0.
  if (!only) return t("stage.dropOnLinked", { label, n });
  return t(twinsOf(scene, target).length > 0 ? "stage.dropOnlyPair" : "stage.dropOnly", { label });
}
