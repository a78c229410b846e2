import { foldCode, type GarmentAnswers, questionById, typedCode } from "#pattern/design/answers.ts";
import type { TileDocument } from "#pattern/design/engine-tiles.ts";
import { resolveTappeSet, type TappeSetResolution } from "#pattern/design/resolve.ts";
import { chooseTappeSet, sameDesignName, type SetChoice } from "#pattern/design/set-choice.ts";
import { garmentDesignFieldsFromSnapshot, snapshotFromResolution } from "#pattern/design/snapshot.ts";
import type { GarmentDesignFields } from "#shared/collections/garment-design/garment-design.schema.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";

export interface DesignSources extends GarmentAnswers {
  /** The line's sets, retired ones included. */
  readonly sets: readonly TappeSet[];
  readonly tiles: readonly TileDocument[];
  readonly memoryChoiceId?: string | undefined;
  /** The newest revision of a garment that is already ordered. Its set and tiles stay usable although retired since. */
  readonly previous?: GarmentDesignFields | undefined;
}

/** Returns what is frozen with a garment, or `null` when no set applies or it draws nothing. */
export function resolveGarmentDesign(sources: DesignSources): GarmentDesignFields | null {
  const resolution = resolveGarment(sources);
  const snapshot = resolution && snapshotFromResolution(resolution);
  return snapshot ? garmentDesignFieldsFromSnapshot(snapshot) : null;
}

/** Returns `undefined` when no set applies. */
export function resolveGarment(sources: DesignSources): TappeSetResolution | undefined {
  const { previous } = sources;
  const { set } = chooseGarmentSet(sources);
  const tiles = previous ? withFrozenTiles(sources.tiles, previous) : sources.tiles;
  return set && resolveTappeSet({ ...sources, set, tiles });
}

/**
 * Returns the ids of all tiles that could be part of the garment's design, going by their codes. These give the same
 * design as the whole library would, so the other drawings need not be read.
 */
export function candidateTileIds(
  sources: Omit<DesignSources, "tiles">,
  library: readonly Pick<TileDocument, "id" | "code">[],
): string[] {
  const { groupBindings = [], codeAliases = [] } = chooseGarmentSet(sources).set ?? {};
  const questions = groupBindings.flatMap(({ fieldId }) => questionById(sources, fieldId) ?? []);
  const typed = new Set(questions.flatMap((question) => typedCode(question, sources) ?? []).map(foldCode));
  // A code may be followed by the letter of a variant.
  const couldMatch = ({ code }: { readonly code: string }) =>
    typed.has(foldCode(code)) || typed.has(foldCode(code).replace(/[a-z]$/, ""));
  const named = new Set([
    ...[...groupBindings, ...codeAliases.filter(couldMatch)].map(({ tileId }) => tileId),
    ...(sources.previous?.tiles.map(({ id }) => id) ?? []),
  ]);
  return library
    .filter((tile) => named.has(tile.id) || couldMatch(tile))
    .map(({ id }) => id)
    .sort();
}

/** An ordered garment keeps its own set, unless its answers now ask for one of another name. */
export function chooseGarmentSet({ previous, ...sources }: Omit<DesignSources, "tiles">): SetChoice {
  const choice = chooseTappeSet(sources);
  if (!previous) return choice;
  const { set, source } = choice;
  const asksForAnother = set && source === "question" && !sameDesignName(set.name, previous.setName);
  const own = sources.sets.find(({ id }) => id === previous.setId);
  return asksForAnother || !own || own === set ? choice : { ...choice, set: own, source: "memory" };
}

/** The garment's retired tiles come first, so that they win over a newer tile with the same code. */
function withFrozenTiles(tiles: readonly TileDocument[], previous: GarmentDesignFields): readonly TileDocument[] {
  const retired = previous.tiles.filter(({ id }) => !tiles.some((tile) => tile.id === id && tile.active));
  if (retired.length === 0) return tiles;
  // The drawing key replaces the revision: it changes with the tiles' drawings, which is all that the caches need.
  const revived = retired.map((tile) => ({
    ...tile,
    name: tile.code,
    active: true,
    version: 0,
    updatedAt: previous.drawingKey,
  }));
  return [...revived, ...tiles];
}
