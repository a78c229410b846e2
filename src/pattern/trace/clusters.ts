/*
 * Sorts sub-paths into figures in two steps. First it joins those whose boxes nearly touch,
 * directly or in chains, using a union-find forest over their indexes. Then a group too wide for
 * its strip can be cut at the columns where little stands. Both steps only hand whole sub-paths
 * from group to group, so none is cut or lost.
 */
import { type Group, groupOf, middleOf, type SubPath, widthOf } from "#pattern/trace/sub-paths.ts";
import { groupBy } from "#shared/utils/group-by.ts";

/** In strip heights. */
const SPLIT_ABOVE = 1.15;
const MIN_PIECE = 0.45;
/**
 * Narrow groups are still sampled at 40 places; wider ones get about one column per unit.
 */
const MIN_COLUMNS = 40;
const VALLEY_SHARE = 0.4;

/** Groups the sub-paths whose boxes lie within the gap of each other, directly or through others. */
export function cluster(subs: readonly SubPath[], gap: number): Group[] {
  const parents = subs.map((_, index) => index);
  const rootOf = (index: number): number => {
    let at = index;
    // A root is its own parent. Each step hooks a node to its grandparent, which shortens later
    // walks.
    while (parents[at] !== at) at = parents[at] = parents[parents[at]!]!;
    return at;
  };
  const indexed = subs.map((sub, index) => ({ sub, index }));
  const fromLeft = indexed.toSorted((a, b) => a.sub.x0 - b.sub.x0);
  for (const [position, { sub, index }] of fromLeft.entries()) {
    // The list is sorted by left edge, so the first box that starts beyond the gap ends the
    // search: the rest start no further left.
    for (let later = position + 1; later < subs.length && fromLeft[later]!.sub.x0 - sub.x1 <= gap; later++) {
      const other = fromLeft[later]!;
      if (Math.max(other.sub.y0 - sub.y1, sub.y0 - other.sub.y1) <= gap) parents[rootOf(other.index)] = rootOf(index);
    }
  }
  const members = groupBy(indexed, ({ index }) => rootOf(index)).values();
  return Array.from(members, (group) => groupOf(group.map(({ sub }) => sub)));
}

/** Cuts a wide group where its ink is thin. Sub-paths stay whole, and go to the side on which their middle lies. */
export function splitAtValleys(group: Group, height: number): Group[] {
  if (widthOf(group) <= SPLIT_ABOVE * height) return [group];
  const cuts: number[] = [];
  for (const valley of valleysOf(group)) {
    // A cut needs enough width on both sides, measured from the previous cut and to the group's
    // right edge.
    if (Math.min(valley - (cuts.at(-1) ?? group.x0), group.x1 - valley) >= MIN_PIECE * height) cuts.push(valley);
  }
  if (cuts.length === 0) return [group];
  // Sub-paths left of the first cut get the key -1. The keys then put the pieces in order from
  // left to right.
  const pieces = groupBy(group.subs, (sub) => cuts.findLastIndex((cut) => cut <= middleOf(sub)));
  return [...pieces].sort(([a], [b]) => a - b).map(([, subs]) => groupOf(subs));
}

/** The thinnest column of each run of thin columns that has thick ones on both sides. */
function valleysOf(group: Group): number[] {
  const count = Math.max(MIN_COLUMNS, Math.ceil(widthOf(group)));
  const fromTop = group.subs.toSorted((a, b) => a.y0 - b.y0);
  const columns = Array.from({ length: count }, (_, i) => {
    const x = group.x0 + ((i + 0.5) * widthOf(group)) / count;
    return { x, coverage: coverageAt(fromTop, x) };
  });
  // If the tallest column covers 14, columns under 5.6 are thin.
  const threshold = VALLEY_SHARE * columns.reduce((most, { coverage }) => Math.max(most, coverage), 0);
  const valleys: number[] = [];
  let thinnest: (typeof columns)[number] | undefined;
  // Starting at the first thick column leaves out a thin left end. A thin right end is never
  // pushed, because no thick column follows it.
  for (const column of columns.slice(columns.findIndex(({ coverage }) => coverage >= threshold))) {
    if (column.coverage >= threshold) {
      if (thinnest) valleys.push(thinnest.x);
      thinnest = undefined;
    } else if (!thinnest || column.coverage < thinnest.coverage) thinnest = column;
  }
  return valleys;
}

/**
 * Adds up the heights of the boxes at x, counting overlaps once. This needs the list sorted by
 * top: boxes from 4 to 10 and from 8 to 15 give 6 + 5 = 11.
 */
function coverageAt(fromTop: readonly SubPath[], x: number): number {
  let covered = 0;
  let bottom = -Infinity;
  for (const { x0, y0, x1, y1 } of fromTop) {
    if (x < x0 || x > x1 || y1 <= bottom) continue;
    covered += y1 - Math.max(y0, bottom);
    bottom = y1;
  }
  return covered;
}
