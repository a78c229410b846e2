// The page around a sheet, laid out once for the SVG and the PDF. In millimetres from the page's top left corner.
import { formatLen } from "#pattern/export/units.ts";
import type { Point, Rect } from "#pattern/geometry/point.ts";
import type { RenderedSheet } from "#pattern/render/sheet.ts";
import type { Frame } from "#pattern/template/built-geometry.ts";
import type { TappeUnit } from "#shared/constants/patterns.ts";

export interface ExportMeta {
  /** Only the PDF has one. */
  readonly title?: string;
  /**
   * Only the information block uses it, for its lengths and its scale bar. Without it, both are in
   * millimetres.
   */
  readonly unit?: TappeUnit;
  /** Without them the page is exactly the sheet. */
  readonly options?: {
    readonly infoBlock?: boolean;
    readonly cropMarks?: boolean;
    readonly workspaceGuides?: boolean;
    /**
     * An empty or absent number prints as "-", and characters outside printable ASCII print as
     * "?".
     */
    readonly orderNo?: string;
  };
  readonly frames?: readonly Pick<Frame, "label" | "outer" | "inner">[];
  /** The day in the information block. Without it, the UTC day of the export, as `YYYY-MM-DD`. */
  readonly day?: string | undefined;
}

export interface ExtrasLayout {
  readonly pageW: number;
  readonly pageH: number;
  /** Where the sheet lies. */
  readonly art: Rect;
  /**
   * In page coordinates, so already shifted by the crop padding. Empty unless guides are asked for
   * and some frame has an inner field.
   */
  readonly guides: readonly Rect[];
  readonly marks?: CropMarks;
  readonly info?: InfoBlock;
}

export interface Line {
  readonly x1: number;
  readonly y1: number;
  readonly x2: number;
  readonly y2: number;
}

export interface Circle {
  readonly cx: number;
  readonly cy: number;
  readonly r: number;
}

export interface CropMarks {
  readonly lines: readonly Line[];
  readonly circles: readonly Circle[];
}

/** Placed by the left end of its baseline. It holds printable ASCII only. */
export interface PageText extends Point {
  readonly text: string;
  readonly size: number;
  readonly bold: boolean;
}

export interface InfoBlock {
  readonly texts: readonly PageText[];
  readonly frameRule: Line;
  /** The segments of the scale bar. The even ones are black. */
  readonly bar: readonly Rect[];
  readonly barLabel: PageText;
}

/** The width of a text at a size, both in millimetres. */
export type Measure = (text: string, size: number, bold: boolean) => number;

/**
 * Needs no font, only a mean character width. Ten regular characters at 2.5 mm count as 10 * 2.5 *
 * 0.53 = 13.25 mm.
 */
export const approxMeasure: Measure = (text, size, bold) => text.length * size * (bold ? 0.58 : 0.53);

/** The standard fonts of a PDF have no other letters that every reader shows. */
const latin = (text: string): string => text.replace(/[^ -~]/g, "?");

/** The width of the outlines and of every line of the extras. */
export const STROKE_MM = 0.25;
export const GUIDE_DASHES = [2, 1.5];

/**
 * Must exceed the reach of the marks: corner marks end 3 + 5 = 8 mm from the sheet, and target
 * crosses 6 + 3 = 9 mm.
 */
const CROP_PAD = 12;
const PLAIN_MARGIN = 4;

/**
 * Works outward from the sheet: padding for crop marks on all sides, then room below for the
 * information block. A 300 x 200 sheet with crop marks gives a 324 x 224 page with the sheet at
 * (12, 12). The block then starts at y = 12 + 200 + 12 = 224 and lengthens the page by its own
 * height plus 4.
 */
export function layoutExtras(sheet: RenderedSheet, meta: ExportMeta, measure: Measure, now: Date): ExtrasLayout {
  const { options = {}, frames = [] } = meta;
  const pad = options.cropMarks ? CROP_PAD : 0;
  const art = { x: pad, y: pad, w: sheet.width, h: sheet.height };
  // A frame without an inner field adds no guide.
  const fields = options.workspaceGuides ? frames.flatMap(({ inner }) => inner ?? []) : [];
  const page = {
    pageW: art.w + 2 * pad,
    pageH: art.h + 2 * pad,
    art,
    guides: fields.map(({ x, y, w, h }) => ({ x: x + pad, y: y + pad, w, h })),
    marks: options.cropMarks ? cropMarks(art) : undefined,
  };
  if (!options.infoBlock) return page;

  const block = infoBlock(infoLines(art, meta, now), meta.unit ?? "mm", measure);
  const margin = options.cropMarks ? CROP_PAD : PLAIN_MARGIN;
  // A block wider than the sheet widens the page to the right only. The sheet keeps its place, so
  // the guides and marks computed above stay valid.
  const pageW = Math.max(pad + art.w + margin, block.width + 2 * margin);
  const top = pad + art.h + margin;
  const info = block.placeAt(pageW - margin - block.width, top);
  // The new width and height must follow the spread, or those of the page without a block would
  // win.
  return { ...page, pageW, pageH: top + block.height + PLAIN_MARGIN, info };
}

const MARK_GAP = 3;
const MARK_LEN = 5;
const TARGET = { offset: 6, radius: 1.5, arm: 3 };

