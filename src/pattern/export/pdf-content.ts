// The operators of the PDF's content streams. A page counts in points, and its y axis runs upward.
import type { InstancedItem, InstancedLayer, SymbolUse, TileSymbol } from "#pattern/export/instancing.ts";
import { decimals } from "#pattern/export/numbers.ts";
import {
  type Circle,
  type ExtrasLayout,
  GUIDE_DASHES,
  type Line,
  type PageText,
  STROKE_MM,
} from "#pattern/export/page-extras.ts";
import { fmt, isCommand, NUM_RE } from "#pattern/geometry/path-data.ts";
import type { Polygon, Rect } from "#pattern/geometry/point.ts";
import { clipOf } from "#pattern/render/sheet.ts";

/** Points per millimetre. */
export const PT = 72 / 25.4;

const pt = (mm: number): string => decimals(mm * PT, 3);

const BLACK_FILL = "0 0 0 1 k";
const HAIRLINE = ["0 0 0 1 K", `${pt(STROKE_MM)} w`];

/** What a drawing program lists as a layer. */
export interface PdfLayer {
  readonly name: string;
  readonly lines: readonly string[];
}

/** The page's stream. It names the layer at index i `MCi`, the shape with id i `Ti`, and its fonts `FR` and `FB`. */
export const pageContent = (layers: readonly PdfLayer[]): string =>
  layers.flatMap(({ lines }, i) => [`/OC /MC${i} BDC`, "q", ...lines, "Q", "EMC"]).join("\n");

/** The stream of a reused shape, in the sheet's own millimetres. Each placement turns it into points. */
export const symbolContent = ({ d }: TileSymbol): string =>
  `${BLACK_FILL}\n${pathOps(d, (x, y) => `${decimals(x, 3)} ${decimals(y, 3)}`)} f*`;

export function artLayer({ name, stroke, items }: InstancedLayer, { art, pageH }: ExtrasLayout): PdfLayer {
  const onSheet = [`1 0 0 1 ${pt(art.x)} ${pt(pageH - art.y - art.h)} cm`, `0 0 ${pt(art.w)} ${pt(art.h)} re W n`];
  if (stroke) {
    return { name, lines: [...onSheet, ...HAIRLINE, "1 j 1 J", ...items.flatMap((item) => painted(item, art.h, "S"))] };
  }
  const filled = items.flatMap((item) => {
    const [clip, lines] = [clipOf(item), painted(item, art.h, "f*")];
    return clip ? ["q", clipOps(clip, art.h), ...lines, "Q"] : lines;
  });
  return { name, lines: [...onSheet, BLACK_FILL, ...filled] };
}

/** The guides, the crop marks and the information block, as far as the page has them. */
export function extraLayers({ pageH, art, guides, marks, info }: ExtrasLayout): PdfLayer[] {
  const at = (x: number, y: number) => `${pt(x)} ${pt(pageH - y)}`;
  const rect = ({ x, y, w, h }: Rect) => `${at(x, y + h)} ${pt(w)} ${pt(h)} re`;
  const line = ({ x1, y1, x2, y2 }: Line) => `${at(x1, y1)} m ${at(x2, y2)} l S`;
  const text = ({ x, y, size, bold, text: content }: PageText) =>
    `BT /${bold ? "FB" : "FR"} ${pt(size)} Tf ${at(x, y)} Td (${content.replace(/[\\()]/g, "\\$&")}) Tj ET`;

  const layers: PdfLayer[] = [];
  if (guides.length > 0) {
    const dashed = [...HAIRLINE, `[${GUIDE_DASHES.map(pt).join(" ")}] 0 d`];
    layers.push({
      name: "guides",
      lines: [`${rect(art)} W n`, ...dashed, ...guides.map((guide) => `${rect(guide)} S`)],
    });
  }
  if (marks) {
    const circles = marks.circles.map((circle) => circleOps(circle, at));
    layers.push({ name: "marks", lines: [...HAIRLINE, ...marks.lines.map(line), ...circles] });
  }
  if (info) {
    const bar = info.bar.map((segment, i) => `${rect(segment)} ${i % 2 === 0 ? "B" : "S"}`);
    const lines = [BLACK_FILL, ...HAIRLINE, ...info.texts.map(text), line(info.frameRule), ...bar, text(info.barLabel)];
    layers.push({ name: "info", lines });
  }
  return layers;
}

type WritePoint = (x: number, y: number) => string;

function painted(item: InstancedItem, height: number, paint: "S" | "f*"): string[] {
  if (item.kind === "inst") return item.uses.map((use) => placement(use, height));
  const ops = pathOps(item.d, (x, y) => `${fmt(x * PT)} ${fmt((height - y) * PT)}`);
  return ops ? [ops, paint] : [];
}

function placement({ sym, m: [a, b, c, d, e, f] }: SymbolUse, height: number): string {
  const linear = [a, -b, c, -d].map((value) => decimals(value * PT, 5)).join(" ");
  return `q ${linear} ${pt(e)} ${pt(height - f)} cm /T${sym} Do Q`;
}

const clipOps = (clip: Polygon, height: number): string =>
  `${clip.map(({ x, y }, i) => `${pt(x)} ${pt(height - y)} ${i === 0 ? "m" : "l"}`).join(" ")} h W n`;

/** A command may carry several points. Numbers without a command, and an incomplete last group, are dropped. */
function pathOps(data: string, write: WritePoint): string {
  const ops: string[] = [];
  let command = "z";
  let numbers: number[] = [];
  for (const token of data.match(NUM_RE) ?? []) {
    if (isCommand(token)) {
      command = token.toLowerCase();
      numbers = [];
      if (command === "z") ops.push("h");
    } else if (command !== "z" && numbers.push(Number(token)) === (command === "c" ? 6 : 2)) {
      for (let i = 0; i < numbers.length; i += 2) ops.push(write(numbers[i]!, numbers[i + 1]!));
      ops.push(command);
      if (command === "m") command = "l";
      numbers = [];
    }
  }
  return ops.join(" ");
}

/** How far the control points of a quarter circle lie from its ends, as a share of the radius. */
const KAPPA = 0.5522847498;

function circleOps({ cx, cy, r }: Circle, at: WritePoint): string {
  const quarters = (
    [
      [1, 0],
      [0, 1],
      [-1, 0],
      [0, -1],
    ] as const
  ).map(([cos, sin]) => {
    const turned = (x: number, y: number) => at(cx + r * (x * cos - y * sin), cy + r * (x * sin + y * cos));
    return `${turned(1, KAPPA)} ${turned(KAPPA, 1)} ${turned(0, 1)} c`;
  });
  return `${at(cx + r, cy)} m ${quarters.join(" ")} S`;
}
