/*
 * Builds the front pocket: its outline, the lanes that run round it as closed rings, the motifs
 * inside and the frame with handles and dimensions. `addPocket` measures the outline first, then
 * places rings from the edge inward until the room runs out, and the number placed decides where
 * the inside begins. The measured `Pocket` is returned so that neighbouring pieces can be placed
 * against it.
 */
import { offsetClosed } from "#pattern/geometry/offsets.ts";
import type { Point, Rect } from "#pattern/geometry/point.ts";
import type { Fill, Frame } from "#pattern/template/built-geometry.ts";
import { POCKET_FILL_MODE } from "#pattern/template/choices.ts";
import {
  cornersOf,
  dimension,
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
import { capHeightOf, hasMergedCap } from "#pattern/template/pocket-inset.ts";

export interface Pocket {
  readonly outer: Rect;
  readonly centreX: number;
  /** Where the straight sides begin: below a merged cap, else at the top. */
  readonly wallTop: number;
  /** Clockwise. */
  readonly outline: readonly Point[];
  /**
   * One flag for each point of the outline; absent if no corner is rounded.
   */
  readonly smooth?: readonly boolean[];
}

const POINTED = 0;
/**
 * An even number puts a point exactly at the arch's top.
 */
const ARCH_SEGMENTS = 6;

export function addPocket(draft: SheetDraft, params: CompleteParams, centreX: number, top: number): Pocket {
  const pocket = measurePocket(params, centreX, top);
  const lanes = laneSetOf(params, "pendul");
  draft.parts.push({ id: "pendul", label: "Pocket (pendul)", outline: [pocket.outline] });
  const rings = addRings(draft, pocket, lanes);

  // Counts the rings that were placed, not those asked for, so a narrow pocket does not lose space
  // to lanes it lacks.
  const area = offsetClosed(pocket.outline, stack(lanes, rings) + params.pendulPadding);
  const inner = area && spaceBelowCap(area);
  if (area && inner && inner.w > 12 && inner.h > 12) {
    draft.fills.push({
      id: "pendul.fill",
      partId: "pendul",
      label: "Pocket inside",
      area,
      ...motifLayout(params, inner),
      linkGroup: "pocket-fill",
    });
  }
  // Added even without a fill, with `inner` as `null` if there is no working space.
  draft.frames.push(pocketFrame(pocket, lanes, inner, rings));
  return pocket;
}

function measurePocket(params: CompleteParams, centreX: number, top: number): Pocket {
  const halfWidth = params.pendulWidth / 2;
  const outer = { x: centreX - halfWidth, y: top, w: params.pendulWidth, h: params.pendulLength };
  if (!hasMergedCap(params)) return { outer, centreX, wallTop: top, outline: cornersOf(outer) };

  const capHeight = capHeightOf(params);
  const wallTop = top + capHeight;
  const bottomCorners = [point(centreX + halfWidth, top + outer.h), point(outer.x, top + outer.h)];
  if (Math.round(params.pocketShape) === POINTED) {
    const outline = [
      point(centreX, top),
      point(centreX + halfWidth, wallTop),
      ...bottomCorners,
      point(outer.x, wallTop),
    ];
    return { outer, centreX, wallTop, outline };
  }
  // Runs from the left wall over the top to the right wall, so that the outline stays clockwise.
  // Index 0 has the cosine -1, index 3 reaches `top`, and index 6 meets the right wall at
  // `wallTop`.
  const arch = Array.from({ length: ARCH_SEGMENTS + 1 }, (_, index) => {
    const angle = Math.PI * (1 - index / ARCH_SEGMENTS);
    return point(centreX + halfWidth * Math.cos(angle), wallTop - capHeight * Math.sin(angle));
  });
  return {
    outer,
    centreX,
    wallTop,
    outline: [...arch, ...bottomCorners],
    smooth: [...arch.map(() => true), false, false],
  };
}

/** Returns how many rings had room. */
function addRings(draft: SheetDraft, { outer, outline, smooth }: Pocket, lanes: LaneSet): number {
  let placed = 0;
  for (let number = 1; number <= lanes.count; number++) {
    const path = offsetClosed(outline, laneCentre(lanes, number));
    // Stops at the first ring without room, since later ones lie further in. For a pocket 60 wide
    // with lanes of 14, two rings leave 60 - 56 = 4, but a third would need 84.
    if (!path || Math.min(outer.w, outer.h) - 2 * stack(lanes, number) < 2) break;
    // The path is clockwise with y pointing down, so its left side faces outward. Reversing the
    // outline would turn the lanes inside out.
    draft.lanes.push({
      ...numberedLane("pendul", "Pocket (pendul)", "ring", number),
      partId: "pendul",
      path,
      closed: true,
      width: lanes.width,
      outward: "left",
      ...(smooth && { smooth }),
    });
    placed = number;
  }
  return placed;
}

function spaceBelowCap(area: readonly Point[]): Rect | null {
  const xs = area.map(({ x }) => x);
  const right = Math.max(...xs);
  // The highest point on the right wall marks where the cap ends. The tolerance absorbs rounding
  // from the offset.
  const rightWall = area.filter(({ x }) => right - x <= 0.01);
  return spaceBetween(
    Math.min(...xs),
    Math.min(...rightWall.map(({ y }) => y)),
    right,
    Math.max(...area.map(({ y }) => y)),
    4,
  );
}

function motifLayout(params: CompleteParams, inner: Rect): Pick<Fill, "mode" | "motifSize" | "gap" | "count" | "stem"> {
  const { pocketMotif: motif, pocketGap: gap } = params;
  const mode = POCKET_FILL_MODE[Math.round(params.pocketFill)] ?? "column";
  const count = Math.round(params.pocketCount);
  // A count of 0 leaves the key out instead of passing 0 on.
  const counted = count > 0 ? { count } : {};
  const layouts = {
    column: { motifSize: Math.min(motif, 0.92 * inner.w), gap, ...counted },
    medallion: { motifSize: 0.9 * Math.min(inner.w, inner.h), gap, count: 1 },
    grid: { motifSize: Math.max(10, Math.min(0.75 * motif, inner.w / 2.15)), gap: Math.min(gap, 6) },
    allover: { motifSize: Math.max(10, Math.min(0.4 * motif, inner.w / 3.2)), gap: Math.min(gap, 4) },
    zigzag: { motifSize: Math.max(10, Math.min(0.6 * motif, 0.4 * inner.w)), gap: Math.min(gap, 8), ...counted },
  };
  // Only a column can have a stem, whatever the switch says.
  return { mode, ...layouts[mode], stem: mode === "column" && isOn(params.pocketStem) };
}

function pocketFrame({ outer, centreX, wallTop }: Pocket, lanes: LaneSet, inner: Rect | null, rings: number): Frame {
  const { x, y, w, h } = outer;
  const onWall = (share: number) => wallTop + share * (y + h - wallTop);
  const gapStart = x + lanes.width;
  const gapEnd = gapStart + lanes.gap;
  // The width has the factor 2 because the pocket is centred: its right edge moves 5 when the
  // width grows by 10. The inset has -1, since y grows downward and a deeper inset moves the top
  // up.
  const handles = [
    handle("pendul.w", "Width", "x", point(x + w, onWall(0.5)), "pendulWidth", 2),
    handle("pendul.h", "Height", "y", point(centreX, y + h), "pendulLength", 1),
    ...(wallTop > y ? [handle("pendul.cap", "Cap height", "y", point(x + w, wallTop), "pocketCap", 1)] : []),
    handle("pendul.lane", "Lane width", "x", point(gapStart, onWall(0.62)), "pendulLaneWidth", 1),
    ...(rings > 1
      ? [handle("pendul.gap", "Gap between lanes", "x", point(gapEnd, onWall(0.38)), "pendulLaneGap", 1)]
      : []),
    handle("pendul.inset", "Into the yoke", "y", point(centreX, y), "pocketInset", -1),
  ];
  const dimensions = [
    sideDimension(outer, "bottom", 12, "Outer width"),
    sideDimension(outer, "right", 12, "Outer height"),
  ];
  if (inner)
    dimensions.push(
      sideDimension(inner, "bottom", -8, "Working space"),
      sideDimension(inner, "left", 8, "Working space"),
    );
  // Overlapping or touching lanes have no gap to measure.
  if (rings > 1 && lanes.gap > 0)
    dimensions.push(dimension(point(gapStart, y + h / 2), point(gapEnd, y + h / 2), 6, "Lane gap"));
  return { id: "pendul", label: FRAME_LABELS.pendul, partIds: ["pendul"], outer, inner, handles, dimensions };
}
