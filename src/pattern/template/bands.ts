/*
 * Lays out the hem, the two sleeves and the two trouser cuffs on a shared draft. Each piece is
 * reduced to a `Band`, and its outline, lanes and edit frame are all derived from that, so they
 * agree with each other. Work runs from the top down: spot rows and peaks, where a piece has them,
 * take their height first, and the band starts below them. The two sleeves, like the two cuffs,
 * are separate parts that share one frame.
 */
import { run } from "#pattern/geometry/placement.ts";
import type { Point, Rect } from "#pattern/geometry/point.ts";
import type { Frame, Lane } from "#pattern/template/built-geometry.ts";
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
  stack,
} from "#pattern/template/drafting.ts";
import { FRAME_LABELS } from "#pattern/template/labels.ts";
import type { CompleteParams } from "#pattern/template/params.ts";
import { addTeeth, peakHeight } from "#pattern/template/teeth.ts";

/* The straight pieces: hem, sleeves and trouser cuffs. Each `add…` returns the bottom of what it appended. */

interface Band {
  readonly x: number;
  /**
   * Upper edge of the lanes themselves, below any peaks and spot rows. The band's height is not
   * stored; it follows from `stack(lanes)`.
   */
  readonly top: number;
  readonly length: number;
  readonly lanes: LaneSet;
}

const MULTI_BAND = 2;
const BAND_WITH_PEAKS = 3;
/**
 * Limits the space between the two cuffs only: a `frameGap` of 50 gives 30, while 14 stays 14.
 */
const MAX_GAP_BETWEEN_CUFFS = 30;

/**
 * Rounding comes first, so a fractional 2.6 counts as style 3.
 */
export const hemHasTeeth = (params: CompleteParams): boolean => Math.round(params.hemStyle) === BAND_WITH_PEAKS;

/**
 * `count` must follow the spread to replace the one from `laneSetOf`. Any style but 2 gets a
 * single lane, whatever `daamanLanes` says.
 */
export const hemLaneSet = (params: CompleteParams): LaneSet => ({
  ...laneSetOf(params, "daaman"),
  count: Math.round(params.hemStyle) === MULTI_BAND ? params.daamanLanes : 1,
});

export function addHem(draft: SheetDraft, params: CompleteParams, centreX: number, top: number): number {
  const length = params.daamanLength;
  const teethHeight = hemHasTeeth(params) ? peakHeight(length, params.hemPeakSize) : 0;
  const band = { x: centreX - length / 2, top: top + teethHeight, length, lanes: hemLaneSet(params) };

  // The outline covers the band alone. The peaks above it are included only in the frame's outer
  // box below.
  draft.parts.push({ id: "daaman", label: "Hem (daaman)", outline: [cornersOf(rectOf(band))] });
  if (hemHasTeeth(params)) {
    const names = { partId: "daaman", idPrefix: "daaman", capsLabel: "Hem caps", peaksLabel: "Hem peaks" };
    addTeeth(draft, params, { x: band.x, y: band.top, length }, names);
  }
  draft.lanes.push(...bandLanes("daaman", "daaman", "Hem (daaman)", band));
  const outer = { x: band.x, y: top, w: length, h: teethHeight + stack(band.lanes) };
  // The hem is centred on `centreX`, so its right edge moves by half of any change in length.
  // Factor 2 makes up for that: dragging the knob 10 adds 20 to the length, which moves the edge
  // 10.
  draft.frames.push(bandFrame("daaman", ["daaman"], band, outer, 2));
  return bottomOf(band);
}

export function addSleeves(draft: SheetDraft, params: CompleteParams, x: number, top: number): number {
  const length = params.aasteenLength;
  const addSleeve = (number: number, start: number): Band => {
    const partId = `aasteen-${number}`;
    const idPrefix = `aasteen.${number}`;
    const spotNames = { partId, id: `${idPrefix}.buti`, label: `Spot motifs (buti), sleeve ${number}` };
    const bandTop = isOn(params.butiOnSleeves)
      ? addSpotRows(draft, params, spotNames, point(x + length / 2, start), length)
      : start;
    const band = { x, top: bandTop, length, lanes: laneSetOf(params, "aasteen") };
    draft.parts.push({ id: partId, label: `Sleeve border (aasteen) ${number}`, outline: [cornersOf(rectOf(band))] });
    draft.lanes.push(...bandLanes(partId, idPrefix, `Sleeve (aasteen) ${number}`, band));
    return band;
  };

  const first = addSleeve(1, top);
  const bottom = bottomOf(addSleeve(2, bottomOf(first) + params.frameGap));
  // The knobs sit on the first sleeve, but both sleeves read the same parameters and change
  // together. Factor 1 suits a piece whose left edge stays at `x`.
  draft.frames.push(
    bandFrame("aasteen", ["aasteen-1", "aasteen-2"], first, { x, y: top, w: length, h: bottom - top }, 1),
  );
  return bottom;
}

