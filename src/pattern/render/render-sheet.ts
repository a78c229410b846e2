/*
 * Turns built geometry into named layers of drawable items, and caches the costly steps in memos
 * shared by all calls. Lanes are drawn and cached uncut, and the holes of their part are cut out
 * afterwards, so moving a hole leaves the drawn strips valid. Stamps and fills take the holes into
 * account while placing motifs, so there the holes belong to the key. Keys are built from values,
 * except that a tile is represented by its uid. Cached items are handed out again as the same
 * objects, so they must not be changed.
 */
import { offsetPolyline } from "#pattern/geometry/offsets.ts";
import { polyToPath } from "#pattern/geometry/path-data.ts";
import type { Point, Polygon } from "#pattern/geometry/point.ts";
import { boxesOverlap, cutOut, polyBox } from "#pattern/geometry/polygons.ts";
import { drawLane } from "#pattern/render/lanes/draw-lane.ts";
import { Memo2, MEMO_CAP, perObject, uidOf } from "#pattern/render/memo.ts";
import { fillArea, stampItems } from "#pattern/render/motifs.ts";
import { cornerFitCap } from "#pattern/render/rules.ts";
import type { PathItem, RenderedSheet, SheetItem, SheetLayer } from "#pattern/render/sheet.ts";
import { type EngineTile, type TileLibrary, tilesById } from "#pattern/render/tile.ts";
import type { BuiltGeometry, Fill, Lane, Stamp } from "#pattern/template/built-geometry.ts";
import { resolveTileId } from "#pattern/template/tile-resolution.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";

/**
 * Fills a sheet's geometry with the tiles that the state assigns: one layer for each part that has any ink, then the
 * outlines. The result depends on the arguments alone. What has not changed since an earlier call is not drawn again.
 * A draft has no patches over the hairlines at corners, and is only for the screen.
 */
export function renderSheet(
  built: BuiltGeometry,
  state: SetState,
  library: TileLibrary,
  { draft = false } = {},
): RenderedSheet {
  const tiles = tilesById(library);
  const tileOf = (item: Lane | Stamp | Fill) => {
    const id = resolveTileId(state, item);
    const tile = id ? tiles.get(id) : undefined;
    return tile && tile.heightUnits > 0 ? tile : undefined;
  };
  const holesOf = (partId: string) => built.cuts.filter((cut) => cut.partIds.includes(partId)).map(({ hole }) => hole);
  // A Map keeps the order in which keys were first set, so listing the parts here fixes the order
  // of the layers, whichever of the loops below adds items first.
  const itemsByPart = new Map(built.parts.map(({ id }): [string, SheetItem[]] => [id, []]));
  const add = (partId: string, items: readonly SheetItem[]) =>
    itemsByPart.set(partId, [...(itemsByPart.get(partId) ?? []), ...items]);

  const cap = cornerFitCap(state.params.cornerFit);
  for (const lane of built.lanes) {
    const tile = tileOf(lane);
    // Each hole cuts what the one before it left. Without holes, reduce returns the cached list
    // itself.
    if (tile && tile.widthUnits > 0)
      add(lane.partId, holesOf(lane.partId).reduce(cutItems, cachedLane(lane, tile, cap, draft)));
  }
  for (const stamp of built.stamps) {
    const tile = tileOf(stamp);
    // Width is not checked here, since a stamp is scaled by the longer side of its tile, and the
    // height is already known to be above zero.
    if (tile) add(stamp.partId, cachedStamp(stamp, tile, holesOf(stamp.partId)));
  }
  for (const fill of built.fills) {
    const tile = tileOf(fill);
    if (tile && tile.widthUnits > 0) add(fill.partId, cachedFill(fill, tile, holesOf(fill.partId)));
  }
  for (const { partId, polys } of built.solids) add(partId, polys.map(polygonItem));

  const layers: SheetLayer[] = [...itemsByPart]
    .filter(([, items]) => items.length > 0)
    .map(([name, items]) => ({ name, items }));
  if (state.includeOutlines) layers.push({ name: "outlines", stroke: true, items: outlinesOf(built) });
  return { width: built.sheet.width, height: built.sheet.height, layers };
}

/** A bent lane of a traced tile holds megabytes, and dragging its size makes a new one every frame. */
const RING_NUMBERS_PER_GENERATION = 4_000_000;

