import { type GarmentAnswers, questionById, typedCode } from "#pattern/design/answers.ts";
import { entryOf, type OrderedGarment, storedAnswers } from "#pattern/design/garment-set.ts";
import { boundParams, resolveTappeSet, type SetSources, type TappeSetResolution } from "#pattern/design/resolve.ts";
import { isStorableCode } from "#pattern/design/snapshot.ts";
import { paramsOf } from "#pattern/design/stored-state.ts";
import { templateFor } from "#pattern/design/stored-template.ts";
import { paramValue } from "#pattern/template/params.ts";
import { ADULT_WAJAB, sizedParams } from "#pattern/template/sizing.ts";
import { sameEntry } from "#shared/business/pricing/compose-garment.ts";
import { type GroupBinding, isCustomGroup } from "#shared/business/tappe/sets.ts";
import type { GarmentDesignFields } from "#shared/collections/garment-design/garment-design.schema.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";

/*
 * An amendment starts from the frozen design and draws anew only what the changed answers decide. Whatever happened since
 * the order to the set, its tiles and the order form does not reach the garment.
 */

/** Returns the drawing with the present answers. If they leave no strip at all, nothing is frozen and the old one stays. */
export function resolveOrderedGarment(sources: SetSources, ordered: OrderedGarment): TappeSetResolution {
  const stored = storedAnswers(ordered.garment);
  const isRedrawn = !showsAnswers(ordered, sources);
  const changed = [...sources.fields, ...stored.fields]
    .map(({ id }) => id)
    .filter((id) => isRedrawn || !sameEntry(entryOf(sources, id), entryOf(stored, id)));
  const amended = redraw(sources, ordered, changed);
  return amended.status === "ready" && amended.filledCount === 0 ? redraw(sources, ordered, []) : amended;
}

/** Draws the frozen design, with the sizes and strips that the `changed` questions decide taken from the answers. */
function redraw(
  { set, tiles, ...form }: SetSources,
  { design, garment }: OrderedGarment,
  changed: readonly string[],
): TappeSetResolution {
  const template = templateFor(design);
  if (template.status === "unavailable") return template;
  const { setName: name, templateId, templateVersion, state, drawingKey } = design;
  const stored = storedAnswers(garment);
  // An option that was chosen before keeps the label that it had then, and a question may have been deleted since.
  const answers = {
    ...form,
    options: [...stored.options, ...form.options],
    fields: [...form.fields, ...stored.fields],
  };

  const sizes = boundParams(set, template.def, answers);
  const changedSizes = set.paramBindings
    .filter(({ fieldId }) => changed.includes(fieldId))
    .flatMap(({ paramKey }) => (paramKey === "wajab" ? Object.keys(sizedParams(ADULT_WAJAB)) : [paramKey]))
    .flatMap((key) => {
      const size = paramValue(sizes, key);
      return size === undefined ? [] : [[key, size] as const];
    });
  const changedStrips = questionsOfStrips(design, set, stored).filter(
    ({ groupId, fieldId = "" }) => changed.includes(fieldId) && codeFrom(answers, fieldId) !== codeIn(design, groupId),
  );
  const keptStrips = state.groupAssignments
    .filter(({ groupId }) => !changedStrips.some((strip) => strip.groupId === groupId))
    .map(({ groupId, tileId = null }) => {
      const code = codeIn(design, groupId);
      return { groupId, tileId, ...(code !== undefined && { code }) };
    });
  const groupBindings = [...keptStrips.map(({ groupId }) => ({ groupId, source: "none" as const })), ...changedStrips];
  const frozenTile = { active: true, version: 0, updatedAt: drawingKey };
  return resolveTappeSet({
    ...answers,
    tiles,
    set: { ...set, ...state, name, templateId, templateVersion, groupBindings, updatedAt: drawingKey },
    kept: {
      params: { ...paramsOf(state), ...Object.fromEntries(changedSizes) },
      groups: keptStrips,
      tiles: design.tiles.map((tile) => ({ ...tile, ...frozenTile, name: tile.code })),
    },
  });
}

/**
 * Returns the strips that come from an answer. The set may ask another question for a strip by now, so the answer that the
 * frozen strip came from counts first.
 */
function questionsOfStrips(design: GarmentDesignFields, set: TappeSet, stored: GarmentAnswers): GroupBinding[] {
  const asked = set.groupBindings.filter(({ source }) => source === "field");
  const fixed = design.state.groupAssignments.filter(({ groupId, tileId }) => tileId && !codeIn(design, groupId));
  // The frozen sheet has none of the links that were made since.
  const onSheet = [...design.state.groupAssignments, ...asked.filter(({ groupId }) => !isCustomGroup(groupId))];
  return [...new Set(onSheet.map(({ groupId }) => groupId))].flatMap((groupId) => {
    const today = asked.find((binding) => binding.groupId === groupId)?.fieldId;
    const code = codeIn(design, groupId);
    const given = stored.fields.map(({ id }) => id).filter((id) => code !== undefined && codeFrom(stored, id) === code);
    const fieldId = given.length !== 1 || given.includes(today ?? "") ? today : given[0];
    return !fieldId || fixed.some((strip) => strip.groupId === groupId) ? [] : [{ groupId, source: "field", fieldId }];
  });
}

/**
 * The newest revision does not show the stored answers when a later one was refused, as after two tills amended the garment,
 * or could not be stored. That can only be told while the set is as it was when the garment was ordered.
 */
function showsAnswers({ design, garment }: OrderedGarment, { set, country }: SetSources): boolean {
  const template = templateFor(set);
  if (set.updatedAt > garment.createdAt || template.status === "unavailable") return true;
  const stored = storedAnswers(garment);
  const sizes = boundParams(set, template.def, { ...stored, country });
  const drawn = paramsOf(design.state);
  return (
    set.paramBindings.every(({ paramKey }) => sizes[paramKey] === drawn[paramKey]) &&
    design.state.groupAssignments.every(({ groupId }) => {
      const asked = set.groupBindings.find((binding) => binding.groupId === groupId);
      const code = asked?.source === "field" ? codeFrom(stored, asked.fieldId) : undefined;
      return code === codeIn(design, groupId) || (code !== undefined && !isStorableCode(code));
    })
  );
}

const codeIn = ({ codes }: GarmentDesignFields, groupId: string) =>
  codes.find((entry) => entry.groupId === groupId)?.code;

function codeFrom(answers: GarmentAnswers, fieldId: string | undefined): string | undefined {
  const question = questionById(answers, fieldId);
  return question && typedCode(question, answers);
}
