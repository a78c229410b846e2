import type { SetState } from "#shared/business/tappe/set-state.ts";
import type { FrozenTile } from "#shared/collections/garment-design/garment-design.blocks.ts";
import { compareText } from "#shared/utils/compare-text.ts";

/** The part of a design's state that affects the drawing. */
type DrawnState = Pick<SetState, "templateId" | "params" | "groupAssignments" | "linkMap"> &
  Partial<Pick<SetState, "includeOutlines">>;

type DrawnTile = Pick<FrozenTile, "id" | "widthUnits" | "heightUnits" | "paths">;

/**
 * A fingerprint of everything that a sheet is drawn from: two designs with the same key draw the same sheet. Keys are
 * stored and compared across terminals and builds, so neither the order of these members nor the hash can ever change.
 */
export const drawingKeyOf = (
  setId: string,
  state: DrawnState,
  templateVersion: number,
  tiles: readonly DrawnTile[],
): string =>
  cyrb53(
    JSON.stringify([
      setId,
      state.templateId,
      templateVersion,
      sortedEntries(state.params),
      sortedEntries(state.groupAssignments),
      sortedEntries(state.linkMap ?? {}),
      state.includeOutlines ?? null,
      tiles
        .toSorted((a, b) => compareText(a.id, b.id))
        .map(({ id, widthUnits, heightUnits, paths }) => [id, widthUnits, heightUnits, paths]),
    ]),
  );

/** The public cyrb53 string hash, with seed 0, as 14 hexadecimal digits. */
export function cyrb53(text: string): string {
  let h1 = 0xdeadbeef;
  let h2 = 0x41c6ce57;
  for (let index = 0; index < text.length; index++) {
    const unit = text.charCodeAt(index);
    h1 = Math.imul(h1 ^ unit, 0x9e3779b1);
    h2 = Math.imul(h2 ^ unit, 0x5f356495);
  }
  h1 = Math.imul(h1 ^ (h1 >>> 16), 0x85ebca6b) ^ Math.imul(h2 ^ (h2 >>> 13), 0xc2b2ae35);
  h2 = Math.imul(h2 ^ (h2 >>> 16), 0x85ebca6b) ^ Math.imul(h1 ^ (h1 >>> 13), 0xc2b2ae35);
  return (2 ** 32 * (h2 & 0x1fffff) + (h1 >>> 0)).toString(16).padStart(14, "0");
}

const sortedEntries = (map: Readonly<Record<string, string | number | null>>) =>
  Object.entries(map).sort(([a], [b]) => compareText(a, b));
