// A run of segments as a ribbon: places a point given by its arc length and its distance from the centre line.
import { mitreOf } from "#pattern/geometry/offsets.ts";
import { moved, type Point } from "#pattern/geometry/point.ts";
import type { Segment } from "#pattern/render/lanes/prepare.ts";
import type { Ring } from "#pattern/render/sheet.ts";

/** The longest straight piece of a bent edge, in millimetres. */
const BEND_STEP = 0.5;
/** Far more than an edge inside its tile ever needs. It keeps a stray coordinate from taking for ever. */
const MOST_STEPS = 500;

/** A cross-section at the arc length `c`. At a smooth vertex it is slanted, along the mitre. */
export interface RibbonSection {
  readonly c: number;
  readonly base: Point;
  readonly w: Point;
  readonly perp: boolean;
}

/** How far the strip bends on either side of a smooth vertex of a segment. */
export const smoothZone = ({ len }: Segment, width: number): number => Math.min(2 * width, len / 2);

export function sectionsOf(segments: readonly Segment[], width: number): RibbonSection[] {
  const sections: RibbonSection[] = [];
  let start = 0;
  segments.forEach((segment, index) => {
    const add = (along: number, neighbour?: Segment) => {
      const [c, perp, last] = [start + along, !neighbour, sections.at(-1)];
      if (last && Math.abs(last.c - c) <= 1e-9 && last.perp === perp) return;
      const w = neighbour ? mitreOf(segment.n, neighbour.n) : segment.n;
      sections.push({ c, base: moved(segment.start, segment.u, along), w, perp });
    };
    const zone = smoothZone(segment, width);
    add(0, segments[index - 1]);
    if (segment.startSmooth && zone > 0) add(zone);
    if (segment.endSmooth && zone > 0) add(segment.len - zone);
    add(segment.len, segments[index + 1]);
    start += segment.len;
  });
  return sections;
}

/** Takes a ring of arc lengths and offsets to the sheet. Edges get more points where the ribbon bends them. */
export function bendRing(ring: Ring, sections: readonly RibbonSection[]): Ring {
  const bent: number[] = [];
  let cell = cellAt(sections, ring[0]!, 0);
  for (let i = 0; i < ring.length; i += 2) {
    const next = i + 2 < ring.length ? i + 2 : 0;
    const c = ring[i]!;
    const q = ring[i + 1]!;
    const dc = ring[next]! - c;
    const dq = ring[next + 1]! - q;
    const endCell = cellAt(sections, ring[next]!, cell);
    // Nearly every edge of a traced tile is short and stays in its cell.
    if (endCell === cell && Math.abs(dc) <= BEND_STEP && Math.abs(dq) <= BEND_STEP)
      appendPoint(bent, sections, cell, c, q);
    else {
      let from = 0;
      for (const to of pieceEnds(sections, c, dc)) {
        cell = cellAt(sections, c + (dc * (from + to)) / 2, cell);
        appendPiece(bent, sections, cell, c + dc * from, q + dq * from, dc * (to - from), dq * (to - from));
        from = to;
      }
    }
    cell = endCell;
  }
  // Copied to drop the array's spare capacity, because tens of thousands of these are kept.
  return bent.slice();
}

/** Appends a piece of an edge that lies within one cell, from (c, q) by (dc, dq), without its end point. */
function appendPiece(
  bent: number[],
  sections: readonly RibbonSection[],
  cell: number,
  c: number,
  q: number,
  dc: number,
  dq: number,
): void {
  const isStraight = sections[cell]!.perp && sections[cell + 1]?.perp;
  const length = Math.max(Math.abs(dc), Math.abs(dq));
  const steps = isStraight ? 1 : Math.min(Math.ceil(length / BEND_STEP) || 1, MOST_STEPS);
  for (let step = 0; step < steps; step++)
    appendPoint(bent, sections, cell, c + (dc * step) / steps, q + (dq * step) / steps);
}

function appendPoint(bent: number[], sections: readonly RibbonSection[], cell: number, c: number, q: number): void {
  const from = sections[cell]!;
  const to = sections[cell + 1] ?? from;
  const t = to.c - from.c > 1e-12 ? (c - from.c) / (to.c - from.c) : 0;
  bent.push((1 - t) * (from.base.x + q * from.w.x) + t * (to.base.x + q * to.w.x));
  bent.push((1 - t) * (from.base.y + q * from.w.y) + t * (to.base.y + q * to.w.y));
}

/** The index of the section before an arc length, sought from a cell nearby. The first and last reach beyond the run. */
function cellAt(sections: readonly RibbonSection[], c: number, nearby: number): number {
  let cell = nearby;
  while (cell > 0 && c <= sections[cell]!.c) cell--;
  while (cell < sections.length - 2 && c > sections[cell + 1]!.c) cell++;
  return cell;
}

/** The shares of an edge at which it crosses a section, ascending, and then 1. */
function pieceEnds(sections: readonly RibbonSection[], c: number, dc: number): number[] {
  const ends: number[] = [];
  for (const section of Math.abs(dc) > 1e-12 ? sections : []) {
    const t = (section.c - c) / dc;
    if (t > 1e-9 && t < 1 - 1e-9) ends.push(t);
  }
  if (dc < 0) ends.reverse();
  ends.push(1);
  return ends;
}
