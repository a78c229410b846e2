/*
 * Parses path data into figures that carry their box and length, and writes chosen figures back
 * out as a tile. A path is split into commands, and each M opens a new figure, so that a hole or
 * an island can be picked on its own. Cropping reads a tile's paths this way, filters the figures
 * and hands them to makeTile, which moves them to the origin and emits one path a figure.
 */
import { numbersOf, pathBBox, type PathOp, transformParsedInto } from "#pattern/geometry/path-data.ts";
import { type Box, distance, type Point, type Rect } from "#pattern/geometry/point.ts";

interface Command {
  readonly c: PathOp;
  readonly n: readonly number[];
}

/** One figure of a path. Its box includes control points. */
export interface SubPath extends Box {
  readonly cmds: readonly Command[];
  /** Its lines and the chords of its curves, without the closing line. */
  readonly len: number;
}

export interface Group extends Box {
  readonly subs: readonly SubPath[];
}

/** As much of a tile as is needed here. The trace facts are only copied. */
export interface Tile<Meta extends object = object> {
  readonly id: string;
  readonly name: string;
  readonly widthUnits: number;
  readonly heightUnits: number;
  readonly paths: readonly string[];
  readonly meta?: Meta;
}

const COMMAND = /([MLCZ])([^MLCZ]*)/gi;
/**
 * Splits numbers that are packed without spaces: "10-5" gives 10 and -5, and "0.5.5" gives 0.5
 * twice.
 */
const NUMBER = /-?\d*\.?\d+(?:e[-+]?\d+)?/gi;

export const widthOf = ({ x0, x1 }: Box): number => x1 - x0;
export const heightOf = ({ y0, y1 }: Box): number => y1 - y0;
export const middleOf = ({ x0, x1 }: Box): number => (x0 + x1) / 2;

const bboxOf = (subs: readonly Box[]): Box =>
  pathBBox({ nums: subs.flatMap(({ x0, y0, x1, y1 }) => [x0, y0, x1, y1]) });

export const groupOf = (subs: readonly SubPath[]): Group => ({ subs, ...bboxOf(subs) });

export const allSubs = ({ paths }: Tile): SubPath[] => paths.flatMap(parseSubs);

/** Never fails: incomplete commands and stray numbers are dropped. */
export function parseSubs(path: string): SubPath[] {
  const figures: Command[][] = [];
  for (const [, letter = "", rest = ""] of path.matchAll(COMMAND)) {
    for (const command of commandsOf(letter.toUpperCase() as PathOp, (rest.match(NUMBER) ?? []).map(Number))) {
      // Commands ahead of the first M still need a figure to go into.
      if (command.c === "M" || figures.length === 0) figures.push([]);
      figures.at(-1)!.push(command);
    }
  }
  // A figure of nothing but Z has no points, hence no box.
  return figures.filter((cmds) => cmds.some(({ n }) => n.length > 0)).map(subPathOf);
}

function commandsOf(op: PathOp, numbers: readonly number[]): Command[] {
  if (op === "Z") return [{ c: op, n: [] }];
  const size = numbersOf(op);
  // Pairs after the first one of an M are lines, so eight numbers give one M and three L. The
  // floor drops an incomplete last set.
  return Array.from({ length: Math.floor(numbers.length / size) }, (_, i) => ({
    c: op === "M" && i > 0 ? "L" : op,
    n: numbers.slice(i * size, (i + 1) * size),
  }));
}

function subPathOf(cmds: readonly Command[]): SubPath {
  const ends = cmds.flatMap(({ n }): Point[] => (n.length > 0 ? [{ x: n.at(-2)!, y: n.at(-1)! }] : []));
  // The first end is measured against itself and adds 0. Z has no end, so an open walk round three
  // sides of a square of side 10 gives 30.
  const len = ends.reduce((sum, end, i) => sum + distance(ends[i - 1] ?? end, end), 0);
  return { cmds, len, ...pathBBox({ nums: cmds.flatMap(({ n }) => n) }) };
}

export function rectangleOf(box: Box): SubPath {
  const { x0, y0, x1, y1 } = box;
  const cmds = [...commandsOf("M", [x0, y0, x1, y0, x1, y1, x0, y1]), ...commandsOf("Z", [])];
  return { cmds, x0, y0, x1, y1, len: 2 * (widthOf(box) + heightOf(box)) };
}

const hundredths = (value: number): number => Math.round(value * 100) / 100;

/** A tile of the sub-paths, moved so that their box starts at the origin. */
export function makeTile<Meta extends object>(
  source: Tile<Meta>,
  subs: readonly SubPath[],
  id: string,
  name: string,
): Tile<Meta> {
  // Without figures there are no numbers to take a box from, so the tile gets size 0.
  const box = subs.length > 0 ? bboxOf(subs) : { x0: 0, y0: 0, x1: 0, y1: 0 };
  const paths = subs.map(({ cmds }) => {
    const texts: string[] = [];
    const parsed = { ops: cmds.map(({ c }) => c), nums: cmds.flatMap(({ n }) => n) };
    // The matrix only shifts: its last two entries move the box's corner to 0 0.
    transformParsedInto(parsed, [1, 0, 0, 1, -box.x0, -box.y0], texts);
    return texts.join(" ");
  });
  const size = { widthUnits: hundredths(widthOf(box)), heightUnits: hundredths(heightOf(box)) };
  // The facts are copied one level deep, and a source without them gives a tile without the key.
  return { id, name, ...size, paths, ...(source.meta && { meta: { ...source.meta } }) };
}

/** Takes whole figures: those whose centre lies in the rectangle or on its edge. */
export function cropTile<Meta extends object>(
  tile: Tile<Meta>,
  { x, y, w, h }: Rect,
  id = `${tile.id}-crop`,
  name = `${tile.name} crop`,
): Tile<Meta> {
  const inside = allSubs(tile).filter((sub) => {
    const centre = { x: middleOf(sub), y: (sub.y0 + sub.y1) / 2 };
    return centre.x >= x && centre.x <= x + w && centre.y >= y && centre.y <= y + h;
  });
  // The new tile is as large as the box of the figures kept, not as the rectangle: figures may
  // stick out of it or leave room.
  return makeTile(tile, inside, id, name);
}
