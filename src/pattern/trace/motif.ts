/*
 * Turns a picture into traced paths of its ink. One threshold, taken from the whole gray picture,
 * both finds the ink's box and decides what is ink in the crop, so the two steps agree. Too little
 * ink ends in an error instead of an empty drawing.
 */
import type { Rect } from "#pattern/geometry/point.ts";
import { grayOf, inkGrid, newPlane, otsu, type Picture, type Plane, WHITE } from "#pattern/trace/pixels.ts";
import { type Drawing, NO_INK, potraceTrace } from "#pattern/trace/trace-grid.ts";

const MIN_INK_PIXELS = 12;
/**
 * A single dark pixel in a row or column does not stretch the box.
 */
const MIN_INK_IN_LINE = 2;
const MIN_BOX_SIDE = 3;
const MARGIN_SHARE = 0.04;
const MIN_MARGIN = 2;
const ENLARGED_UP_TO = 1000;
const TOLERANCE = 0.3;

/** Crops the picture to its ink, with a white margin, and traces that. */
export function traceMotifImage(picture: Picture): Drawing {
  const gray = grayOf(picture);
  const threshold = otsu(gray);
  const crop = withMargin(gray, inkBox(gray, threshold));
  const side = Math.max(crop.width, crop.height);
  const scale = side <= ENLARGED_UP_TO ? 2 : 1;
  const speck = Math.max(4, Math.round(side / 250));
  // The speck size is in picture pixels, so it grows with the scale. A crop with a side of 1000
  // gives a scale of 2, a speck of 4 and a turdSize of 16.
  const settings = { scale, turdSize: (speck * scale) ** 2 / 4, tolerance: TOLERANCE };
  return {
    widthUnits: crop.width,
    heightUnits: crop.height,
    paths: potraceTrace(inkGrid(crop, scale, threshold, "clamp"), settings),
    periodPx: 0,
    threshold,
    watermarkMasked: false,
  };
}

function inkBox({ width, height, data }: Plane, threshold: number): Rect {
  const inColumns = new Uint32Array(width);
  const inRows = new Uint32Array(height);
  let total = 0;
  for (let i = 0; i < data.length; i++) {
    if (data[i]! >= threshold) continue;
    inColumns[i % width]!++;
    inRows[Math.floor(i / width)]!++;
    total++;
  }
  const [x, w] = inkedSpan(inColumns);
  const [y, h] = inkedSpan(inRows);
  // The total is tested too, because a blank picture gets its full width and height as spans.
  if (total < MIN_INK_PIXELS || Math.min(w, h) < MIN_BOX_SIDE) throw new Error(NO_INK);
  return { x, y, w, h };
}

const isInked = (count: number): boolean => count >= MIN_INK_IN_LINE;

/**
 * Thin lines between the first and last inked ones stay inside the span. Without any inked line
 * the span is the whole length.
 */
function inkedSpan(counts: Uint32Array): [first: number, size: number] {
  const first = counts.findIndex(isInked);
  return first < 0 ? [0, counts.length] : [first, counts.findLastIndex(isInked) - first + 1];
}

function withMargin({ width, data }: Plane, { x, y, w, h }: Rect): Plane {
  // A box 200 long gets 8 pixels on each side.
  const margin = Math.max(MIN_MARGIN, Math.round(MARGIN_SHARE * Math.max(w, h)));
  const crop = newPlane(w + 2 * margin, h + 2 * margin);
  crop.data.fill(WHITE);
  for (let row = 0; row < h; row++) {
    const from = (y + row) * width + x;
    crop.data.set(data.subarray(from, from + w), (margin + row) * crop.width + margin);
  }
  return crop;
}
