/*
 * Finds the period at which a strip's traced figures repeat and cuts the strip into cells of that
 * length. For each candidate period and phase, the figures are sorted into windows by their
 * middles, windows that stick out of the strip are dropped, and neighbouring cells are compared
 * box by box. The score is their mean similarity less a penalty for figures that a window boundary
 * cuts. Periods grow from short to long, and the search ends after one whose best phase scores
 * above GOOD_SCORE.
 */
import { heightOf, middleOf, type SubPath, widthOf } from "#pattern/trace/sub-paths.ts";
import { groupBy } from "#shared/utils/group-by.ts";

/** The sub-paths in one period of a strip. */
export interface Cell {
  readonly subs: readonly SubPath[];
  readonly start: number;
}

interface Windows {
  readonly period: number;
  readonly phase: number;
}

const PERIOD_GROWTH = 1.006;
const PHASES = 60;
const BOUNDARY_MARGIN = 0.5;
const CROSSING_WEIGHT = 3;
const MIN_SIMILARITY = 0.8;
const GOOD_SCORE = 0.75;

/** The cells of the shortest period at which the strip repeats well, else of the best one, if there is any. */
export function periodicCells(subs: readonly SubPath[], width: number, height: number): Cell[] | undefined {
  // From a period of 0 the search would never advance.
  if (height <= 0) return undefined;
  const tolerance = 0.035 * height + 1;
  let best: { cells?: Cell[]; score: number } = { score: -Infinity };
  for (let period = height / 2; period <= width / 2 + 1e-6 && best.score <= GOOD_SCORE; period *= PERIOD_GROWTH) {
    for (let step = 0; step < PHASES; step++) {
      const windows = { period, phase: (step * period) / PHASES };
      const cells = cellsOf(subs, windows).filter(
        ({ start }) => start >= -tolerance && start + period <= width + tolerance,
      );
      const similarity = meanSimilarity(cells, tolerance);
      // Fewer than two cells give 0 and stop here, so an empty list never reaches the division by
      // its length.
      if (similarity < MIN_SIMILARITY) continue;
      const crossed = subs.filter((sub) => isCrossed(sub, windows)).length;
      // With 3 of 60 figures cut, the score loses 3 * 3 / 60 = 0.15.
      const score = similarity - (CROSSING_WEIGHT * crossed) / subs.length;
      if (score > best.score + 1e-9) best = { cells, score };
    }
  }
  return best.cells;
}

const cellsOf = (subs: readonly SubPath[], { period, phase }: Windows): Cell[] =>
  [...groupBy(subs, (sub) => Math.floor((middleOf(sub) - phase) / period))]
    .sort(([a], [b]) => a - b)
    .map(([index, members]) => ({ subs: members, start: phase + index * period }));

function isCrossed({ x0, x1 }: SubPath, { period, phase }: Windows): boolean {
  // The first boundary at or after x0: with period 50 and phase 10, a box from 55 to 70 meets 60
  // and is cut.
  const boundary = phase + Math.ceil((x0 - phase) / period) * period;
  return boundary > x0 + BOUNDARY_MARGIN && boundary < x1 - BOUNDARY_MARGIN;
}

function meanSimilarity(cells: readonly Cell[], tolerance: number): number {
  const scores = cells.slice(1).map((cell, i) => cellSimilarity(cells[i]!, cell, tolerance));
  return scores.reduce((sum, score) => sum + score, 0) / Math.max(1, scores.length);
}

/** The share of sub-paths whose box has a twin in the other cell. */
function cellSimilarity(first: Cell, second: Cell, tolerance: number): number {
  const near = (a: number, b: number) => Math.abs(a - b) <= tolerance;
  const unmatched = [...second.subs];
  for (const sub of first.subs) {
    const twin = unmatched.findIndex(
      (other) =>
        near(sub.x0 - first.start, other.x0 - second.start) &&
        near(sub.y0, other.y0) &&
        near(widthOf(sub), widthOf(other)) &&
        near(heightOf(sub), heightOf(other)),
    );
    if (twin >= 0) unmatched.splice(twin, 1);
  }
  // Dividing by the larger count makes surplus figures cost: 3 twins between cells of 3 and 4 give
  // 0.75.
  return (second.subs.length - unmatched.length) / Math.max(1, first.subs.length, second.subs.length);
}
