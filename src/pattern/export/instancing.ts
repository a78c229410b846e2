// A sheet repeats each tile hundreds of times. An export writes such a shape once and places it by matrices.
import { fitAffine, mapBetween } from "#pattern/export/affine-fit.ts";
import { isCommand, NUM_RE, type ParsedPath, parsePath, pathBBox } from "#pattern/geometry/path-data.ts";
import { type Affine, type Box, IDENTITY, type Polygon } from "#pattern/geometry/point.ts";
import { boxesOverlap } from "#pattern/geometry/polygons.ts";
import { perObject } from "#pattern/render/memo.ts";
import { type AffineRun, copiesOf, PathItem, type RenderedSheet, type SheetItem } from "#pattern/render/sheet.ts";

/** How far a point of a placed shape may lie from the point that it stands for, in millimetres. */
const TOL = 0.02;
/** Path data is rounded to hundredths. */
const ROUNDING = 0.005;

/** A shape as its first copy lies on the sheet. */
export interface TileSymbol {
  readonly id: number;
  readonly d: string;
}

export const symbolBox = ({ d }: TileSymbol): Box => pathBBox(parsePath(d));

export interface SymbolUse {
  readonly sym: number;
  readonly m: Affine;
}

export type InstancedItem =
  | { readonly kind: "inline"; readonly d: string; readonly clip?: Polygon }
  | { readonly kind: "inst"; readonly uses: readonly SymbolUse[]; readonly clip?: Polygon };

export interface InstancedLayer {
  readonly name: string;
  readonly stroke?: true;
  readonly items: readonly InstancedItem[];
}

interface InstancedSheet {
  readonly layers: readonly InstancedLayer[];
  readonly symbols: readonly TileSymbol[];
}

export function instanceSheet(sheet: RenderedSheet): InstancedSheet {
  const shapes = new Shapes();
  const filled = sheet.layers.flatMap(({ stroke, items }) => (stroke ? [] : items));
  // Items that repeat a shape come first, so that a single copy finds its shape wherever on the sheet that is made.
  const usesOf = new Map(filled.map((item) => [item, shapes.placeRepeated(item)]));
  for (const [item, uses] of usesOf) if (!uses) usesOf.set(item, shapes.placeSingle(item));

  const layers = sheet.layers.map((layer) => ({
    ...layer,
    items: layer.items.map((item): InstancedItem => {
      const uses = layer.stroke ? undefined : usesOf.get(item);
      return uses ? { kind: "inst", uses, clip: item.clip } : { kind: "inline", d: item.d, clip: item.clip };
    }),
  }));
  return { layers, symbols: shapes.symbols };
}

/**
 * Copies of a tile come with their matrices, so their text, which runs to tens of megabytes with traced tiles,
 * is never built, and a copy is never taken apart. Only other path data is searched for repeats.
 */
class Shapes {
  readonly symbols: TileSymbol[] = [];
  readonly #ofTile = new Map<readonly ParsedPath[], { sym: number; placedBy: Affine }[]>();
  readonly #ofSignature = new Map<string, { sym: number; pts: readonly number[] }[]>();

  placeRepeated(item: SheetItem): SymbolUse[] | undefined {
    const run = tileCopiesOf(item);
    if (run) return run.ms.length > 6 ? (this.#placeKnownTile(run) ?? this.#placeNewTile(run)) : undefined;
    const subpaths = subpathsOf(item);
    for (let period = 1; period <= subpaths.length / 2; period++) {
      const groups = repeatingGroups(subpaths, period);
      const uses = groups && this.#placeGroups(groups);
      if (uses) return uses;
    }
    return undefined;
  }

  /** Does not create a shape, because a single subpath is not worth a reference. */
  placeSingle(item: SheetItem): SymbolUse[] | undefined {
    const run = tileCopiesOf(item);
    if (run) return closedSubpathCount(run.pp) >= 2 ? this.#placeKnownTile(run) : undefined;
    const subpaths = subpathsOf(item);
    const known = subpaths.length >= 2 ? this.#knownShapeOf(joined(subpaths)) : undefined;
    return known && [{ sym: known.sym, m: known.m }];
  }

  #placeKnownTile(run: AffineRun): SymbolUse[] | undefined {
    for (const { sym, placedBy } of this.#ofTile.get(run.pp) ?? []) {
      const uses = placeCopies(run, sym, placedBy);
      if (uses) return uses;
    }
    return undefined;
  }

