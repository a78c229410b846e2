/** x runs to the right and y downward, in millimetres on a sheet and in tile units on a tile. */
export interface Point {
  readonly x: number;
  readonly y: number;
}

export type Polygon = readonly Point[];

/** A rectangle by its top left corner and its size. */
export interface Rect {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
}

/** A rectangle by its least and greatest coordinates. */
export interface Box {
  readonly x0: number;
  readonly y0: number;
  readonly x1: number;
  readonly y1: number;
}

/** Maps (x, y) to (a x + c y + e, b x + d y + f). */
export type Affine = readonly [a: number, b: number, c: number, d: number, e: number, f: number];

export const IDENTITY: Affine = [1, 0, 0, 1, 0, 0];

export const dot = (a: Point, b: Point): number => a.x * b.x + a.y * b.y;

export const cross = (a: Point, b: Point): number => a.x * b.y - a.y * b.x;

export const distance = (a: Point, b: Point): number => Math.hypot(b.x - a.x, b.y - a.y);

/** The point reached from `from` by `times` the vector. */
export const moved = (from: Point, vector: Point, times: number): Point => ({
  x: from.x + vector.x * times,
  y: from.y + vector.y * times,
});

/** The unit vector from a to b; the zero vector where they coincide. */
export function direction(a: Point, b: Point): Point {
  const length = distance(a, b) || 1;
  return { x: (b.x - a.x) / length, y: (b.y - a.y) / length };
}

/** The entry at an index that wraps around both ends of a list, which must not be empty. */
export const cyclic = <T>(list: readonly T[], index: number): T =>
  list[((index % list.length) + list.length) % list.length]!;