/** Two marks prolong the sheet's edges at each corner, and a registration target stands beside each edge. */
function cropMarks({ x, y, w, h }: Rect): CropMarks {
  // Each sign picks the corner and also the outward direction. With the right edge at x = 312, the
  // horizontal mark runs from 315 to 320, and with the left edge at 12, from 9 to 4.
  const corners = [-1, 1].flatMap((down) =>
    [-1, 1].flatMap((right) => {
      const [cx, cy] = [right < 0 ? x : x + w, down < 0 ? y : y + h];
      return [
        { x1: cx + right * MARK_GAP, y1: cy, x2: cx + right * (MARK_GAP + MARK_LEN), y2: cy },
        { x1: cx, y1: cy + down * MARK_GAP, x2: cx, y2: cy + down * (MARK_GAP + MARK_LEN) },
      ];
    }),
  );
  const { offset, radius: r, arm } = TARGET;
  const circles = [
    { cx: x + w / 2, cy: y - offset, r },
    { cx: x + w / 2, cy: y + h + offset, r },
    { cx: x - offset, cy: y + h / 2, r },
    { cx: x + w + offset, cy: y + h / 2, r },
  ];
  const crosses = circles.flatMap(({ cx, cy }) => [
    { x1: cx - arm, y1: cy, x2: cx + arm, y2: cy },
    { x1: cx, y1: cy - arm, x2: cx, y2: cy + arm },
  ]);
  return { lines: [...corners, ...crosses], circles };
}

function infoLines(art: Rect, meta: ExportMeta, now: Date) {
  const { unit = "mm", options, frames = [], day = now.toISOString().slice(0, 10) } = meta;
  const sizeOf = ({ w, h }: Rect) => `${formatLen(w, unit, false)} x ${formatLen(h, unit)}`;
  const head = [`Order ${latin(options?.orderNo || "-")}   |   ${day}`, `Sheet ${sizeOf(art)}`];
  const pieces = frames.map(
    ({ label, outer, inner }) => `${latin(label)}: ${sizeOf(outer)}  |  work ${inner ? sizeOf(inner) : "no field"}`,
  );
  // From four pieces on there are two columns, and the first takes the odd one: five pieces split
  // into 3 and 2. Without frames there is still one empty column, which the block's height relies
  // on.
  const half = Math.ceil(pieces.length / 2);
  return { head, columns: pieces.length > 3 ? [pieces.slice(0, half), pieces.slice(half)] : [pieces] };
}

const TITLE = "TAPPE SET";
const TEXT_MM = 2.5;
const TITLE_MM = 1.5 * TEXT_MM;
const LEAD = 3.7;
const COLUMN_GAP = 8;
const BAR_HEIGHT = 2.2;
const BAR_LABEL_GAP = 3;
/**
 * The segments are true lengths in millimetres, so a printed bar shows whether the scale was kept.
 * The inch bar is 4 * 25.4 = 101.6 mm long.
 */
const SCALE_BARS = {
  mm: { segs: 10, segLen: 10, label: "100 mm" },
  cm: { segs: 10, segLen: 10, label: "10 cm" },
  in: { segs: 4, segLen: 25.4, label: "4 in" },
};

/**
 * Measures everything relative to the block's own top left corner and leaves placing to the
 * caller, who needs the width first to align the block to the right.
 */
function infoBlock({ head, columns }: ReturnType<typeof infoLines>, unit: TappeUnit, measure: Measure) {
  // The leading 0 keeps an empty column from measuring minus infinity.
  const widthOf = (lines: readonly string[]) => Math.max(0, ...lines.map((line) => measure(line, TEXT_MM, false)));
  // Adds up the widths of the columns to the left, each with its gap. Widths of 40 and 30 start at
  // 0 and 48. Asked for index 2 it gives 86, from which the total width takes off the last gap:
  // 78.
  const columnStart = (index: number) =>
    columns.slice(0, index).reduce((x, lines) => x + widthOf(lines) + COLUMN_GAP, 0);
  const { segs, segLen, label } = SCALE_BARS[unit];
  const labelStart = segs * segLen + BAR_LABEL_GAP;
  const width = Math.max(
    measure(TITLE, TITLE_MM, true),
    widthOf(head),
    columnStart(columns.length) - COLUMN_GAP,
    labelStart + widthOf([label]),
  );
  const headTop = TITLE_MM + 2;
  const ruleTop = headTop + head.length * LEAD + 1.5;
  // The first column is never shorter than the second, so it alone sets the depth. With two head
  // lines and three rows the rule lies at 14.65, the bar at 28.75 and the block's end at 33.75.
  const barTop = ruleTop + columns[0]!.length * LEAD + 3;

  function placeAt(left: number, top: number): InfoBlock {
    const textAt = (text: string, x: number, y: number) => ({
      text,
      x: left + x,
      y: top + y,
      size: TEXT_MM,
      bold: false,
    });
    // Texts are placed by their baselines, so the first line already lies one line height below y.
    const linesBelow = (lines: readonly string[], x: number, y: number) =>
      lines.map((line, row) => textAt(line, x, y + (row + 1) * LEAD));
    return {
      texts: [
        { ...textAt(TITLE, 0, TITLE_MM), size: TITLE_MM, bold: true },
        ...linesBelow(head, 0, headTop),
        ...columns.flatMap((lines, index) => linesBelow(lines, columnStart(index), ruleTop)),
      ],
      frameRule: { x1: left, y1: top + ruleTop, x2: left + width, y2: top + ruleTop },
      bar: Array.from({ length: segs }, (_, i) => ({
        x: left + i * segLen,
        y: top + barTop,
        w: segLen,
        h: BAR_HEIGHT,
      })),
      barLabel: textAt(label, labelStart, barTop + BAR_HEIGHT),
    };
  }
  return { width, height: barTop + 5, placeAt };
}
