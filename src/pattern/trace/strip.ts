/*
 * Turns a picture of a repeating strip into a drawing of one repeat. Strongly red pixels are
 * masked first, then the length of the repeat is measured, on a levelled copy if that fits clearly
 * better. All repeats are averaged into one, which is rotated to begin where there is little ink,
 * enlarged to an ink grid and traced. Grey levels and mask travel together, so that levelling
 * moves both alike.
 */
import { cyclic } from "#pattern/geometry/point.ts";
import { detectPeriod } from "#pattern/trace/period.ts";
import { grayOf, inkGrid, newPlane, type Picture, type Plane, WHITE } from "#pattern/trace/pixels.ts";
import { levelled, type MaskedStrip, slopeOf } from "#pattern/trace/tilt.ts";
import { type Drawing, potraceTrace, type TraceSettings } from "#pattern/trace/trace-grid.ts";

const THRESHOLD = 128;
const WATERMARK_RED_LEAD = 28;
const WATERMARK_SPREAD = 2;
const CLEARLY_BETTER = 0.75;
const SETTINGS: TraceSettings = { scale: 2, turdSize: 16, tolerance: 0.2 };

/** Averages all repeats into one, which evens out noise and fills in what red marks cover, and traces that. */
export function traceStrip(picture: Picture): Drawing {
  const mask = watermarkMask(picture);
  const { strip, period } = findRepeat({ gray: grayOf(picture), mask });
  const folded = fold(strip, period);
  const repeat = startingAt(folded, seamOf(folded));
  return {
    widthUnits: period,
    heightUnits: picture.height,
    paths: potraceTrace(inkGrid(repeat, SETTINGS.scale, THRESHOLD, "wrap"), SETTINGS),
    periodPx: period,
    threshold: THRESHOLD,
    watermarkMasked: mask.includes(1),
  };
}

/** The repeats of a tilted strip would be smeared over each other. It is turned only if it then repeats clearly better. */
function findRepeat(strip: MaskedStrip): { strip: MaskedStrip; period: number } {
  const ink = inkOf(strip);
  const { period, mismatch } = detectPeriod(ink);
  const slope = slopeOf(ink);
  if (slope === 0) return { strip, period };
  const turned = levelled(strip, slope);
  const level = detectPeriod(inkOf(turned));
  // A mismatch of 0.4 is only beaten by one below 0.3, so a doubtful slope leaves the strip as it
  // was.
  return level.mismatch < CLEARLY_BETTER * mismatch ? { strip: turned, period: level.period } : { strip, period };
}

const inkOf = ({ gray, mask }: MaskedStrip): Plane => ({
  ...gray,
  data: gray.data.map((level, i) => (level < THRESHOLD && !mask[i] ? 1 : 0)),
});

function watermarkMask({ width, height, data }: Picture): Uint8Array {
  const mask = new Uint8Array(width * height);
  for (let i = 0; i < mask.length; i++) {
    // A grey pixel has a lead of 0 and is never masked, however dark it is.
    if (data[4 * i]! - Math.max(data[4 * i + 1]!, data[4 * i + 2]!) <= WATERMARK_RED_LEAD) continue;
    const x = i % width;
    const y = (i - x) / width;
    const left = Math.max(0, x - WATERMARK_SPREAD);
    // The right end is exclusive, as fill expects: x = 0 marks columns 0 to 2.
    const right = Math.min(width, x + WATERMARK_SPREAD + 1);
    for (let row = Math.max(0, y - WATERMARK_SPREAD); row <= Math.min(height - 1, y + WATERMARK_SPREAD); row++) {
      mask.fill(1, row * width + left, row * width + right);
    }
  }
  return mask;
}

function fold({ gray: { width, height, data }, mask }: MaskedStrip, period: number): Plane {
  const folded = newPlane(period, height);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < period; x++) {
      let sum = 0;
      let count = 0;
      // The last, incomplete repeat counts too: with width 700 and period 300, column 50 averages
      // three pixels and column 150 two.
      for (let at = y * width + x; at < (y + 1) * width; at += period) {
        if (mask[at]) continue;
        sum += data[at]!;
        count++;
      }
      // No sample is left where the mask covers all repeats, or where the period is wider than the
      // picture. Such pixels become ground.
      folded.data[y * period + x] = count > 0 ? Math.round(sum / count) : WHITE;
    }
  }
  return folded;
}

/** The column that has the least ink, counted with its two neighbours. */
function seamOf({ width, data }: Plane): number {
  const ink = Array.from({ length: width }, () => 0);
  for (let i = 0; i < data.length; i++) ink[i % width]! += WHITE - data[i]!;
  const around = ink.map((own, x) => cyclic(ink, x - 1) + own + cyclic(ink, x + 1));
  return around.reduce((seam, sum, x) => (sum < around[seam]! ? x : seam), 0);
}

function startingAt({ width, height, data }: Plane, seam: number): Plane {
  const rotated = newPlane(width, height);
  for (let row = 0; row < data.length; row += width) {
    // The two parts of a row change places: with seam 2, columns 0 1 2 3 4 become 2 3 4 0 1.
    rotated.data.set(data.subarray(row + seam, row + width), row);
    rotated.data.set(data.subarray(row, row + seam), row + width - seam);
  }
  return rotated;
}
