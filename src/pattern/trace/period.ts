import type { Plane } from "#pattern/trace/pixels.ts";

const MIN_PERIOD = 32;
const COARSE_STEP = 3;
const REFINE_REACH = 3;

interface Repeat {
  readonly period: number;
  /** The share of pixels that differ from those one period on. */
  readonly mismatch: number;
}

/** After how many columns the ink repeats. Of shifts that fit about equally well the shortest wins, not a multiple. */
export function detectPeriod(ink: Plane): Repeat {
  const longest = Math.floor(ink.width / 2);
  if (longest < MIN_PERIOD) return { period: MIN_PERIOD, mismatch: 1 };
  const mismatch = mismatchOf(ink);
  const coarse = Array.from({ length: longest - MIN_PERIOD + 1 }, (_, i) => mismatch(MIN_PERIOD + i, COARSE_STEP));
  const best = coarse.reduce((least, value) => Math.min(least, value));
  const tolerance = best + Math.max(0.6 * best, 0.0008);
  const candidate = MIN_PERIOD + coarse.findIndex((value) => value <= tolerance);

  let found = { period: candidate, mismatch: mismatch(candidate, 1) };
  const last = Math.min(longest, candidate + REFINE_REACH);
  for (let period = Math.max(MIN_PERIOD, candidate - REFINE_REACH); period <= last; period++) {
    const value = mismatch(period, 1);
    if (value < 0.9 * found.mismatch - 1e-9) found = { period, mismatch: value };
  }
  return found;
}

/** The share of pixels that differ from those `shift` columns on, in every `step`th column, 32 rows at a time. */
function mismatchOf({ width, height, data }: Plane): (shift: number, step: number) => number {
  const words = Math.ceil(height / 32);
  const columns = new Int32Array(width * words);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) columns[x * words + (y >> 5)]! |= data[y * width + x]! << (y & 31);
  }
  return (shift, step) => {
    const ahead = shift * words;
    let differing = 0;
    for (let x = 0; x + shift < width; x += step) {
      for (let at = x * words; at < (x + 1) * words; at++) differing += popcnt(columns[at]! ^ columns[at + ahead]!);
    }
    return differing / (Math.ceil((width - shift) / step) * height);
  };
}

function popcnt(word: number): number {
  const pairs = (word - ((word >>> 1) & 0x55555555)) | 0;
  const nibbles = (pairs & 0x33333333) + ((pairs >>> 2) & 0x33333333);
  return Math.imul((nibbles + (nibbles >>> 4)) & 0x0f0f0f0f, 0x01010101) >>> 24;
}
