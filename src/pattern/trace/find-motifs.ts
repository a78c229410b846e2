/*
 * Turns a strip into a short list of motif tiles. Shapes that span the strip as ground or band are
 * set aside, and the rest is searched for a repeat. If there is one, the fullest cell and the
 * figures inside it are proposed; otherwise the whole strip is clustered and wide groups are
 * split. Proposals are then filtered in order, so an earlier one wins over a later lookalike, and
 * the survivors are numbered without gaps.
 */
import type { Box } from "#pattern/geometry/point.ts";
import { cluster, splitAtValleys } from "#pattern/trace/clusters.ts";
import { type Cell, periodicCells } from "#pattern/trace/periodic-cells.ts";
import {
  allSubs,
  type Group,
  groupOf,
  heightOf,
  makeTile,
  rectangleOf,
  type SubPath,
  type Tile,
  widthOf,
} from "#pattern/trace/sub-paths.ts";

interface Strip {
  readonly width: number;
  readonly height: number;
  /** Its figures are holes in a filled ground, so each proposal needs a piece of ground around it. */
  readonly hasGround: boolean;
}

/** Shares of the strip's width or height. */
const SPANNING = 0.85;
const BAND_HEIGHT = 0.3;
const GROUND_MARGIN = 0.05;

/** Proposes the motifs of a strip: one repeat and the figures in it, or the separate figures where nothing repeats. */
export function extractMotifs<Meta extends object>(tile: Tile<Meta>): Tile<Meta>[] {
  const { widthUnits: width, heightUnits: height } = tile;
  // In a strip 20 high, a full-width shape is a ground from a height of 17 and a band up to 6.
  // Anything between stays a working shape.
  const isGround = (sub: SubPath) => widthOf(sub) >= SPANNING * width && heightOf(sub) >= SPANNING * height;
  const isBand = (sub: SubPath) => widthOf(sub) >= SPANNING * width && heightOf(sub) <= BAND_HEIGHT * height;
  const subs = allSubs(tile);
  const working = subs.filter((sub) => !isGround(sub) && !isBand(sub));
  if (working.length === 0) return [];

  const strip = { width, height, hasGround: subs.some(isGround) };
  const cells = periodicCells(working, width, height);
  const kept: Group[] = [];
  for (const proposal of cells ? fromCells(cells, strip) : fromFigures(working, strip)) {
    if (!kept.some((earlier) => looksAlike(earlier, proposal, height))) kept.push(proposal);
  }
  return kept.map((group, i) => makeTile(tile, group.subs, `${tile.id}-m${i + 1}`, `${tile.name} motif ${i + 1}`));
}

function fromCells(cells: readonly Cell[], { height, hasGround }: Strip): Group[] {
  // Of equally full cells the first wins.
  const { subs, start } = cells.reduce((richest, cell) => (cell.subs.length > richest.subs.length ? cell : richest));
  // Needs at least two cells, as the distance between the first two starts serves as the width of
  // one repeat.
  const spacing = cells[1]!.start - cells[0]!.start;
  if (hasGround) return [onGround(subs, { x0: start, y0: 0, x1: start + spacing, y1: height })];
  // A single sub-path is not proposed as a figure, and a group holding the whole cell would only
  // repeat the first proposal.
  const figures = cluster(subs, gapFor(height)).filter(
    (group) => group.subs.length >= 2 && group.subs.length < subs.length && isBigEnough(group, height),
  );
  return [groupOf(subs), ...figures];
}

function fromFigures(subs: readonly SubPath[], { width, height, hasGround }: Strip): Group[] {
  const pieces = cluster(subs, gapFor(height))
    .flatMap((group) => splitAtValleys(group, height))
    .filter((piece) => isBigEnough(piece, height));
  if (!hasGround) return pieces;
  // In a strip 20 high the margin is 1, cut off at the strip's edges: a figure from 0.5 to 12.5
  // gets ground from 0 to 13.5.
  const margin = GROUND_MARGIN * height;
  return pieces.map((piece) =>
    onGround(piece.subs, {
      x0: Math.max(0, piece.x0 - margin),
      y0: Math.max(0, piece.y0 - margin),
      x1: Math.min(width, piece.x1 + margin),
      y1: Math.min(height, piece.y1 + margin),
    }),
  );
}

/**
 * The group takes the given box without measuring the sub-paths, so the box must enclose them.
 */
const onGround = (subs: readonly SubPath[], box: Box): Group => ({ ...box, subs: [rectangleOf(box), ...subs] });

/**
 * The minimum of 1.5 holds for strips up to 50 high.
 */
const gapFor = (height: number): number => Math.max(1.5, 0.03 * height);

/**
 * In a strip 20 high the longer side must reach 2.4 and the box area 4, so a long hairline fails
 * on area.
 */
const isBigEnough = (box: Box, height: number): boolean =>
  Math.max(widthOf(box), heightOf(box)) >= 0.12 * height && widthOf(box) * heightOf(box) >= 0.01 * height ** 2;

const inkLength = ({ subs }: Group): number => subs.reduce((sum, { len }) => sum + len, 0);

/**
 * Widths of 6 and 6.2 in a strip 20 high agree, since 0.2 is below 0.372 + 0.2. Ink length tells
 * apart figures that merely have similar boxes.
 */
function looksAlike(a: Group, b: Group, height: number): boolean {
  const agree = (measure: (group: Group) => number, share: number, slack: number) =>
    Math.abs(measure(a) - measure(b)) <= share * Math.max(measure(a), measure(b)) + slack * height;
  return agree(widthOf, 0.06, 0.01) && agree(heightOf, 0.06, 0.01) && agree(inkLength, 0.1, 0);
}
