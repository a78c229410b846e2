/** Four bytes a pixel: red, green, blue and alpha, row by row. */
export interface Picture {
  readonly width: number;
  readonly height: number;
  readonly data: Uint8ClampedArray;
}

/** One byte a pixel, row by row: a grey level, or 1 for ink and 0 for ground. */
export interface Plane {
  readonly width: number;
  readonly height: number;
  readonly data: Uint8Array;
}

export const WHITE = 255;
const DARK_BELOW = 110;
const RING_SHARE = 0.03;
const MIN_THRESHOLD = 70;
const MAX_THRESHOLD = 200;

export const newPlane = (width: number, height: number): Plane => ({
  width,
  height,
  data: new Uint8Array(width * height),
});

export function grayOf({ width, height, data }: Picture): Plane {
  const gray = newPlane(width, height);
  for (let i = 0; i < gray.data.length; i++) {
    gray.data[i] = (77 * data[4 * i]! + 150 * data[4 * i + 1]! + 29 * data[4 * i + 2]!) >> 8;
  }
  return gray;
}

export function invertInPlace({ data }: Picture): void {
  for (let i = 0; i < data.length; i++) if (i % 4 !== 3) data[i] = WHITE - data[i]!;
}

/** Whether the ground is dark. A strip needs more proof, since many have dark lines along their edges. */
export function mostlyDarkRing(picture: Picture, isStrip: boolean): boolean {
  const { width, height, data } = grayOf(picture);
  const ring = Math.max(1, Math.round(RING_SHARE * Math.min(width, height)));
  let inRing = 0;
  let darkInRing = 0;
  let darkInAll = 0;
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const dark = data[y * width + x]! < DARK_BELOW ? 1 : 0;
      darkInAll += dark;
      if (y >= ring && y < height - ring && x >= ring && x < width - ring) continue;
      inRing++;
      darkInRing += dark;
    }
  }
  return isStrip ? darkInRing > 0.9 * inRing && darkInAll > 0.6 * data.length : darkInRing > 0.5 * inRing;
}

/** Returns the threshold that best separates ink from ground, by Otsu's method. Levels below it are ink. */
export function otsu({ data }: Plane): number {
  const histogram = new Uint32Array(WHITE + 1);
  for (const level of data) histogram[level]!++;
  const sum = histogram.reduce((total, count, level) => total + count * level, 0);
  let darkCount = 0;
  let darkSum = 0;
  let best = { level: 128, measure: 0 };
  for (const [level, count] of histogram.entries()) {
    darkCount += count;
    darkSum += count * level;
    const lightCount = data.length - darkCount;
    if (darkCount === 0 || lightCount === 0) continue;
    const measure = darkCount * lightCount * (darkSum / darkCount - (sum - darkSum) / lightCount) ** 2;
    if (measure > best.measure) best = { level, measure };
  }
  return Math.min(MAX_THRESHOLD, Math.max(MIN_THRESHOLD, best.level + 1));
}

/** Enlarges by bilinear interpolation and marks the ink. With `wrap` the left edge blends with the right one. */
export function inkGrid(gray: Plane, scale: number, threshold: number, columnEnds: "wrap" | "clamp"): Plane {
  const { width, data } = gray;
  const grid = newPlane(width * scale, gray.height * scale);
  const columns = samplesAlong(width, scale, columnEnds);
  let next = 0;
  for (const row of samplesAlong(gray.height, scale, "clamp")) {
    const above = row.before * width;
    const below = row.after * width;
    for (const { before, after, share } of columns) {
      const upper = mix(data[above + before]!, data[above + after]!, share);
      const lower = mix(data[below + before]!, data[below + after]!, share);
      grid.data[next++] = mix(upper, lower, row.share) < threshold ? 1 : 0;
    }
  }
  return grid;
}

export const mix = (from: number, to: number, share: number): number => from + (to - from) * share;

function samplesAlong(size: number, scale: number, ends: "wrap" | "clamp") {
  const inside = (index: number) => (ends === "wrap" ? (index + size) % size : Math.min(size - 1, Math.max(0, index)));
  return Array.from({ length: size * scale }, (_, index) => {
    const position = (index + 0.5) / scale - 0.5;
    const whole = Math.floor(position);
    return { before: inside(whole), after: inside(whole + 1), share: position - whole };
  });
}
