import { type ParsedPath, transformParsedInto } from "#pattern/geometry/path-data.ts";
import type { Affine, Polygon } from "#pattern/geometry/point.ts";
import { ringsToPath } from "#pattern/geometry/ring-text.ts";

/** A sheet ready to paint, in millimetres. Its items are shared between renders and never changed. */
export interface RenderedSheet {
  readonly width: number;
  readonly height: number;
  readonly layers: readonly SheetLayer[];
}

export interface SheetLayer {
  /** The id of a part, or "outlines". */
  readonly name: string;
  readonly items: readonly SheetItem[];
  /** The outlines are stroked. Every other item is filled by itself, in black, under the even-odd rule. */
  readonly stroke?: true;
}

export interface SheetItem {
  /** Path data. A `PathItem` builds it when it is first read. */
  readonly d: string;
  readonly clip?: Polygon;
}

/** The polygon that an item is painted inside, if it has one that encloses anything. */
export const clipOf = ({ clip }: Pick<SheetItem, "clip">): Polygon | undefined =>
  clip && clip.length >= 3 ? clip : undefined;

/** Copies of one tile. */
export interface AffineRun {
  readonly pp: readonly ParsedPath[];
  /** Six numbers for each copy: its map from tile units to millimetres. */
  readonly ms: readonly number[];
}

/** A closed polygon as x0, y0, x1, y1 and so on. */
export type Ring = readonly number[];

interface PathContent {
  readonly aff?: readonly AffineRun[];
  readonly rings?: readonly Ring[];
  readonly raw?: string;
}

/** An item that keeps its copies as matrices, so that a canvas can paint it without ever building its text. */
export class PathItem implements SheetItem, PathContent {
  readonly clip?: Polygon;
  readonly aff?: readonly AffineRun[];
  readonly rings?: readonly Ring[];
  readonly raw?: string;
  /** The original item, if this is a differently clipped copy. Use it as the key when caching drawing paths. */
  readonly base?: PathItem;
  #data?: string;

  constructor(clip: Polygon | undefined, content: PathContent = {}, base?: PathItem) {
    this.clip = clip;
    this.aff = content.aff;
    this.rings = content.rings;
    this.raw = content.raw;
    this.base = base;
  }

  get d(): string {
    return this.base ? this.base.d : (this.#data ??= pathDataOf(this));
  }

  withClip(clip: Polygon): PathItem {
    return new PathItem(clip, this, this.base ?? this);
  }
}

/** The map of each copy of a run. */
export function copiesOf({ ms }: AffineRun): Affine[] {
  const copies: Affine[] = [];
  for (let start = 0; start < ms.length; start += 6) copies.push(ms.slice(start, start + 6) as unknown as Affine);
  return copies;
}

function pathDataOf({ raw, aff = [], rings = [] }: PathContent): string {
  const texts = raw ? [raw] : [];
  for (const run of aff) {
    for (const map of copiesOf(run)) {
      for (const path of run.pp) transformParsedInto(path, map, texts);
    }
  }
  if (rings.length > 0) texts.push(ringsToPath(rings));
  return texts.join(" ");
}
