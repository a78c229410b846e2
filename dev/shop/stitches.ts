// The shapes that the sample tiles are drawn with, as path data. A shape inside another one is a hole.
import { fmt } from "#pattern/geometry/path-data.ts";

export type At = readonly [x: number, y: number];

const written = ([x, y]: At): string => `${fmt(x)} ${fmt(y)}`;

export const times = <T>(count: number, make: (index: number) => T | T[]): T[] =>
  Array.from({ length: count }, (_, index) => index).flatMap(make);

export const polygon = (...points: readonly At[]): string => `M${points.map(written).join(" L")} Z`;

/** A closed outline of cubic curves, each given by its two control points and its end. */
export const curved = (start: At, ...curves: readonly (readonly [At, At, At])[]): string =>
  `M${written(start)} ${curves.map((curve) => `C${curve.map(written).join(" ")}`).join(" ")} Z`;

export const box = (x: number, y: number, width: number, height: number): string =>
  polygon([x, y], [x + width, y], [x + width, y + height], [x, y + height]);

export const diamond = ([x, y]: At, width: number, height = width): string =>
  polygon([x, y - height / 2], [x + width / 2, y], [x, y + height / 2], [x - width / 2, y]);

/** A diamond that two neighbouring repeats share: one half at each end of the tile. */
export const sharedDiamond = (tileWidth: number, y: number, size: number): string[] => [
  polygon([0, y - size / 2], [size / 2, y], [0, y + size / 2]),
  polygon([tileWidth, y - size / 2], [tileWidth, y + size / 2], [tileWidth - size / 2, y]),
];

/** Returns the point at a distance from a centre. `turn` is the fraction of a full turn from straight up. */
export const around = ([x, y]: At, distance: number, turn: number): At => [
  x + distance * Math.sin(2 * Math.PI * turn),
  y - distance * Math.cos(2 * Math.PI * turn),
];

export function circle(centre: At, radius: number): string {
  const quarters = [0, 0.25, 0.5, 0.75].map((turn): [At, At, At] => {
    const [from, to] = [around(centre, radius, turn), around(centre, radius, turn + 0.25)];
    return [around(from, 0.5523 * radius, turn + 0.25), around(to, 0.5523 * radius, turn), to];
  });
  return curved(around(centre, radius, 0), ...quarters);
}

export const star = (centre: At, tips: number, outer: number, inner: number): string =>
  polygon(...Array.from({ length: 2 * tips }, (_, i) => around(centre, i % 2 === 0 ? outer : inner, i / (2 * tips))));

/** Pointed at both ends: a petal or a leaf, and when it is thin, one stitch. `lean` bends it to one side. */
export function leaf(from: At, to: At, width: number, lean = 0): string {
  const [dx, dy] = [to[0] - from[0], to[1] - from[1]];
  const length = Math.hypot(dx, dy);
  const at = (share: number, side: number): At => {
    const aside = ((side * width) / 1.5 + lean) / length;
    return [from[0] + dx * share - dy * aside, from[1] + dy * share + dx * aside];
  };
  return curved(from, [at(0.25, 1), at(0.75, 1), to], [at(0.75, -1), at(0.25, -1), from]);
}

/** Leaves all round a centre, between two distances from it. `offset` turns them by a share of their spacing. */
export const petals = (centre: At, count: number, [from, to]: At, width: number, offset = 0): string[] =>
  times(count, (index) => {
    const turn = (index + offset) / count;
    return leaf(around(centre, from, turn), around(centre, to, turn), width);
  });

/** Satin stitch: threads side by side, each from one edge of a shape to the other. The edges run from 0 to 1. */
export const satin = (count: number, thread: number, edges: (share: number) => readonly [At, At]): string[] =>
  times(count, (index) => leaf(...edges((index + 0.5) / count), thread));
