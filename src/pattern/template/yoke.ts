import { offsetClosed, offsetExact } from "#pattern/geometry/offsets.ts";
import { mirrorX } from "#pattern/geometry/placement.ts";
import type { Point, Rect } from "#pattern/geometry/point.ts";
import { rectFits } from "#pattern/geometry/polygons.ts";
import type { Frame } from "#pattern/template/built-geometry.ts";
import { YOKE_FIELD_MODE } from "#pattern/template/choices.ts";
import {
  cornersOf,
  dimension,
  handle,
  laneCentre,
  type LaneSet,
  laneSetOf,
  numberedLane,
  point,
  type SheetDraft,
  sideDimension,
  spaceBetween,
  stack,
} from "#pattern/template/drafting.ts";
import { FRAME_LABELS, MAIN_CODE_FIELD } from "#pattern/template/labels.ts";
import type { CompleteParams } from "#pattern/template/params.ts";

export const YOKE_PART_IDS = ["jeeg-left", "jeeg-right", "jeeg-centre"] as const;

/** The measures of the left half. The right half is its mirror image. */
interface Yoke {
  readonly outer: Rect;
  readonly centreX: number;
  readonly neckWidth: number;
  readonly neckDepth: number;
  readonly neckLeft: number;
  readonly stripLeft: number;
  readonly stripWidth: number;
  /** Clockwise: shoulder tip, the neck's two corners, the centre strip's top and bottom, then the outer corner. */
  readonly outline: readonly Point[];
  /** The outline without the side along the centre strip. */
  readonly laneBase: readonly Point[];
  readonly lanes: LaneSet;
}

const STEPPED = 1;
const MITRED = 2;

export function addYoke(draft: SheetDraft, params: CompleteParams, centreX: number, top: number): void {
  const yoke = measureYoke(params, centreX, top);
  const { outer, outline, neckDepth, stripLeft, stripWidth } = yoke;
  const bottom = top + outer.h;
  const strip = { x: stripLeft, y: top + neckDepth, w: stripWidth, h: outer.h - neckDepth };
  draft.parts.push(
    { id: "jeeg-left", label: "Yoke (jeeg) left half", outline: [outline] },
    { id: "jeeg-right", label: "Yoke (jeeg) right half", outline: [mirrorX(outline, centreX)] },
    { id: "jeeg-centre", label: "Yoke centre strip", outline: [cornersOf(strip)] },
  );

  const rings = addRings(draft, yoke);
  draft.lanes.push({
    id: "jeeg.centre",
    partId: "jeeg-centre",
    label: "Yoke centre strip",
    path: [point(centreX, strip.y + 4), point(centreX, bottom - 4)],
    closed: false,
    width: Math.max(stripWidth - 4, 2),
    outward: "right",
    linkGroup: "centre",
    codeField: MAIN_CODE_FIELD,
  });

  const inset = stack(yoke.lanes, rings) + params.jeegPadding;
  const inner = spaceBetween(outer.x + inset, strip.y + inset, stripLeft - params.jeegPadding, bottom - inset, 4);
  if (inner) addFields(draft, params, yoke, inner, inset);
  addCornerSquares(draft, params, yoke, inset, "lower");
  addCornerSquares(draft, params, yoke, inset, "upper");
  draft.frames.push(yokeFrame(yoke, inner, rings));
}

function measureYoke(params: CompleteParams, centreX: number, top: number): Yoke {
  const outer = { x: centreX - params.jeegWidth / 2, y: top, w: params.jeegWidth, h: params.jeegHeight };
  const stripWidth = Math.min(params.centreWidth, outer.w - 40);
  const neckWidth = Math.min(params.neckWidth, outer.w - stripWidth - 20);
  const neckDepth = Math.min(params.neckDepth, outer.h - 20);
  const neckLeft = centreX - neckWidth / 2;
  const stripLeft = centreX - stripWidth / 2;

  const upperEdge = [
    point(outer.x, top),
    point(neckLeft, top),
    point(neckLeft, top + neckDepth),
    point(stripLeft, top + neckDepth),
  ];
  const lowerEdge = [point(stripLeft, top + outer.h), ...outerCorner(params, outer, stripLeft)];
  return {
    outer,
    centreX,
    neckWidth,
    neckDepth,
    neckLeft,
    stripLeft,
    stripWidth,
    outline: [...upperEdge, ...lowerEdge],
    laneBase: [...upperEdge.toReversed(), ...lowerEdge.toReversed()],
    lanes: laneSetOf(params, "jeeg"),
  };
}

