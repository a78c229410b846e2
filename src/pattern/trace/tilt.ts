import { mix, newPlane, type Plane } from "#pattern/trace/pixels.ts";

/** A strip's grey levels, and 1 for each pixel that says nothing about its drawing. */
export interface MaskedStrip {
  readonly gray: Plane;
  readonly mask: Uint8Array;
}

const SLICES = 32;
/** About three degrees. */
const MAX_SLOPE = 0.05;
/** In pixels from one end to the other. Less does no harm. */
const MIN_DROP = 3;

/** The slope along which the ink gathers in the fewest rows, or 0. It is a guess: a slanted pattern has one too. */
export function slopeOf({ width, height, data }: Plane): number {
  const slices = Array.from({ length: SLICES }, () => new Uint32Array(height));
  for (let i = 0; i < data.length; i++) {
    if (data[i]) slices[Math.floor(((i % width) * SLICES) / width)]![Math.floor(i / width)]!++;
  }
  const maxDrop = Math.floor(Math.min(MAX_SLOPE * width, height / 2));
  let best = { drop: 0, sharpness: sharpnessAt(slices, height, 0) };
  for (let drop = -maxDrop; drop <= maxDrop; drop++) {
    const sharpness = sharpnessAt(slices, height, drop);
    if (sharpness > best.sharpness) best = { drop, sharpness };
  }
  return Math.abs(best.drop) < MIN_DROP ? 0 : best.drop / width;
}

/** The sum of the squares of the ink in each row, with the rows falling by `drop` from left to right. */
function sharpnessAt(slices: readonly Uint32Array[], height: number, drop: number): number {
  const reach = Math.abs(drop);
  const rows = new Float64Array(height + 2 * reach);
  for (const [index, slice] of slices.entries()) {
    const offset = reach - Math.round(drop * ((index + 0.5) / SLICES - 0.5));
    for (let y = 0; y < height; y++) rows[y + offset]! += slice[y]!;
  }
  return rows.reduce((sum, ink) => sum + ink * ink, 0);
}

/** Turns the strip about its centre until that slope is level. What comes from outside the picture is masked. */
export function levelled({ gray: { width, height, data }, mask }: MaskedStrip, slope: number): MaskedStrip {
  const turned = { gray: newPlane(width, height), mask: new Uint8Array(mask.length).fill(1) };
  const cos = 1 / Math.hypot(1, slope);
  const sin = slope * cos;
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const fromX = width / 2 + (x - width / 2) * cos - (y - height / 2) * sin;
      const fromY = height / 2 + (x - width / 2) * sin + (y - height / 2) * cos;
      if (fromX < 0 || fromY < 0 || fromX >= width - 1 || fromY >= height - 1) continue;
      const at = Math.floor(fromY) * width + Math.floor(fromX);
      const upper = mix(data[at]!, data[at + 1]!, fromX % 1);
      const lower = mix(data[at + width]!, data[at + width + 1]!, fromX % 1);
      turned.gray.data[y * width + x] = Math.round(mix(upper, lower, fromY % 1));
      turned.mask[y * width + x] = mask[at]!;
    }
  }
  return turned;
}
