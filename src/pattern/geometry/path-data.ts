// Path data is the text of an outline: the absolute commands M, L, C and Z with their numbers.
import type { Affine, Box, Point } from "#pattern/geometry/point.ts";

export type PathOp = "M" | "L" | "C" | "Z";

/** M and L take two of the numbers, C six and Z none. */
export interface ParsedPath {
  readonly ops: readonly PathOp[];
  readonly nums: readonly number[];
}

export const numbersOf = (op: Exclude<PathOp, "Z">): number => (op === "C" ? 6 : 2);

/** A command letter or a number. Everything else separates tokens. */
export const NUM_RE = /[MLCZ]|-?(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?/gi;

/** Digits, the point and the minus sign all come before the letters. */
export const isCommand = (token: string): boolean => token.charCodeAt(0) > 64;

/**
 * Never fails: what it cannot read it skips. Lower-case commands are read as the absolute ones. A command that
 * carries several points, as a stored tile's may, becomes several commands.
 */
export function parsePath(data: string): ParsedPath {
  const ops: PathOp[] = [];
  const nums: number[] = [];
  let commandStart = 0;
  for (const token of data.match(NUM_RE) ?? []) {
    if (isCommand(token)) {
      ops.push(token.toUpperCase() as PathOp);
      commandStart = nums.length;
      continue;
    }
    const op = ops.at(-1);
    if (op && op !== "Z" && nums.length - commandStart === numbersOf(op)) {
      ops.push(op === "M" ? "L" : op);
      commandStart = nums.length;
    }
    nums.push(Number(token));
  }
  return { ops, nums };
}

/** Appends one text per command, which callers join with blanks. A command that lacks numbers is left out. */
export function transformParsedInto({ ops, nums }: ParsedPath, [a, b, c, d, e, f]: Affine, out: string[]): void {
  let next = 0;
  const point = (): string => {
    const x = nums[next++]!;
    const y = nums[next++]!;
    return `${fmt(a * x + c * y + e)} ${fmt(b * x + d * y + f)}`;
  };
  for (const op of ops) {
    if (op === "Z") out.push("Z");
    else if (next + numbersOf(op) > nums.length) next = nums.length;
    else out.push(op === "C" ? `C${point()} ${point()} ${point()}` : op + point());
  }
}

/** ".01" to ".99" without trailing zeros: looking them up is several times faster than printing a fraction. */
const HUNDREDTHS = Array.from({ length: 100 }, (_, count) => String(count / 100).slice(1));

/** A number rounded to hundredths, without trailing zeros, exponent or minus zero. */
export function fmt(value: number): string {
  const rounded = Math.round(value * 100);
  const size = Math.abs(rounded);
  return (rounded < 0 ? "-" : "") + Math.floor(size / 100) + (HUNDREDTHS[size % 100] ?? "");
}

export function polyToPath(points: readonly Point[], closed: boolean): string {
  if (points.length === 0) return "";
  return `M${points.map(({ x, y }) => `${fmt(x)} ${fmt(y)}`).join(" L")}${closed ? " Z" : ""}`;
}

/** Control points count, so the box may be larger than the curve. Without points it is inside out and infinite. */
export function pathBBox({ nums }: Pick<ParsedPath, "nums">): Box {
  const box = { x0: Infinity, y0: Infinity, x1: -Infinity, y1: -Infinity };
  for (let i = 0; i + 1 < nums.length; i += 2) {
    box.x0 = Math.min(box.x0, nums[i]!);
    box.x1 = Math.max(box.x1, nums[i]!);
    box.y0 = Math.min(box.y0, nums[i + 1]!);
    box.y1 = Math.max(box.y1, nums[i + 1]!);
  }
  return box;
}
