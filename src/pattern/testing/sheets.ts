import type { Point } from "#pattern/geometry/point.ts";
import { inPoly } from "#pattern/geometry/polygons.ts";
import { renderSheet } from "#pattern/render/render-sheet.ts";
import { clipOf, type SheetItem } from "#pattern/render/sheet.ts";
import { flatten } from "#pattern/render/tile-shapes.ts";
import type { EngineTile } from "#pattern/render/tile.ts";
import { build } from "#pattern/template/build.ts";
import { newSetParams, type ParamMap } from "#pattern/template/params.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";

/** 100 units high. Always a new object, which no cache knows yet. */
export const tileOf = (id: string, widthUnits: number, ...paths: string[]): EngineTile => ({
  id,
  name: id,
  widthUnits,
  heightUnits: 100,
  paths,
});

export const solidTile = () => tileOf("solid", 100, "M0 0 L100 0 L100 100 L0 100 Z");

/** Symmetric, with a hole of the same shape as its outline. */
export const ringTile = () => tileOf("ring", 100, "M50 0 L100 50 L50 100 L0 50 Z", "M50 25 L75 50 L50 75 L25 50 Z");

/** Not symmetric. */
export const sawTile = () => tileOf("saw", 70, "M0 100 C20 90 50 60 70 0 L70 100 Z");

export const points = (...numbers: number[]): Point[] =>
  Array.from({ length: numbers.length / 2 }, (_, i) => ({ x: numbers[2 * i]!, y: numbers[2 * i + 1]! }));

/** A new set with some parameters changed. `tileIdOf` fills its link groups. */
export function drawSet(
  changes: ParamMap,
  tiles: readonly EngineTile[],
  tileIdOf: (groupId: string) => string | null | undefined,
  rest: Partial<SetState> = {},
) {
  const params = { ...newSetParams(), ...changes };
  const built = build(params);
  const groups = [...built.lanes, ...built.stamps, ...built.fills].map(({ linkGroup }) => linkGroup);
  const state: SetState = {
    templateId: "balochi-set",
    params,
    groupAssignments: Object.fromEntries(groups.map((id) => [id, tileIdOf(id) ?? null])),
    laneOverrides: {},
    includeOutlines: false,
    unit: "mm",
    ...rest,
  };
  return { built, state, sheet: renderSheet(built, state, { tiles }) };
}

/** Tells whether a point is black when the items are painted from their path data. */
export function inkOf(items: readonly SheetItem[]): (point: Point) => boolean {
  const painted = items.map((item) => ({
    clip: clipOf(item),
    rings: flatten(tileOf("", 1, item.d), () => 16).map((ring) => points(...ring)),
  }));
  return ({ x, y }) =>
    painted.some(
      ({ clip, rings }) => (!clip || inPoly(clip, x, y)) && rings.filter((ring) => inPoly(ring, x, y)).length % 2 === 1,
    );
}