  #placeNewTile(run: AffineRun): SymbolUse[] | undefined {
    const shape = { sym: this.symbols.length, placedBy: copiesOf(run)[0]! };
    const uses = closedSubpathCount(run.pp) > 0 ? placeCopies(run, shape.sym, shape.placedBy) : undefined;
    if (!uses) return undefined;
    this.symbols.push({ id: shape.sym, d: firstCopyOf(run) });
    this.#ofTile.set(run.pp, [...(this.#ofTile.get(run.pp) ?? []), shape]);
    return uses;
  }

  #placeGroups([first, ...others]: readonly Subpath[]): SymbolUse[] | undefined {
    if (!first) return undefined;
    const known = this.#knownShapeOf(first);
    const { sym, pts, m } = known ?? { sym: this.symbols.length, pts: first.pts, m: IDENTITY };
    const maps = others.map((group) => fitAffine(pts, group.pts, TOL));
    if (!maps.every((map) => map !== undefined)) return undefined;
    if (!known) {
      this.symbols.push({ id: sym, d: first.d });
      this.#ofSignature.set(first.sig, [...(this.#ofSignature.get(first.sig) ?? []), { sym, pts }]);
    }
    return [m, ...maps].map((map) => ({ sym, m: map }));
  }

  #knownShapeOf(group: Subpath) {
    for (const shape of this.#ofSignature.get(group.sig) ?? []) {
      const m = fitAffine(shape.pts, group.pts, TOL);
      if (m) return { ...shape, m };
    }
    return undefined;
  }
}

/** The copies of an item that holds nothing else. */
const tileCopiesOf = (item: SheetItem): AffineRun | undefined =>
  item instanceof PathItem && item.aff?.length === 1 && !item.rings && !item.raw ? item.aff[0] : undefined;

/** Undefined when the shape would be enlarged so much that its rounding shows. */
function placeCopies(run: AffineRun, sym: number, placedBy: Affine): SymbolUse[] | undefined {
  const maps = copiesOf(run).map((copy) => mapBetween(placedBy, copy));
  const growth = ([a, b, c, d]: Affine) => Math.max(Math.abs(a) + Math.abs(c), Math.abs(b) + Math.abs(d));
  return maps.every((map) => (growth(map) + 1) * ROUNDING <= TOL) ? maps.map((m) => ({ sym, m })) : undefined;
}

const firstCopyOf = perObject(
  ({ pp, ms }: AffineRun) => new PathItem(undefined, { aff: [{ pp, ms: ms.slice(0, 6) }] }).d,
);

/** 0 unless the paths are nothing but closed subpaths. */
const closedSubpathCount = perObject((paths: readonly ParsedPath[]): number => {
  const subpaths = paths
    .map(({ ops }) => ops.join(""))
    .join("")
    .split("Z");
  return subpaths.pop() === "" && subpaths.every((ops) => /^M[LC]*$/.test(ops)) ? subpaths.length : 0;
});

/** One closed subpath, or several in a row: their command letters, their numbers and their text. */
interface Subpath {
  readonly sig: string;
  readonly pts: readonly number[];
  readonly d: string;
}

/** Bent repeats and seam patches are all different, and too long to search for repeats. */
const subpathsOf = (item: SheetItem): readonly Subpath[] =>
  item instanceof PathItem && item.rings ? [] : (splitSubpaths(item.d) ?? []);

/** Undefined unless every subpath runs from an M to a Z. */
function splitSubpaths(data: string): Subpath[] | undefined {
  const subpaths: Subpath[] = [];
  let open: { sig: string; pts: number[]; start: number } | undefined;
  for (const { 0: token, index } of data.matchAll(NUM_RE)) {
    if (!isCommand(token)) open?.pts.push(Number(token));
    else if (token === "M" && !open) open = { sig: "M", pts: [], start: index };
    else if (!open || !"LCZ".includes(token)) return undefined;
    else if (token !== "Z") open.sig += token;
    else {
      subpaths.push({ sig: `${open.sig}Z`, pts: open.pts, d: data.slice(open.start, index + 1) });
      open = undefined;
    }
  }
  return open ? undefined : subpaths;
}

const joined = (subpaths: readonly Subpath[]): Subpath => ({
  sig: subpaths.map(({ sig }) => sig).join("|"),
  pts: subpaths.flatMap(({ pts }) => pts),
  d: subpaths.map(({ d }) => d).join(" "),
});

/** Each group is filled separately, so groups must not overlap: a hole separated from its outline would turn black. */
function repeatingGroups(subpaths: readonly Subpath[], period: number): Subpath[] | undefined {
  if (subpaths.length % period !== 0 || subpaths.some(({ sig }, i) => sig !== subpaths[i % period]!.sig)) {
    return undefined;
  }
  const groups = Array.from({ length: subpaths.length / period }, (_, i) =>
    joined(subpaths.slice(i * period, (i + 1) * period)),
  );
  const boxes = groups.map(({ pts }) => pathBBox({ nums: pts }));
  return boxes.some((box, i) => boxes.slice(i + 1).some((other) => boxesOverlap(box, other, 0))) ? undefined : groups;
}
