/*
 * Tints the sheet's items according to their state and marks some of them with badges.
 * `paintItems` runs in millimetres and lays the tints over each other, from empty items up to the
 * selected one, so a later tint shows above an earlier one. On the way it collects a map of
 * badges, which the caller hands to `paintBadges` once the context is back in pixels. The helpers
 * that find linked items also decide which items count as related.
 */
import { bandPolygon, laneAt } from "#pattern/design/hit-tests.ts";
import { atomOf, GROUP_COLORS, linkGroups } from "#pattern/design/link-groups.ts";
import type { SheetItem } from "#pattern/design/sheet-items.ts";
import type { Point } from "#pattern/geometry/point.ts";
import { polyBox } from "#pattern/geometry/polygons.ts";
import { perObject } from "#pattern/render/memo.ts";
import type { Lane } from "#pattern/template/built-geometry.ts";
import { linePath, polyPath } from "#ui/builder/canvas/art-paths.ts";
import { AMBER, hexA, TEAL } from "#ui/builder/canvas/constants.ts";
import { accent } from "#ui/builder/canvas/paint/palette.ts";
import {
  circlesPath,
  DASHED,
  type PaintStyle,
  offset,
  type Painting,
  paintPath,
} from "#ui/builder/canvas/paint/pen.ts";
import { drawBadge } from "#ui/builder/canvas/paint/symbols.ts";
import type { Scene } from "#ui/builder/canvas/scene.ts";
import { isInView, toScreen, type ViewTransform } from "#ui/builder/canvas/view-transform.ts";

const highlight = (fill: string, edge: string, dash?: PaintStyle["dash"]): PaintStyle => ({
  fill,
  edge,
  dash,
  width: 1.25,
});

/**
 * One item can receive several of these in a single painting. The fills are translucent, so they
 * add up and the artwork stays visible beneath.
 */
const LOOKS = {
  empty: { fill: accent(0.06), edge: accent(0.5), dash: [5, 4] },
  emptyArea: { fill: accent(0.035), edge: accent(0.55), dash: [2, 4], width: 1.2, round: true },
  linked: highlight(hexA(AMBER, 0.26), AMBER),
  dropScope: highlight(hexA(AMBER, 0.22), AMBER, DASHED),
  dropTarget: highlight(accent(0.3), TEAL),
  hoverLinked: highlight(hexA(AMBER, 0.16), AMBER, DASHED),
  hovered: highlight(accent(0.14), accent(0.8)),
  picked: highlight(accent(0.26), TEAL),
  selected: highlight(accent(0.24), TEAL),
} satisfies Record<string, PaintStyle>;

/** The items that get a badge: with their place among the picked ones, or else with a chain link. */
type Badges = Map<SheetItem, number | undefined>;

/** Tints the items, in millimetres. Their badges are drawn later, above the labels. */
export function paintItems(painting: Painting): Badges {
  const { scene, state } = painting;
  const { multiIds, showLinks } = scene.data;
  const selected = scene.selectedItem;
  const badges: Badges = new Map();
  const tint = (items: readonly SheetItem[], style: PaintStyle) =>
    items.forEach((item) => paintItem(painting, item, style));
  // Tints the others but not `item`, which gets a stronger tint of its own later. All of them get
  // a chain badge, unless `item` has no partners.
  const tintGroup = (item: SheetItem, others: readonly SheetItem[], style: PaintStyle) => {
    tint(others, style);
    if (others.length > 0) for (const member of [item, ...others]) badges.set(member, undefined);
  };

  for (const item of scene.items) {
    if (scene.isEmpty(item)) tint([item], item.kind === "fill" ? LOOKS.emptyArea : LOOKS.empty);
  }
  if (showLinks) {
    linkGroups(scene.items, scene.data.state).forEach(({ ids }, index) => {
      // Colours start again when there are more groups than colours: with 6 colours, the group at
      // index 6 gets the first one. The remainder keeps the index in range.
      const colour = GROUP_COLORS[index % GROUP_COLORS.length]!;
      tint(itemsWithIds(scene, ids), highlight(hexA(colour, 0.2), colour));
    });
  }
  if (selected) tintGroup(selected, linkedWithSelection(scene), LOOKS.linked);

  const target = scene.item(state.drop?.itemId);
  if (target) {
    // A drop meant for this item only shows its twins as the scope, and without chain badges, as
    // `tint` leaves the map alone.
    if (state.drop?.only) tint(twinsOf(scene, target), LOOKS.dropScope);
    else tintGroup(target, scene.linkedWith(target), LOOKS.dropScope);
    tint([target], LOOKS.dropTarget);
  }

  const hovered = scene.item(state.hover.itemId);
  if (hovered && hovered !== selected && !state.gesture?.handleDrag) {
    // Link hints are left out while items are being picked or a drop has a target, so they do not
    // mix with those marks.
    if (multiIds.length === 0 && !target) tintGroup(hovered, scene.linkedWith(hovered), LOOKS.hoverLinked);
    tint([hovered], LOOKS.hovered);
  }

  const picked = itemsWithIds(scene, multiIds);
  tint(picked, LOOKS.picked);
  // Replaces a chain badge set earlier for the same item. Places follow the order of picking in
  // `multiIds` and start at 1, which matters because `paintBadges` takes a falsy place for a link.
  for (const item of picked) badges.set(item, multiIds.indexOf(item.id) + 1);
  if (selected && multiIds.length === 0) tint([selected], LOOKS.selected);
  return badges;
}