function outerCorner(params: CompleteParams, { x, y, h }: Rect, stripLeft: number): Point[] {
  const size = Math.max(4, Math.min(params.yokeCornerSize, 0.45 * (stripLeft - x), 0.3 * h, 90));
  const step = size / 2;
  const bottom = y + h;
  switch (Math.round(params.yokeCorner)) {
    case STEPPED:
      return [
        point(x + size, bottom),
        point(x + size, bottom - step),
        point(x + step, bottom - step),
        point(x + step, bottom - size),
        point(x, bottom - size),
      ];
    case MITRED:
      return [point(x + size, bottom), point(x, bottom - size)];
    default:
      return [point(x, bottom)];
  }
}

/** Returns how many rings had room. */
function addRings(draft: SheetDraft, { outer, centreX, neckDepth, stripLeft, laneBase, lanes }: Yoke): number {
  let placed = 0;
  for (let number = 1; number <= lanes.count; number++) {
    const path = offsetExact(laneBase, laneCentre(lanes, number));
    const thickness = stack(lanes, number);
    if (!path || outer.x + thickness >= stripLeft - 2 || 2 * thickness >= outer.h - 2) break;
    // Under a deep neck the cloth ends sooner.
    if (thickness > outer.h - neckDepth) break;
    const shared = { closed: false, width: lanes.width };
    draft.lanes.push(
      {
        ...numberedLane("jeeg.L", "Yoke left", "ring", number),
        ...shared,
        partId: "jeeg-left",
        path,
        outward: "right",
      },
      {
        ...numberedLane("jeeg.R", "Yoke right", "ring", number),
        ...shared,
        partId: "jeeg-right",
        path: mirrorX(path, centreX),
        outward: "left",
      },
    );
    placed = number;
  }
  return placed;
}

function addFields(draft: SheetDraft, params: CompleteParams, yoke: Yoke, inner: Rect, inset: number): void {
  const mode = YOKE_FIELD_MODE[Math.round(params.yokeField)];
  if (!mode || inner.w <= 20 || inner.h <= 30) return;
  const motifs = {
    column: { motifSize: Math.min(0.8 * inner.w, 120), gap: 12 },
    grid: { motifSize: Math.min(inner.w / 2.4, 64), gap: 8 },
    allover: { motifSize: Math.min(inner.w / 3.2, 44), gap: 4 },
  }[mode];
  const area = fieldArea(yoke, inset, yoke.stripLeft - params.jeegPadding) ?? cornersOf(inner);
  const shared = { mode, ...motifs, linkGroup: "yoke-fill" };
  draft.fills.push(
    { id: "jeeg.L.field", partId: "jeeg-left", label: "Yoke left field", area, ...shared },
    {
      id: "jeeg.R.field",
      partId: "jeeg-right",
      label: "Yoke right field",
      area: mirrorX(area, yoke.centreX),
      ...shared,
    },
  );
}

/** No ring runs along the centre strip, so on that side the field reaches out to `right`. */
function fieldArea(yoke: Yoke, inset: number, right: number): Point[] | undefined {
  const [shoulder, neckTop, neckBottom, stripTop, stripBottom, ...corner] = offsetClosed(yoke.outline, inset) ?? [];
  if (!shoulder || !neckTop || !neckBottom || !stripTop || !stripBottom || stripTop.x - neckBottom.x <= 4)
    return undefined;
  return [shoulder, neckTop, neckBottom, point(right, stripTop.y), point(right, stripBottom.y), ...corner];
}

