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