export function paintBadges({ context, view, state }: Painting, badges: Badges): void {
  for (const [item, place] of badges) {
    const at = badgePoint(item, view);
    if (isInView(at, state.viewport.size)) drawBadge(context, at, place ? TEAL : AMBER, place?.toString());
  }
}

/** None while items are being picked: only the picks are marked then. */
export const linkedWithSelection = (scene: Scene): SheetItem[] =>
  scene.selectedItem && scene.data.multiIds.length === 0 ? scene.linkedWith(scene.selectedItem) : [];

/**
 * Twins are compared by identity, so `item` must come from `scene.items` itself to be left out.
 */
export const twinsOf = (scene: Scene, item: SheetItem): SheetItem[] =>
  atomOf(scene.items, item.id).filter((twin) => twin !== item);

/**
 * The result keeps the order of the sheet, not that of `ids`, so the place of a pick has to be
 * looked up separately.
 */
const itemsWithIds = (scene: Scene, ids: readonly string[]) => scene.items.filter(({ id }) => ids.includes(id));

function paintItem({ context, view }: Painting, item: SheetItem, style: PaintStyle): void {
  if (item.kind === "fill") paintPath(context, polyPath(item.fill.area), style, view.s);
  else if (item.kind === "stamp") paintPath(context, circlesPath(item.stamp.at, item.stamp.size / 2), style, view.s);
  else {
    // The body of a lane is a thick stroke along its centre line. No scale is passed, so the width
    // stays in millimetres, unlike that of the edges below.
    paintPath(context, centreLineOf(item.lane), { edge: style.fill, width: item.lane.width });
    paintPath(context, edgesOf(item.lane), { ...style, fill: undefined }, view.s);
  }
}

/**
 * Paths are in the lane's own millimetres, so a change of zoom does not make them stale.
 */
const centreLineOf = perObject(({ path, closed }: Lane) => linePath(path, closed));

/**
 * The band of a closed lane holds two rings one after the other: with 40 path points, the first 40
 * belong to one edge and the rest to the other. Each ring is closed separately, or a line would
 * cross the lane between them.
 */
const edgesOf = perObject((lane: Lane): Path2D => {
  const band = bandPolygon(lane);
  if (!lane.closed) return linePath(band, true);
  const edges = linePath(band.slice(0, lane.path.length), true);
  edges.addPath(linePath(band.slice(lane.path.length), true));
  return edges;
});

function badgePoint(item: SheetItem, view: ViewTransform): Point {
  if (item.kind === "lane") return toScreen(view, laneAt(item.lane, 0.1));
  if (item.kind === "stamp") {
    // A stamp without centres gets no real position, only NaN.
    const [first = { x: NaN, y: NaN }] = item.stamp.at;
    // Sits 10 px above the first stamp's rim: a 12 mm stamp at 3 px per mm puts it 18 + 10 = 28 px
    // above the centre.
    return offset(toScreen(view, first), 0, -(item.stamp.size / 2) * view.s - 10);
  }
  const { x0, y0 } = polyBox(item.fill.area);
  // Measured from the corner of the bounding box, so in a slanted area the badge may lie outside
  // the shape.
  return offset(toScreen(view, { x: x0, y: y0 }), 14, 14);
}