export function addCuffs(draft: SheetDraft, params: CompleteParams, x: number, top: number): number {
  const length = params.shalwarLength;
  const hasTeeth = isOn(params.shalwarPeaks);
  const addCuff = (number: number, start: number): Band => {
    const partId = `shalwar-${number}`;
    const idPrefix = `shalwar.${number}`;
    const label = `Trouser cuff (shalwar) ${number}`;
    const spotNames = { partId, id: `${idPrefix}.buti`, label: `Spot motifs (buti), trouser cuff ${number}` };
    const rowsEnd = isOn(params.butiOnShalwar)
      ? addSpotRows(draft, params, spotNames, point(x + length / 2, start), length)
      : start;
    // From the top: spot rows, then peaks, then the band. The peaks take the hem's `hemPeakSize`,
    // so changing that size also moves the cuffs.
    const bandTop = rowsEnd + (hasTeeth ? peakHeight(length, params.hemPeakSize) : 0);
    const band = { x, top: bandTop, length, lanes: laneSetOf(params, "shalwar") };
    draft.parts.push({ id: partId, label, outline: [cornersOf(rectOf(band))] });
    if (hasTeeth) {
      const names = { partId, idPrefix, capsLabel: `Cuff caps ${number}`, peaksLabel: `Cuff peaks ${number}` };
      addTeeth(draft, params, { x, y: bandTop, length }, names);
    }
    draft.lanes.push(...bandLanes(partId, idPrefix, label, band));
    return band;
  };

  const first = addCuff(1, top);
  const bottom = bottomOf(addCuff(2, bottomOf(first) + Math.min(params.frameGap, MAX_GAP_BETWEEN_CUFFS)));
  draft.frames.push(
    bandFrame("shalwar", ["shalwar-1", "shalwar-2"], first, { x, y: top, w: length, h: bottom - top }, 1),
  );
  return bottom;
}

/**
 * Lanes are numbered from 1, starting at the top. Each path runs left to right, which puts the
 * piece's upper edge on its left; reversing the points would require the other `outward`.
 */
export const bandLanes = (partId: string, idPrefix: string, label: string, { x, top, length, lanes }: Band): Lane[] =>
  Array.from({ length: lanes.count }, (_, index) => {
    const y = top + laneCentre(lanes, index + 1);
    return {
      ...numberedLane(idPrefix, label, "band", index + 1),
      partId,
      path: [point(x, y), point(x + length, y)],
      closed: false,
      width: lanes.width,
      outward: "left",
    };
  });

/** Appends two rows of spot motifs below `topCentre`, and returns where the band under them starts. */
function addSpotRows(
  draft: SheetDraft,
  { butiSize, butiSpacing }: CompleteParams,
  names: { readonly id: string; readonly partId: string; readonly label: string },
  topCentre: Point,
  length: number,
): number {
  // Motifs are placed by their centres, so half a size down keeps the upper row's top edge at
  // `topCentre.y`.
  const upperY = topCentre.y + butiSize / 2;
  const lowerY = upperY + butiSize + 40;
  // The lower row holds one to four motifs and the upper row one fewer, but at least one. A length
  // of 460 with spacing 130 gives 3 below and 2 above; a length shorter than the spacing gives 1
  // and 1.
  const lowerCount = Math.max(1, Math.min(4, Math.floor(length / butiSpacing)));
  const row = (count: number, y: number) => run(topCentre.x, count, butiSpacing).map((x) => point(x, y));
  const at = [...row(Math.max(1, lowerCount - 1), upperY), ...row(lowerCount, lowerY)];
  draft.stamps.push({ ...names, at, size: butiSize, linkGroup: "buti" });
  // The rows take twice the size plus 70 in total. With size 40 and a start at 12, the centres lie
  // at 32 and 112 and the band starts at 162.
  return lowerY + butiSize / 2 + 30;
}

/**
 * Parameter keys are built from `id`, as in `aasteenLaneGap`, so an id must match the prefix of
 * its parameters. The height knob spreads its travel over all lanes: with three lanes, a drag of 3
 * widens each by 1.
 */
function bandFrame(
  id: "daaman" | "aasteen" | "shalwar",
  partIds: string[],
  band: Band,
  outer: Rect,
  lengthFactor: number,
): Frame {
  const { x, top, length } = band;
  const { count, width, gap } = band.lanes;
  const handles = [
    handle(`${id}.len`, "Length", "x", point(outer.x + outer.w, outer.y + outer.h / 2), `${id}Length`, lengthFactor),
    handle(
      `${id}.h`,
      "Band height (lane width)",
      "y",
      point(x + length / 2, bottomOf(band)),
      `${id}LaneWidth`,
      1 / count,
    ),
  ];
  const dimensions = [
    sideDimension(outer, "bottom", 10, "Outer width"),
    sideDimension(rectOf(band), "right", 10, "Band height"),
  ];
  if (count > 1) {
    handles.push(
      handle(`${id}.gap`, "Gap between lanes", "y", point(x + 0.2 * length, top + width + gap), `${id}LaneGap`, 1),
    );
    // A gap of 0 keeps its knob, so it can be opened again, but gets no measurement line, because
    // an edge without length has no normal to offset along.
    if (gap > 0) dimensions.push(dimension(point(x + 8, top + width), point(x + 8, top + width + gap), 8, "Lane gap"));
  }
  return { id, label: FRAME_LABELS[id], partIds, outer, inner: null, handles, dimensions };
}

const rectOf = ({ x, top, length, lanes }: Band): Rect => ({ x, y: top, w: length, h: stack(lanes) });

const bottomOf = (band: Band) => band.top + stack(band.lanes);
