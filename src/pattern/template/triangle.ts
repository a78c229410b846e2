import type { Point } from "#pattern/geometry/point.ts";
import {
  handle,
  laneCentre,
  laneSetOf,
  numberedLane,
  point,
  type SheetDraft,
  sideDimension,
  stack,
} from "#pattern/template/drafting.ts";
import { FRAME_LABELS } from "#pattern/template/labels.ts";
import type { CompleteParams } from "#pattern/template/params.ts";
import { capHeightOf } from "#pattern/template/pocket-inset.ts";

/** Appends the pocket's cap as a piece of its own, and returns its outline. */
export function addTriangle(draft: SheetDraft, params: CompleteParams, centreX: number, apex: number): Point[] {
  const lanes = laneSetOf(params, "pendul");
  const halfWidth = params.pendulWidth / 2;
  const height = capHeightOf(params);
  const base = apex + height;
  const slope = halfWidth / height;
  const sine = halfWidth / Math.hypot(halfWidth, height);
  /** Where two lines meet that run this far inside the slanted sides. */
  const apexInside = (distance: number) => apex + distance / sine;

  const outline = [point(centreX - halfWidth, base), point(centreX, apex), point(centreX + halfWidth, base)];
  draft.parts.push({ id: "tikon", label: "Triangle piece (tikon)", outline: [outline] });

  let placed = 0;
  for (let number = 1; number <= lanes.count; number++) {
    const distance = laneCentre(lanes, number);
    if (apexInside(distance + lanes.width / 2) > base - 2) break;
    const top = apexInside(distance);
    const reach = (base - top) * slope;
    draft.lanes.push({
      ...numberedLane("tikon", "Triangle (tikon)", "ring", number),
      partId: "tikon",
      path: [point(centreX - reach, base), point(centreX, top), point(centreX + reach, base)],
      closed: false,
      width: lanes.width,
      outward: "left",
      capY: base,
    });
    placed = number;
  }

  // The working space is the largest upright rectangle under the innermost lane.
  const innerHeight = base - apexInside(stack(lanes, placed) + params.pendulPadding);
  const innerWidth = innerHeight * slope;
  const inner =
    innerHeight > 6
      ? { x: centreX - innerWidth / 2, y: base - innerHeight / 2, w: innerWidth, h: innerHeight / 2 }
      : null;
  const outer = { x: centreX - halfWidth, y: apex, w: 2 * halfWidth, h: height };
  draft.frames.push({
    id: "tikon",
    label: FRAME_LABELS.tikon,
    partIds: ["tikon"],
    outer,
    inner,
    handles: [handle("tikon.h", "Cap height", "y", point(centreX, apex), "pocketCap", -1)],
    dimensions: [
      sideDimension(outer, "bottom", 12, "Outer width"),
      sideDimension(outer, "right", 12, "Outer height"),
      ...(inner ? [sideDimension(inner, "bottom", -8, "Working space")] : []),
    ],
  });
  return outline;
}
