/*
 * Lays out the back of the garment on the sheet draft: outline, neck trim, hem, side columns,
 * centre column, spot motifs and the frame for editing. `addBack` measures first and then works
 * inward, because each step needs the room that earlier ones left: the trim narrows the side
 * columns, the hem sets where they end, and what remains is the field. The helpers for the trim
 * and the columns append to the draft and return the space they really took, which may be less
 * than the parameters ask for.
 */
import { offsetExact } from "#pattern/geometry/offsets.ts";
import type { Point, Rect } from "#pattern/geometry/point.ts";
import { addBackSpots } from "#pattern/template/back-spots.ts";
import { bandLanes, hemHasTeeth, hemLaneSet } from "#pattern/template/bands.ts";
import type { Frame } from "#pattern/template/built-geometry.ts";
import {
  cornersOf,
  handle,
  isOn,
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
import { FRAME_LABELS } from "#pattern/template/labels.ts";
import type { CompleteParams } from "#pattern/template/params.ts";
import { addTeeth } from "#pattern/template/teeth.ts";

interface Back {
  readonly outer: Rect;
  readonly centreX: number;
  /**
   * Already limited by the size of the back, so these can be smaller than the parameters. Later
   * steps must use them instead.
   */
  readonly neck: { readonly width: number; readonly depth: number; readonly round: boolean };
  /** From the opening's right top corner down and round to its left one. */
  readonly neckLine: readonly Point[];
  /**
   * Shared by the neck trim and the side columns. The hem has a lane set of its own.
   */
  readonly lanes: LaneSet;
}

/** Distances from the side edge. */
interface SideColumns {
  /**
   * Where the first column begins. The right side mirrors the left, so one pair of distances
   * serves both.
   */
  readonly start: number;
  readonly end: number;
}

const ROUND_NECK_SEGMENTS = 10;

/** Appends the back and returns its bottom. */
export function addBack(draft: SheetDraft, params: CompleteParams, left: number, top: number): number {
  const back = measureBack(params, left, top);
  const { outer, neck } = back;
  const right = left + outer.w;
  const bottom = top + outer.h;
  // Runs from the left top corner to the right and round. `neckLine` goes from right to left, so
  // it is reversed to keep the outline from crossing itself.
  const outline = [
    point(left, top),
    ...back.neckLine.toReversed(),
    point(right, top),
    point(right, bottom),
    point(left, bottom),
  ];
  draft.parts.push({ id: "back", label: "Back (pusht)", outline: [outline] });

  // The trim has to be placed before the side columns, whose room shrinks by its thickness.
  const trim = isOn(params.backNeckTrim) ? addNeckTrim(draft, back) : 0;
  const hemLanes = backHemLanes(params, outer.h - neck.depth);
  const hemTop = bottom - stack(hemLanes);
  const columns = isOn(params.backSideColumns) ? addSideColumns(draft, params, back, trim, hemTop) : undefined;
  const sideInset = columns?.end ?? 0;

  // The teeth stand on the hem's upper edge, between the side columns, while the hem lanes run the
  // full width. With a width of 400 and columns ending at 40, the base is 320 long.
  const teethBase = { x: left + sideInset, y: hemTop, length: outer.w - 2 * sideInset };
  const teethNames = { partId: "back", idPrefix: "back", capsLabel: "Back hem caps", peaksLabel: "Back hem peaks" };
  const hasTeeth = hemLanes.count > 0 && hemHasTeeth(params) && teethBase.length > 20;
  const teethHeight = hasTeeth ? addTeeth(draft, params, teethBase, teethNames) : 0;
  draft.lanes.push(
    ...bandLanes("back", "back.hem", "Back hem", { x: left, top: hemTop, length: outer.w, lanes: hemLanes }),
  );

  const padding = params.backPadding;
  const free = {
    left: left + sideInset + padding,
    right: right - sideInset - padding,
    bottom: hemTop - teethHeight - padding,
  };
  // The field starts below the neck and its trim. It can be null on a small back, and then there
  // is no centre column.
  const fieldTop = top + neck.depth + trim + padding;
  const field = spaceBetween(free.left, fieldTop, free.right, free.bottom, 8);
  const columnWidth =
    field && isOn(params.backCentre) ? addCentreColumn(draft, params, back.centreX, field) : undefined;
  if (isOn(params.backButi)) {
    // The clearance equals the gap between the opening and the field, so motifs on the shoulders
    // keep the same distance from the neck.
    addBackSpots(draft, params, {
      top,
      centreX: back.centreX,
      neck: { ...neck, clearance: trim + padding },
      panel: spaceBetween(free.left, top + padding, free.right, free.bottom, 8),
      field,
      columnWidth,
    });
  }
  // Comes last, since the frame shows the final field and offers column handles only if columns
  // were placed.
  draft.frames.push(backFrame(back, field, columns));
  return bottom;
}

function measureBack(params: CompleteParams, left: number, top: number): Back {
  const outer = { x: left, y: top, w: params.backWidth, h: params.backLength };
  const centreX = left + outer.w / 2;
  // Leaves at least 30 on each side of the opening: a back 400 wide allows a neck of 340 at most.
  // The depth is held to 0.3 of the length in the same way, 150 for a length of 500.
  const width = Math.min(params.backNeckWidth, outer.w - 60);
  const depth = Math.min(params.backNeckDepth, 0.3 * outer.h);
  const round = isOn(params.backNeckShape);
  const half = width / 2;
  const neckLine = round
    ? Array.from({ length: ROUND_NECK_SEGMENTS + 1 }, (_, index) => {
        // Half an ellipse in steps of 18 degrees: index 0 is the right top corner, 5 the deepest
        // point and 10 the left top corner. Since y grows downward, a positive sine goes down into
        // the back.
        const angle = (Math.PI * index) / ROUND_NECK_SEGMENTS;
        return point(centreX + half * Math.cos(angle), top + depth * Math.sin(angle));
      })
    : [
        point(centreX + half, top),
        point(centreX + half, top + depth),
        point(centreX - half, top + depth),
        point(centreX - half, top),
      ];
  return { outer, centreX, neck: { width, depth, round }, neckLine, lanes: laneSetOf(params, "back") };
}

/** Returns the thickness of the lanes that had room. */
function addNeckTrim(draft: SheetDraft, { outer, neck, neckLine, lanes }: Back): number {
  // The width of one shoulder less 4. With an outer width of 400 and a neck of 200, the trim may
  // take 96.
  const room = (outer.w - neck.width) / 2 - 4;
  let placed = 0;
  for (let number = 1; number <= lanes.count; number++) {
    const path = offsetExact(neckLine, laneCentre(lanes, number));
    if (!path || stack(lanes, number) > room) break;
    // A short back ends before its width does.
    if (path.some(({ y }) => y + lanes.width / 2 > outer.y + outer.h)) break;
    // The lane is open because the neck line ends at the top edge on both sides. Only a round neck
    // marks its points as smooth.
    draft.lanes.push({
      ...numberedLane("back.neck", "Back neck trim", "ring", number),
      partId: "back",
      path,
      closed: false,
      width: lanes.width,
      outward: "right",
      capY: outer.y,
      ...(neck.round && { smooth: path.map(() => true) }),
    });
    // Set only once the lane is in the draft, so the returned thickness counts no lane that failed
    // a test above.
    placed = number;
  }
  return stack(lanes, placed);
}

/** The back has its band even where the front has no hem. A short back loses the lanes that would reach its neck. */
function backHemLanes(params: CompleteParams, room: number): LaneSet {
  // `measureBack` caps the neck depth, so the room passed in is at least 0.7 of the back's length.
  const lanes = hemLaneSet(params);
  let count = isOn(params.backHem) ? lanes.count : 0;
  while (stack(lanes, count) > room) count--;
  return { ...lanes, count };
}

/** Returns `undefined` when not one column has room beside the neck trim. */
function addSideColumns(
  draft: SheetDraft,
  params: CompleteParams,
  back: Back,
  trim: number,
  hemTop: number,
): SideColumns | undefined {
  const { outer, centreX, lanes } = back;
  const room = (outer.w - back.neck.width) / 2 - trim - 4;
  // Pulls the inset in until one lane fits. With a room of 66 and lanes 20 wide, an inset of 50
  // becomes 46. If the room is narrower than a lane, the start is 0 and the loop places nothing.
  const start = Math.max(0, Math.min(params.backSideInset, room - lanes.width));
  const shared = { partId: "back", closed: false, width: lanes.width, outward: "left" } as const;
  let placed = 0;
  // The first column may have been pushed to the very end of the room: a rounding error must not drop it.
  for (let number = 1; number <= lanes.count && start + stack(lanes, number) <= room + 1e-9; number++) {
    const x = outer.x + start + laneCentre(lanes, number);
    // Reflects x in the centre line: with the centre at 200, 56 becomes 344. The two paths run in
    // opposite directions, so that the same `outward` side is mirrored too.
    const mirrored = 2 * centreX - x;
    draft.lanes.push(
      {
        ...numberedLane("back.side.L", "Back side column, left", "band", number),
        ...shared,
        path: [point(x, outer.y), point(x, hemTop)],
      },
      {
        ...numberedLane("back.side.R", "Back side column, right", "band", number),
        ...shared,
        path: [point(mirrored, hemTop), point(mirrored, outer.y)],
      },
    );
    placed = number;
  }
  return placed > 0 ? { start, end: start + stack(lanes, placed) } : undefined;
}

/** Returns the column's width. */
function addCentreColumn(draft: SheetDraft, params: CompleteParams, centreX: number, field: Rect): number {
  // The field's limit is applied last and wins over the minimum of 24. A motif size of 30 asks for
  // 42, but a field 120 wide allows 36, and one 60 wide only 18.
  const width = Math.min(Math.max(1.4 * params.butiSize, 24), 0.3 * field.w);
  draft.fills.push({
    id: "back.centre",
    partId: "back",
    label: "Back centre column",
    area: cornersOf({ ...field, x: centreX - width / 2, w: width }),
    mode: "column",
    motifSize: 0.9 * width,
    gap: Math.max(6, 0.4 * width),
    linkGroup: "pocket-fill",
  });
  return width;
}

function backFrame({ outer, centreX, neck, lanes }: Back, field: Rect | null, columns: SideColumns | undefined): Frame {
  const { x, y, w, h } = outer;
  // The neck width handle has 2 as its last argument because the opening grows both ways from the
  // centre: moving one edge by 1 changes the width by 2. The outer width grows from a fixed left
  // edge, hence 1.
  const handles = [
    handle("back.w", "Width", "x", point(x + w, y + h / 2), "backWidth", 1),
    handle("back.h", "Height", "y", point(centreX, y + h), "backLength", 1),
    handle("back.neckw", "Neck width", "x", point(centreX + neck.width / 2, y + neck.depth / 2), "backNeckWidth", 2),
    handle("back.neckd", "Neck depth", "y", point(centreX, y + neck.depth), "backNeckDepth", 1),
  ];
  if (columns) {
    // The two handles sit at different heights so that they stay apart even when the lanes are
    // narrow.
    handles.push(
      handle("back.lane", "Lane width", "x", point(x + columns.start + lanes.width, y + 0.45 * h), "backLaneWidth", 1),
      handle("back.sideinset", "Side column position", "x", point(x + columns.start, y + 0.6 * h), "backSideInset", 1),
    );
  }
  const dimensions = [
    sideDimension(outer, "bottom", 12, "Outer width"),
    sideDimension(outer, "right", 12, "Outer height"),
  ];
  if (field)
    dimensions.push(sideDimension(field, "top", -8, "Working space"), sideDimension(field, "left", 8, "Working space"));
  return { id: "back", label: FRAME_LABELS.back, partIds: ["back"], outer, inner: field, handles, dimensions };
}
