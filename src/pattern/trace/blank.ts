import { type Plane, WHITE } from "#pattern/trace/pixels.ts";

/** Patches overlap by half, so that every edge lies inside one. */
const PATCH = 16;
/** More than a camera's noise, less than a pencil line. */
const MIN_CONTRAST = 40;

/** Whether the picture has no edge. A threshold alone would mistake the darker half of an unevenly lit page for ink. */
export function isBlank(gray: Plane): boolean {
  for (let top = 0; top < gray.height; top += PATCH / 2) {
    for (let left = 0; left < gray.width; left += PATCH / 2) {
      if (contrastAt(gray, left, top) >= MIN_CONTRAST) return false;
    }
  }
  return true;
}

/** Compares squares of four pixels, which halves the noise. */
function contrastAt({ width, height, data }: Plane, left: number, top: number): number {
  let darkest = WHITE;
  let lightest = 0;
  for (let y = top; y < Math.min(top + PATCH, height - 1); y++) {
    for (let x = left; x < Math.min(left + PATCH, width - 1); x++) {
      const at = y * width + x;
      const level = (data[at]! + data[at + 1]! + data[at + width]! + data[at + width + 1]!) / 4;
      darkest = Math.min(darkest, level);
      lightest = Math.max(lightest, level);
    }
  }
  return lightest - darkest;
}