function addCornerSquares(
  draft: SheetDraft,
  params: CompleteParams,
  yoke: Yoke,
  inset: number,
  where: "lower" | "upper",
): void {
  const { outer } = yoke;
  const isUpper = where === "upper";
  const left = outer.x + inset;
  const right = isUpper ? yoke.neckLeft - inset : yoke.stripLeft - params.jeegPadding;
  const size = Math.min(isUpper ? params.yokeKudokUpper : params.yokeKudokLower, right - left, outer.h - 2 * inset);
  if (size < 4) return;

  const start = point(left + size / 2, isUpper ? outer.y + inset + size / 2 : outer.y + outer.h - inset - size / 2);
  const centre = slideInside(offsetClosed(yoke.outline, inset), start, size, isUpper ? 1 : -1);
  if (!centre) return;
  const shared = { size, linkGroup: "kudok" };
  draft.stamps.push(
    {
      id: `jeeg.L.kudok.${where}`,
      partId: "jeeg-left",
      label: `Yoke left, ${where} corner square`,
      at: [centre],
      ...shared,
    },
    {
      id: `jeeg.R.kudok.${where}`,
      partId: "jeeg-right",
      label: `Yoke right, ${where} corner square`,
      at: mirrorX([centre], yoke.centreX),
      ...shared,
    },
  );
}

/** Moves a square diagonally, a millimetre at a time, until it is clear of a stepped or mitred corner. */
function slideInside(area: readonly Point[] | null, start: Point, size: number, directionY: 1 | -1): Point | undefined {
  if (!area) return start;
  const half = size / 2 - 0.01;
  for (let travel = 0; travel <= 2 * size; travel++) {
    const centre = point(start.x + travel, start.y + directionY * travel);
    if (rectFits(area, centre.x, centre.y, half, half)) return centre;
  }
  return undefined;
}

function yokeFrame(
  { outer, centreX, neckWidth, neckDepth, stripWidth, lanes }: Yoke,
  inner: Rect | null,
  rings: number,
): Frame {
  const { x, y, w, h } = outer;
  const belowNeck = (share: number) => y + neckDepth + share * (h - neckDepth);
  const handles = [
    handle("jeeg.w", "Width", "x", point(x + w, y + h / 2), "jeegWidth", 2),
    handle("jeeg.h", "Height", "y", point(centreX, y + h), "jeegHeight", 1),
    handle("jeeg.neckw", "Neck width", "x", point(centreX + neckWidth / 2, y + neckDepth / 2), "neckWidth", 2),
    handle("jeeg.neckd", "Neck depth", "y", point(centreX, y + neckDepth), "neckDepth", 1),
    handle("jeeg.centre", "Centre strip width", "x", point(centreX + stripWidth / 2, belowNeck(0.5)), "centreWidth", 2),
    handle("jeeg.lane", "Lane width", "x", point(x + lanes.width, belowNeck(0.7)), "jeegLaneWidth", 1),
  ];
  const dimensions = [
    sideDimension(outer, "top", -14, "Outer width"),
    sideDimension(outer, "left", -14, "Outer height"),
  ];
  if (inner)
    dimensions.push(
      sideDimension(inner, "bottom", 10, "Working space"),
      sideDimension(inner, "left", 10, "Working space"),
    );
  if (rings > 1) {
    const gapStart = x + lanes.width;
    const gapEnd = gapStart + lanes.gap;
    handles.push(handle("jeeg.gap", "Gap between lanes", "x", point(gapEnd, belowNeck(0.3)), "jeegLaneGap", 1));
    if (lanes.gap > 0)
      dimensions.push(dimension(point(gapStart, y + 0.6 * h), point(gapEnd, y + 0.6 * h), 6, "Lane gap"));
  }
  return { id: "jeeg", label: FRAME_LABELS.jeeg, partIds: YOKE_PART_IDS, outer, inner, handles, dimensions };
}