const numbersIn = ({ rings = [] }: PathItem): number => rings.reduce((sum, { length }) => sum + length, 0);
/**
 * Only rings count. Lanes of 1,600,000 numbers weigh 0.4 each, so three bring the sum to 1.2, and
 * the next lane that is not in the current generation starts a new one.
 */
const laneWeight = (items: readonly PathItem[]): number =>
  items.reduce((sum, item) => sum + numbersIn(item), 0) / RING_NUMBERS_PER_GENERATION;

const laneMemo = new Memo2(MEMO_CAP, laneWeight);
const stampMemo = new Memo2<readonly PathItem[]>(MEMO_CAP);
const fillMemo = new Memo2<readonly PathItem[]>(MEMO_CAP);
const outlineMemo = new Memo2<readonly SheetItem[]>(MEMO_CAP);
/** The last few holes of each item: a dragged pocket makes a new hole every frame. */
const cutMemo = perObject<PathItem, Memo2<readonly PathItem[]>>(() => new Memo2(4));

/**
 * The separators keep different points apart: 1,23 and 12,3 would otherwise read the same.
 */
const ptsKey = (points: readonly Point[]): string => points.map(({ x, y }) => `${x},${y};`).join("");
const polysKey = (polygons: readonly Polygon[]): string => polygons.map(ptsKey).join("|");

function cachedLane(lane: Lane, tile: EngineTile, cap: number, draft: boolean) {
  const { id, width, outward, closed, capY, path, smooth } = lane;
  // Whatever drawLane comes to read from the lane must be added here, or a change to it would
  // bring back the old strip.
  const key = [id, width, outward, closed, capY, ptsKey(path), smooth, uidOf(tile), cap, draft].join("|");
  return laneMemo.get(key, () => drawLane(lane, tile, cap, draft));
}

function cachedStamp(stamp: Stamp, tile: EngineTile, holes: readonly Polygon[]) {
  // The id is needed because it decides whether the motifs are mirrored.
  const key = [stamp.id, stamp.size, ptsKey(stamp.at), uidOf(tile), polysKey(holes)].join("|");
  return stampMemo.get(key, () => stampItems(stamp, tile, holes));
}

function cachedFill(fill: Fill, tile: EngineTile, holes: readonly Polygon[]) {
  const { id, mode, motifSize, gap, count, stem, area } = fill;
  // A missing count joins as empty text, which stays distinct from a count of 0.
  const key = [id, mode, motifSize, gap, count, stem, ptsKey(area), uidOf(tile), polysKey(holes)].join("|");
  return fillMemo.get(key, () => fillArea(fill, tile, holes));
}

/** Only strips are cut. Motifs stay whole or are left out. */
function cutItems(items: readonly PathItem[], hole: Polygon): readonly PathItem[] {
  const key = ptsKey(hole);
  const box = polyBox(hole);
  return items.flatMap((item) => {
    if (item.clip && !boxesOverlap(polyBox(item.clip), box, 0)) return item;
    // The memo belongs to the item being cut. It returns the same pieces for the same hole, so the
    // memos of those pieces are found again when a second hole is cut.
    return cutMemo(item).get(key, () => {
      const clip = item.clip && cutOut(item.clip, hole);
      // An unchanged clip keeps the item itself, and with it its identity and its own memo. If
      // nothing is left of the clip, the item is dropped.
      if (clip === item.clip) return [item];
      return clip ? [item.withClip(clip)] : [];
    });
  });
}

const polygonItem = (polygon: Polygon): SheetItem => ({ d: polyToPath(polygon, true) });

function outlinesOf({ parts, lanes }: BuiltGeometry): SheetItem[] {
  // The prefixes p: and l: keep parts and lanes apart in the memo they share.
  const ofParts = parts.map(({ outline }) => outlineMemo.get(`p:${polysKey(outline)}`, () => outline.map(polygonItem)));
  const ofLanes = lanes.map(({ path, width, closed }) =>
    outlineMemo.get(`l:${width}|${closed}|${ptsKey(path)}`, () =>
      (["left", "right"] as const).map((side) => ({
        d: polyToPath(offsetPolyline(path, width / 2, side, closed), closed),
      })),
    ),
  );
  return [...ofParts, ...ofLanes].flat();
}
