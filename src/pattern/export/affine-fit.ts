import type { Affine, Point } from "#pattern/geometry/point.ts";

/**
 * Returns the least-squares affine map from one flat list of points to another, if it fits every point within the
 * tolerance in x and y. Collinear points determine no map.
 */
export function fitAffine(source: readonly number[], target: readonly number[], tolerance: number): Affine | undefined {
  if (source.length !== target.length || source.length < 6) return undefined;
  const from = centred(source);
  const to = centred(target);
  const [xx, xy, yy] = [inner(from.xs, from.xs), inner(from.xs, from.ys), inner(from.ys, from.ys)];
  const determinant = xx * yy - xy * xy;
  if (determinant === 0 || Math.abs(determinant) < 1e-9 * (xx + yy) ** 2) return undefined;

  const factorsFor = (values: readonly number[]) => {
    const [withX, withY] = [inner(from.xs, values), inner(from.ys, values)];
    const [ofX, ofY] = [(withX * yy - withY * xy) / determinant, (withY * xx - withX * xy) / determinant];
    const isClose = values.every((value, i) => Math.abs(ofX * from.xs[i]! + ofY * from.ys[i]! - value) <= tolerance);
    return isClose ? { ofX, ofY, ofCentre: ofX * from.centre.x + ofY * from.centre.y } : undefined;
  };
  const [x, y] = [factorsFor(to.xs), factorsFor(to.ys)];
  return x && y && [x.ofX, y.ofX, x.ofY, y.ofY, to.centre.x - x.ofCentre, to.centre.y - y.ofCentre];
}

/** The map that takes what `from` has placed to where `to` places it. */
export function mapBetween(from: Affine, [a, b, c, d, e, f]: Affine): Affine {
  const [fromA, fromB, fromC, fromD, fromE, fromF] = from;
  const determinant = fromA * fromD - fromB * fromC;
  const xx = (a * fromD - c * fromB) / determinant;
  const yx = (b * fromD - d * fromB) / determinant;
  const xy = (c * fromA - a * fromC) / determinant;
  const yy = (d * fromA - b * fromC) / determinant;
  return [xx, yx, xy, yy, e - xx * fromE - xy * fromF, f - yx * fromE - yy * fromF];
}

function centred(points: readonly number[]): { centre: Point; xs: number[]; ys: number[] } {
  const ys = points.filter((_, i) => i % 2 === 1);
  const xs = ys.map((_, i) => points[2 * i]!);
  const centre = { x: mean(xs), y: mean(ys) };
  return { centre, xs: xs.map((x) => x - centre.x), ys: ys.map((y) => y - centre.y) };
}

const mean = (values: readonly number[]): number => values.reduce((sum, value) => sum + value, 0) / values.length;

const inner = (a: readonly number[], b: readonly number[]): number =>
  a.reduce((sum, value, i) => sum + value * b[i]!, 0);
