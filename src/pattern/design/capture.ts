import { foldCode, type GarmentAnswers, numericValue, questionById, typedCode } from "#pattern/design/answers.ts";
import type { TileDocument } from "#pattern/design/engine-tiles.ts";
import { boundParams, resolveTappeSet, type TappeSetResolution } from "#pattern/design/resolve.ts";
import { chooseTappeSet, sameDesignName, type SetChoice } from "#pattern/design/set-choice.ts";
import { garmentDesignFieldsFromSnapshot, snapshotFromResolution } from "#pattern/design/snapshot.ts";
import { paramsOf } from "#pattern/design/stored-state.ts";
import { templateFor } from "#pattern/design/stored-template.ts";
import { sameEntry } from "#shared/business/pricing/compose-garment.ts";
import type { GarmentDesignFields } from "#shared/collections/garment-design/garment-design.schema.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";

export interface DesignSources extends GarmentAnswers {
  /** The line's sets, retired ones included. */
  readonly sets: readonly TappeSet[];
  readonly tiles: readonly TileDocument[];
  readonly memoryChoiceId?: string | undefined;
  /** The newest revision of a garment that is already ordered. Its set and tiles stay usable although retired since. */
  readonly previous?: FrozenDesign | undefined;
  /** The garment's answers before the amendment. */
  readonly entriesBefore?: GarmentAnswers["entries"] | undefined;
}

/** When it was frozen is only known of a stored revision. */
export type FrozenDesign = GarmentDesignFields & { readonly createdAt?: string };

/**
 * Returns what is frozen with a garment, or `null` when no set applies or it draws nothing. An amendment that does not
 * change the drawing returns `previous`: its set may have been edited since, and that alone must not change the garment.
 */
export function resolveGarmentDesign(sources: DesignSources): GarmentDesignFields | null {
  const { previous, entriesBefore } = sources;
  const design = freeze(sources);
  if (!design || !previous || !entriesBefore) return design;
  const before = freeze({ ...sources, entries: entriesBefore });
  return before?.drawingKey === design.drawingKey ? previous : design;
}

function freeze(sources: DesignSources): GarmentDesignFields | null {
  const resolution = resolveGarment(sources);
  const snapshot = resolution && snapshotFromResolution(resolution);
  return snapshot ? garmentDesignFieldsFromSnapshot(snapshot) : null;
}

/**
 * Leaves out of `entriesBefore` the answers that the newest revision does not show, so that the next amendment draws them.
 * There are some when a revision could not be stored, or when two tills amended the garment and one revision was refused.
 */
export function withDrawnAnswers<S extends Omit<DesignSources, "tiles">>(sources: S): S {
  const { previous, entriesBefore, sets } = sources;
  const set = sets.find(({ id }) => id === previous?.setId);
  // Once the set is edited, a difference no longer means that an answer has changed.
  if (!set || !previous?.createdAt || previous.createdAt < set.updatedAt) return sources;
  const isDrawn = (entry: GarmentEntry) => showsAnswer(previous, set, { ...sources, entries: [entry] });
  return { ...sources, entriesBefore: entriesBefore?.filter(isDrawn) };
}

/** Whether the design was drawn with the only answer in `answers`. */
function showsAnswer({ codes, state }: GarmentDesignFields, set: TappeSet, answers: GarmentAnswers): boolean {
  const question = questionById(answers, answers.entries[0]?.fieldId);
  const code = question && typedCode(question, answers);
  const template = templateFor(set);
  if (!question || code === undefined || template.status !== "ready") return true;
  const groups = set.groupBindings.filter(({ fieldId }) => fieldId === question.id);
  const params = set.paramBindings.filter(({ fieldId }) => fieldId === question.id);
  const options = answers.options.filter(({ fieldId }) => fieldId === question.id).map(({ label }) => foldCode(label));

  const showsStrips = groups.every(({ groupId }) => {
    const drawn = codes.find((entry) => entry.groupId === groupId)?.code;
    if (drawn === undefined) return !state.groupAssignments.some((one) => one.groupId === groupId && !one.tileId);
    // If no option has the drawn code any more, the chosen one was renamed.
    const isRenamed = question.inputType === "SELECT" && !options.includes(foldCode(drawn));
    return foldCode(drawn) === foldCode(code) || isRenamed;
  });
  if (!showsStrips || numericValue(question, answers) === undefined) return showsStrips;
  const [drawn, sizes] = [paramsOf(state), boundParams(set, template.def, answers)];
  return params.every(({ paramKey }) => drawn[paramKey] === sizes[paramKey]);
}

/** Returns `undefined` when no set applies. */
export function resolveGarment(sources: DesignSources): TappeSetResolution | undefined {
  const { previous } = sources;
  const { set } = chooseGarmentSet(sources);
  const tiles = previous ? withFrozenTiles(sources.tiles, previous) : sources.tiles;
  return set && resolveTappeSet({ ...withFrozenAnswers(sources, set), set, tiles });
}

/**
 * Returns the ids of all tiles that could be part of the garment's design, going by their codes. These give the same
 * design as the whole library would, so the other drawings need not be read.
 */
export function candidateTileIds(
  sources: Omit<DesignSources, "tiles">,
  library: readonly Pick<TileDocument, "id" | "code">[],
): string[] {
  const { set } = chooseGarmentSet(sources);
  const { groupBindings = [], codeAliases = [] } = set ?? {};
  const answers = set ? withFrozenAnswers(sources, set) : sources;
  const questions = groupBindings.flatMap(({ fieldId }) => questionById(answers, fieldId) ?? []);
  const typed = new Set(questions.flatMap((question) => typedCode(question, answers) ?? []).map(foldCode));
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

/**
 * Questions and options may have been deleted or renamed since the order. Answers that are still the same keep the strips
 * and sizes that they gave, or recording one measurement would change the rest of the drawing.
 */
function withFrozenAnswers(sources: Omit<DesignSources, "tiles">, set: TappeSet): GarmentAnswers {
  const { fields, options, entries, previous, entriesBefore = [] } = sources;
  if (previous?.setId !== set.id) return { fields, options, entries };
  const frozen = entries
    .filter((entry) => entriesBefore.some((before) => sameEntry(before, entry)))
    .map((entry) => ({ ...entry, ...frozenAnswer(previous, set, entry.fieldId) }));
  // Of two with the same id the first counts.
  return {
    entries,
    options: [
      ...frozen.flatMap(({ selectedOptions = [], code }) =>
        code === undefined ? [] : selectedOptions.map(({ optionId }) => ({ id: optionId, label: code })),
      ),
      ...options,
    ],
    fields: [
      ...fields,
      ...frozen.map(
        ({ fieldId, numberValue, selectedOptions, library }) =>
          ({
            id: fieldId,
            inputType: numberValue !== undefined ? "NUMBER" : selectedOptions ? "SELECT" : "TEXT",
            imageLibrary: library,
            active: false,
          }) as const,
      ),
    ],
  };
}

/** Returns the code that the answer gave, and the library of the tile that it found. */
function frozenAnswer({ codes, state, tiles }: GarmentDesignFields, { groupBindings }: TappeSet, fieldId: string) {
  const groupIds = groupBindings.filter((binding) => binding.fieldId === fieldId).map(({ groupId }) => groupId);
  const { groupId, code } = codes.find((entry) => entry.found && groupIds.includes(entry.groupId)) ?? {};
  const tileId = state.groupAssignments.find((assignment) => assignment.groupId === groupId)?.tileId;
  return { code, library: tiles.find(({ id }) => id === tileId)?.library };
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
