import {
  foldCode,
  type GarmentAnswers,
  numericValue,
  type Question,
  questionById,
  typedCode,
} from "#pattern/design/answers.ts";
import type { TileDocument } from "#pattern/design/engine-tiles.ts";
import { boundParams, resolveTappeSet, type TappeSetResolution } from "#pattern/design/resolve.ts";
import { chooseTappeSet, sameDesignName, type SetChoice } from "#pattern/design/set-choice.ts";
import { garmentDesignFieldsFromSnapshot, isStorableCode, snapshotFromResolution } from "#pattern/design/snapshot.ts";
import { paramsOf } from "#pattern/design/stored-state.ts";
import { templateFor } from "#pattern/design/stored-template.ts";
import type { ParamMap } from "#pattern/template/params.ts";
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
  /** `previous` does not show all earlier answers. Set by `withDrawnAnswers`. */
  readonly isOutdated?: boolean;
}

/** When it was frozen is only known of a stored revision. */
export type FrozenDesign = GarmentDesignFields & { readonly createdAt?: string };

/** Returns what is frozen with a garment: `previous` while its answers draw the same, `null` when they draw nothing. */
export function resolveGarmentDesign(sources: DesignSources): GarmentDesignFields | null {
  const resolution = resolveGarment(sources);
  const snapshot = resolution && snapshotFromResolution(resolution);
  if (!snapshot) return null;
  const { previous } = sources;
  return previous && !isRedrawn(sources, resolution) ? previous : garmentDesignFieldsFromSnapshot(snapshot);
}

/** Whether an amendment changes the drawing. The set may have been edited since the order, and that alone must not. */
export function isRedrawn(sources: DesignSources, amended: TappeSetResolution): boolean {
  const { previous, entriesBefore, isOutdated } = sources;
  if (!previous || !entriesBefore || isOutdated) return true;
  const before = resolveGarment({ ...sources, entries: entriesBefore });
  return before?.status !== "ready" || amended.status !== "ready" || before.renderKey !== amended.renderKey;
}

/**
 * Finds the earlier answers that the newest revision does not show, so that the next amendment draws them. There are some
 * when a revision could not be stored, or when two tills amended the garment and one revision was refused.
 */
export function withDrawnAnswers<S extends Omit<DesignSources, "tiles">>(sources: S): S {
  const { previous, entriesBefore, sets, fields } = sources;
  const set = sets.find(({ id }) => id === previous?.setId);
  // Once the set is edited, a difference no longer means that an answer has changed.
  if (!entriesBefore || !set || !previous?.createdAt || previous.createdAt < set.updatedAt) return sources;
  const template = templateFor(set);
  if (template.status !== "ready") return sources;
  const answers = { ...sources, entries: entriesBefore };
  const sizes = boundParams(set, template.def, answers);
  const undrawn = fields.filter((field) => !showsAnswer(previous, set, { field, answers, sizes })).map(({ id }) => id);
  const drawn = entriesBefore.filter(({ fieldId }) => !undrawn.includes(fieldId));
  return { ...sources, entriesBefore: drawn, isOutdated: undrawn.length > 0 };
}

function showsAnswer(
  { codes, state }: GarmentDesignFields,
  { groupBindings, paramBindings }: TappeSet,
  given: { readonly field: Question; readonly answers: GarmentAnswers; readonly sizes: ParamMap },
): boolean {
  const { field, answers, sizes } = given;
  const typed = typedCode(field, answers);
  // Its question or option has changed, so it cannot be compared.
  if (typed === undefined && answers.entries.some(({ fieldId }) => fieldId === field.id)) return true;
  const code = typed !== undefined && isStorableCode(typed) ? foldCode(typed) : undefined;
  const drawnSizes = paramsOf(state);
  const options = answers.options.filter(({ fieldId }) => fieldId === field.id).map(({ label }) => foldCode(label));
  // An option that is not offered any more was renamed or deleted, which does not change the answer.
  const isOffered = (text: string) => field.inputType !== "SELECT" || options.includes(foldCode(text));

  const showsStrips = groupBindings
    .filter(({ source, fieldId }) => source === "field" && fieldId === field.id)
    .every(({ groupId }) => {
      const drawn = codes.find((entry) => entry.groupId === groupId)?.code;
      if (drawn !== undefined) return foldCode(drawn) === code || !isOffered(drawn);
      const isGap = state.groupAssignments.some((entry) => entry.groupId === groupId && !entry.tileId);
      return code === undefined || !isGap;
    });
  // Without a number the size comes from the set, or from the question for the size of the whole.
  const sizeKeys =
    numericValue(field, answers) === undefined ? [] : paramBindings.filter(({ fieldId }) => fieldId === field.id);
  const showsSizes = sizeKeys.every(
    ({ paramKey }) => drawnSizes[paramKey] === sizes[paramKey] || !isOffered(String(drawnSizes[paramKey])),
  );
  return showsStrips && showsSizes;
}

/** Returns `undefined` when no set applies. */
export function resolveGarment(sources: DesignSources): TappeSetResolution | undefined {
  const { previous } = sources;
  const { set } = chooseGarmentSet(sources);
  const tiles = previous ? withFrozenTiles(sources.tiles, previous) : sources.tiles;
  const drawn = previous?.setId === set?.id ? previous : undefined;
  return set && resolveTappeSet({ ...withFrozenAnswers(sources, set), set, tiles, drawn });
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
 * Questions and options may have been deleted, renamed or given another kind since the order. Answers that are still the
 * same keep the strips and sizes that they gave, or recording one measurement would change the rest of the drawing.
 */
function withFrozenAnswers(sources: Omit<DesignSources, "tiles">, set: TappeSet): GarmentAnswers {
  const { fields, options, entries, previous, entriesBefore = [] } = sources;
  if (previous?.setId !== set.id) return { fields, options, entries };
  const frozen = entries
    .filter((entry) => entriesBefore.some((before) => sameEntry(before, entry)))
    .map((entry) => ({ ...entry, code: frozenCode(previous, set, entry, options) }));
  const questions = frozen.map(({ fieldId, numberValue, selectedOptions }): Question => ({
    id: fieldId,
    inputType: numberValue !== undefined ? "NUMBER" : selectedOptions ? "SELECT" : "TEXT",
    active: false,
  }));
  const isOfOtherKind = ({ id, inputType }: Question) =>
    questions.some((question) => question.id === id && question.inputType !== inputType);
  // Of two with the same id the first counts.
  return {
    entries,
    options: [
      ...frozen.flatMap(({ selectedOptions = [], code }) =>
        code === undefined ? [] : selectedOptions.map(({ optionId }) => ({ id: optionId, label: code })),
      ),
      ...options,
    ],
    fields: [...fields.filter((field) => !isOfOtherKind(field)), ...questions],
  };
}

/** Returns the code with which the chosen option found its tile. */
function frozenCode(
  { codes }: GarmentDesignFields,
  { groupBindings }: TappeSet,
  { fieldId, selectedOptions }: GarmentEntry,
  options: GarmentAnswers["options"],
): string | undefined {
  const groupIds = groupBindings.filter((binding) => binding.fieldId === fieldId).map(({ groupId }) => groupId);
  const found = codes.filter((entry) => entry.found && groupIds.includes(entry.groupId)).map(({ code }) => code);
  // The set may have been edited since, so that one of the groups shows what another question gave.
  const label = options.find(({ id }) => id === selectedOptions?.[0]?.optionId)?.label.trim();
  return found.find((code) => code === label) ?? found[0];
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
