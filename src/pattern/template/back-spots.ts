import { run, scatterPoints } from "#pattern/geometry/placement.ts";
import type { Point, Rect } from "#pattern/geometry/point.ts";
import { BACK_BUTI_MODE } from "#pattern/template/choices.ts";
import { point, type SheetDraft } from "#pattern/template/drafting.ts";
import type { CompleteParams } from "#pattern/template/params.ts";

/** What the back's lanes leave free. */
interface SpotRoom {
  readonly top: number;
  readonly centreX: number;
  /** `clearance` is the trim and the padding around the opening. */
  readonly neck: {
    readonly width: number;
    readonly depth: number;
    readonly round: boolean;
    readonly clearance: number;
  };
  /** The field and the shoulders above it. */
  readonly panel: Rect | null;
  readonly field: Rect | null;
  readonly columnWidth: number | undefined;
}

export function addBackSpots(draft: SheetDraft, params: CompleteParams, room: SpotRoom): void {
  const isPlainZigzag =
    Math.round(params.backButiLayout) === 0 &&
    params.backButiGapY === params.backButiSpacing &&
    params.backButiStart === 0;
  const at = isPlainZigzag ? evenZigzag(params, room) : scattered(params, room);
  if (at.length === 0) return;
  draft.stamps.push({
    id: "back.buti",
    partId: "back",
    label: "Spot motifs (buti), back",
    at,
    size: params.butiSize,
    linkGroup: "buti",
  });
}

/** Rows laid from the hem upward, within the field. */
function scattered(params: CompleteParams, room: SpotRoom): Point[] {
  const { field } = room;
  if (!field) return [];
  const size = params.butiSize;
  return scatterPoints(
    BACK_BUTI_MODE[Math.round(params.backButiLayout)] ?? "zigzag",
    { x0: field.x, x1: field.x + field.w, y0: field.y, y1: field.y + field.h },
    {
      size,
      gapX: params.backButiSpacing,
      gapY: params.backButiGapY,
      base: params.backButiBase,
      startFromBottom: params.backButiStart,
    },
  ).filter(({ x, y }) => Math.abs(x - room.centreX) >= Math.max(neckKeepOut(room, y, size), columnKeepOut(room, size)));
}

/** Rows spread evenly from the shoulders to the hem, every other one shifted by half a step. */
function evenZigzag({ butiSize: size, backButiSpacing }: CompleteParams, room: SpotRoom): Point[] {
  const { panel, field, centreX } = room;
  if (!panel || panel.w < size || panel.h < size) return [];
  const spacing = Math.max(backButiSpacing, size + 10);
  const left = panel.x + size / 2;
  const spanX = panel.w - size;
  const spanY = panel.h - size;
  const rows = Math.floor(spanY / spacing) + 1;
  /** As many positions as fit, centred in a stretch. */
  const across = (start: number, length: number) =>
    length < 0 ? [] : run(start + length / 2, Math.floor(length / spacing) + 1, spacing);

  return run(panel.y + panel.h / 2, rows, rows > 1 ? spanY / (rows - 1) : 0).flatMap((y, row) => {
    const keepOut = neckKeepOut(room, y, size);
    if (keepOut > 0)
      return across(left, centreX - keepOut - left).flatMap((x) => [point(x, y), point(2 * centreX - x, y)]);
    const shift = row % 2 === 1 ? spacing / 2 : 0;
    const besideColumn = field !== null && y > field.y - size / 2;
    return across(left + shift, spanX - shift)
      .filter((x) => !besideColumn || Math.abs(x - centreX) >= columnKeepOut(room, size))
      .map((x) => point(x, y));
  });
}

/** Returns how far from the centre line a motif at this height must stay to clear the neck. */
function neckKeepOut({ top, neck }: SpotRoom, y: number, size: number): number {
  const margin = neck.clearance + size / 2;
  const depthShare = (y - top) / (neck.depth + margin);
  if (depthShare >= 1) return 0;
  return (neck.width / 2 + margin) * (neck.round ? Math.sqrt(1 - depthShare ** 2) : 1);
}

const columnKeepOut = ({ columnWidth }: SpotRoom, size: number) =>
  columnWidth === undefined ? 0 : columnWidth / 2 + size / 2 + 4;
