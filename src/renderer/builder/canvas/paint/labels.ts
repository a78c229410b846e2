/*
 * Writes the names and hints of the items over the artwork, in pixels. Filled areas take one path,
 * with a boxed summary for the selected or hovered one, while lanes and stamps take another with
 * plain text. Both give up when the anchor is out of view. The text is centred vertically only if
 * the caller has set the context's baseline to the middle.
 */
import { laneMid } from "#pattern/design/hit-tests.ts";
import type { SheetItem } from "#pattern/design/sheet-items.ts";
import type { Point } from "#pattern/geometry/point.ts";
import { polyBox } from "#pattern/geometry/polygons.ts";
import { t } from "#pattern/strings/lookup.ts";
import { linkedWithSelection } from "#ui/builder/canvas/paint/items.ts";
import { accent, DARK, font, LABEL, LINKED_LABEL, white } from "#ui/builder/canvas/paint/palette.ts";
import type { Context, Painting } from "#ui/builder/canvas/paint/pen.ts";
import { joinParts, pill } from "#ui/builder/canvas/paint/pills.ts";
import { isInView, toScreen } from "#ui/builder/canvas/view-transform.ts";
import { fillSummary } from "#ui/builder/fill-summary.ts";

const MIN_LANE_PX = 16;
const MIN_AREA_PX = 18;
/**
 * The hint to drop a motif is longer than a name, so it asks for more room than `MIN_AREA_PX`.
 */
const ROOMY_AREA_PX = { w: 84, h: 34 };

export function paintLabels(painting: Painting): void {
  const linked = linkedWithSelection(painting.scene);
  for (const item of painting.scene.items) {
    if (item.kind === "fill") labelArea(painting, item, linked.includes(item));
    else labelLaneOrStamp(painting, item, linked.includes(item));
  }
}

function labelArea(painting: Painting, item: SheetItem & { kind: "fill" }, linked: boolean): void {
  const { context, view, scene, state } = painting;
  const box = polyBox(item.fill.area);
  const [w, h] = [box.w * view.s, box.h * view.s];
  const centre = toScreen(view, { x: box.ax, y: box.y0 + box.h / 2 });
  // Holds for the selected area too: zoomed out far enough, even that one loses its label.
  if (w < MIN_AREA_PX || h < MIN_AREA_PX || !isInView(centre, state.viewport.size)) return;

  const selected = item === scene.selectedItem;
  if (selected || item.id === state.hover.itemId) {
    pill(context, joinParts(item.label, fillSummary(item.fill, scene.tileOf(item))), centre, {
      align: "center",
      bold: true,
      background: white(0.92),
      ...(selected ? { colour: LABEL, border: accent(0.5) } : { colour: DARK }),
    });
  } else if (linked) {
    centredText(context, item.label, centre, LINKED_LABEL, true);
  } else if (scene.isEmpty(item) && w > ROOMY_AREA_PX.w && h > ROOMY_AREA_PX.h) {
    centredText(context, t("stage.dropMotif"), centre, "rgba(34,47,138,.62)", false);
  }
}

function labelLaneOrStamp(painting: Painting, item: Exclude<SheetItem, { kind: "fill" }>, linked: boolean): void {
  const { context, view, scene, state } = painting;
  const isWideLane = item.kind === "lane" && item.lane.width * view.s >= MIN_LANE_PX;
  // The selected item passes at any size. Otherwise a lane must be wide enough, so one of 5 mm at
  // 3 px per mm is 15 px and stays bare, and a stamp gets no name at all.
  if (item !== scene.selectedItem && !(isWideLane && (linked || scene.isEmpty(item)))) return;
  // A stamp without centres has no anchor and is skipped below.
  const anchor = item.kind === "lane" ? laneMid(item.lane) : item.stamp.at[0];
  const at = anchor && toScreen(view, anchor);
  if (at && isInView(at, state.viewport.size))
    centredText(context, item.label, at, linked ? LINKED_LABEL : LABEL, true);
}

function centredText(context: Context, text: string, { x, y }: Point, colour: string, halo: boolean): void {
  context.save();
  Object.assign(context, { font: font(600), textAlign: "center", fillStyle: colour });
  Object.assign(context, { strokeStyle: white(0.92), lineWidth: 3, lineJoin: "round" });
  // The halo goes first, so the letters cover its inner half and about 1.5 px remains around them.
  if (halo) context.strokeText(text, x, y);
  context.fillText(text, x, y);
  context.restore();
}
