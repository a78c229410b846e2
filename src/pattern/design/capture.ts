import { type SizedAnswers, typedCode } from "#pattern/design/answers.ts";
import type { TileDocument } from "#pattern/design/engine-tiles.ts";
import {
  chooseGarmentSet,
  keptDesign,
  type OrderedGarment,
  type SetChoiceSources,
} from "#pattern/design/garment-set.ts";
import { resolveOrderedGarment } from "#pattern/design/ordered-garment.ts";
import { resolveTappeSet, type TappeSetResolution } from "#pattern/design/resolve.ts";
import { garmentDesignFieldsFromSnapshot, snapshotFromResolution } from "#pattern/design/snapshot.ts";
import { tilesMeantBy, tileSpellings } from "#pattern/design/tile-lookup.ts";
import { appliedAttributesToEntries } from "#shared/business/pricing/applied-attributes.ts";
import { isGarmentDesignWithinSize } from "#shared/collections/garment-design/design-revisions.ts";
import type { GarmentDesignFields } from "#shared/collections/garment-design/garment-design.schema.ts";
import { MAX_TAPPE_PARAMS } from "#shared/constants/patterns.ts";

export interface DesignSources extends SetChoiceSources, SizedAnswers {
  readonly tiles: readonly TileDocument[];
}

/** Room for the ids, times and names that the order adds to make a document of the design. */
const DOCUMENT_RESERVE_CHARS = 2000;

/** Returns what is frozen with a garment, or `null` when its answers draw nothing. */
export function resolveGarmentDesign(sources: DesignSources): GarmentDesignFields | null {
  const resolution = resolveGarment(sources);
  return resolution ? frozenDesign(resolution) : null;
}

export function frozenDesign(resolution: TappeSetResolution): GarmentDesignFields | null {
  const snapshot = snapshotFromResolution(resolution);
  return snapshot && garmentDesignFieldsFromSnapshot(snapshot);
}

/** False for some strips that were traced from photographs. Such a design is not saved. */
export const fitsInDocument = (design: GarmentDesignFields): boolean =>
  design.state.params.length <= MAX_TAPPE_PARAMS && isGarmentDesignWithinSize(design, DOCUMENT_RESERVE_CHARS);

/** Returns a garment's drawing as it will be frozen; `undefined` when no set applies. */
export function resolveGarment(sources: DesignSources): TappeSetResolution | undefined {
  const { sets: _sets, pickedSetId: _choice, ordered, ...rest } = sources;
  const { set } = chooseGarmentSet(sources);
  if (!set) return undefined;
  const design = keptDesign(sources, set);
  return design && ordered
    ? resolveOrderedGarment({ ...rest, set }, { ...ordered, design })
    : resolveTappeSet({ ...rest, set });
}

/** Whether the set that an ordered garment was drawn from, or a tile of it, has changed since. */
export function isDrawnOtherwiseToday(
  { sets, ...sources }: Pick<DesignSources, "sets" | "tiles" | "fields" | "options" | "country">,
  { design, garment }: OrderedGarment,
): boolean {
  const today = resolveGarmentDesign({
    ...sources,
    sets: sets.filter(({ id, active }) => active && id === design.setId),
    pickedSetId: design.setId,
    entries: appliedAttributesToEntries(garment.appliedAttributes),
  });
  return today !== null && today.drawingKey !== design.drawingKey;
}

/**
 * Returns the ids of all tiles that could be part of the garment's design, going by their codes. These give the same
 * design as the whole library would, so the other drawings need not be read.
 */
export function candidateTileIds(
  sources: Omit<DesignSources, "tiles">,
  library: readonly Pick<TileDocument, "id" | "code">[],
): string[] {
  const { groupBindings = [], codeAliases } = chooseGarmentSet(sources).set ?? {};
  const spellings = tileSpellings(library);
  const typed = sources.fields.flatMap((question) => typedCode(question, sources) ?? []);
  const ids = new Set([
    ...groupBindings.map(({ tileId }) => tileId),
    ...typed.flatMap((code) => tilesMeantBy(code, codeAliases, spellings)),
  ]);
  return library.flatMap(({ id }) => (ids.has(id) ? id : [])).sort();
}
