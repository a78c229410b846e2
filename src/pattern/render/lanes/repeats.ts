import { type Affine, moved } from "#pattern/geometry/point.ts";
import { type Knot, knotPsi, knotS } from "#pattern/render/lanes/knots.ts";
import type { LaneSeg } from "#pattern/render/lanes/layout.ts";
import { bendRing, type RibbonSection, sectionsOf, smoothZone } from "#pattern/render/lanes/ribbon.ts";
import type { Ring } from "#pattern/render/sheet.ts";
import { flatTile } from "#pattern/render/tile-shapes.ts";
import type { EngineTile } from "#pattern/render/tile.ts";

/** Repeats overlap by this many millimetres, and strips reach as far beyond their lane, so that no hairline shows. */
export const SEAM_BLEED = 0.15;

/** The repeats of a tile along one run: a chain of segments that the strip bends through. */
export class Repeats {
  readonly segs: readonly LaneSeg[];
  readonly tile: EngineTile;
  /** The lane's width with its bleed. */
  readonly width: number;
  readonly length: number;
  readonly #starts: number[] = [];
  readonly #knots: Knot[] = [];
  #sections?: readonly RibbonSection[];

  constructor(segs: readonly LaneSeg[], tile: EngineTile, width: number) {
    this.segs = segs;
    this.tile = tile;
    this.width = width;
    let start = 0;
    for (const { knots, len } of segs) {
      this.#starts.push(start);
      for (const { s, psi } of knots) {
        const last = this.#knots.at(-1);
        if (!last || Math.abs(start + s - last.s) > 1e-9) this.#knots.push({ s: start + s, psi });
      }
      start += len;
    }
    this.length = start;
  }

  phaseAt(arcLength: number): number {
    return knotPsi(this.#knots, arcLength);
  }

  /** The map of a repeat that lies in one straight stretch. Undefined for one that has to bend. */
  flatCopy(repeat: number): Affine | undefined {
    const { middle, pitch } = this.#spanOf(repeat);
    const span = pitch + SEAM_BLEED;
    const index = this.#straightStretchOf(middle - span / 2, middle + span / 2);
    if (index < 0) return undefined;

    const { start, u, n, g } = this.segs[index]!;
    const topLeft = moved(moved(start, u, middle - (g * span) / 2 - this.#starts[index]!), n, this.width / 2);
    const along = (g * span) / this.tile.widthUnits;
    const inward = -this.width / this.tile.heightUnits;
    return [u.x * along, u.y * along, n.x * inward, n.y * inward, topLeft.x, topLeft.y];
  }

  /** One ring for each of `flatTile`. */
  bentCopy(repeat: number): Ring[] {
    const { tile, width } = this;
    const sections = (this.#sections ??= sectionsOf(this.segs, width));
    const bleed = 1 + SEAM_BLEED / this.#spanOf(repeat).pitch;
    const alongTheRun = (ring: Ring) => {
      const placed = ring.slice();
      for (let i = 0; i < ring.length; i += 2) {
        placed[i] = knotS(this.#knots, repeat + 0.5 + (ring[i]! / tile.widthUnits - 0.5) * bleed);
        placed[i + 1] = width / 2 - (ring[i + 1]! * width) / tile.heightUnits;
      }
      return placed;
    };
    return flatTile(tile).map(({ ring }) => bendRing(alongTheRun(ring), sections));
  }

  #spanOf(repeat: number) {
    const from = knotS(this.#knots, repeat);
    const to = knotS(this.#knots, repeat + 1);
    return { middle: (from + to) / 2, pitch: Math.max(Math.abs(to - from), 1e-6) };
  }

  /** The run's first and last stretch are open towards its ends. */
  #straightStretchOf(from: number, to: number): number {
    return this.segs.findIndex((seg, index) => {
      const start = this.#starts[index]!;
      const zone = smoothZone(seg, this.width);
      return (index === 0 || from >= start + zone) && (index === this.segs.length - 1 || to <= start + seg.len - zone);
    });
  }
}

/** The repeats that reach into the phases from `low` to `high`. */
export function repeatsBetween(low: number, high: number): number[] {
  const first = Math.floor(low);
  return Array.from({ length: Math.ceil(high) - first }, (_, index) => first + index);
}

/** Neighbours overlap, and the even-odd rule would leave that empty: even and odd repeats never share an item. */
export const parityOf = (repeat: number): 0 | 1 => (repeat % 2 === 0 ? 0 : 1);
