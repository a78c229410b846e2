// Rings are flat lists of numbers, not lists of points, since a traced tile has thousands of them for every repeat.
import type { Affine, Point } from "#pattern/geometry/point.ts";
import type { Ring } from "#pattern/render/sheet.ts";

export function ringArea(ring: Ring): number {
  let sum = 0;
  for (let i = 0, before = ring.length - 2; i < ring.length; before = i, i += 2) {
    sum += ring[before]! * ring[i + 1]! - ring[i]! * ring[before + 1]!;
  }
  return sum / 2;
}

export function reverseRing(ring: Ring): Ring {
  const reversed: number[] = [];
  for (let i = ring.length - 2; i >= 0; i -= 2) reversed.push(ring[i]!, ring[i + 1]!);
  return reversed;
}

export function mapRing(ring: Ring, [a, b, c, d, e, f]: Affine): Ring {
  const mapped: number[] = [];
  for (let i = 0; i < ring.length; i += 2) {
    mapped.push(a * ring[i]! + c * ring[i + 1]! + e, b * ring[i]! + d * ring[i + 1]! + f);
  }
  return mapped;
}

/** The part of a ring behind the line through a point, seen along the line's normal. */
export function clipHalf(ring: Ring, through: Point, normal: Point): Ring {
  const kept: number[] = [];
  const sideAt = (i: number) => (ring[i]! - through.x) * normal.x + (ring[i + 1]! - through.y) * normal.y;
  for (let i = 0, side = sideAt(0); i < ring.length; i += 2) {
    const next = (i + 2) % ring.length;
    const nextSide = sideAt(next);
    if (side <= 0) kept.push(ring[i]!, ring[i + 1]!);
    if (side <= 0 !== nextSide <= 0) {
      const t = side / (side - nextSide);
      kept.push(ring[i]! + (ring[next]! - ring[i]!) * t, ring[i + 1]! + (ring[next + 1]! - ring[i + 1]!) * t);
    }
    side = nextSide;
  }
  return kept;
}

/**
 * That same part together with its mirror image in the line, as rings that have no edge on the line. Two halves
 * would have their edges there, which a PDF reader shows as a hairline wherever they pass through a hole.
 */
export function mirrorJoined(ring: Ring, through: Point, normal: Point): Ring[] {
  const half = clipHalf(ring, through, normal);
  const sideOf = (points: Ring, i: number) =>
    (points[i]! - through.x) * normal.x + (points[i + 1]! - through.y) * normal.y;
  const mirrored = (points: Ring) => {
    const image: number[] = [];
    for (let i = points.length - 2; i >= 0; i -= 2) {
      const across = 2 * sideOf(points, i);
      image.push(points[i]! - across * normal.x, points[i + 1]! - across * normal.y);
    }
    return image;
  };
  const isOnLine = (i: number) => sideOf(half, i) > -1e-9;

  const start = half.findIndex((_, i) => i % 2 === 0 && isOnLine(i));
  if (start < 0) return half.length > 0 ? [half, mirrored(half)] : [];
  // Each stretch that leaves the line and comes back to it closes with its own mirror image.
  const joined: Ring[] = [];
  let stretch = half.slice(start, start + 2);
  for (let step = 2; step <= half.length; step += 2) {
    const i = (start + step) % half.length;
    stretch.push(half[i]!, half[i + 1]!);
    if (!isOnLine(i)) continue;
    if (stretch.length > 4) joined.push(stretch.concat(mirrored(stretch.slice(2, -2))));
    stretch = stretch.slice(-2);
  }
  return joined;
}
