import { foldCode, numericValue, type Question, questionById, type SizedAnswers } from "#pattern/design/answers.ts";
import type { TileDocument } from "#pattern/design/engine-tiles.ts";
import { type ReadyResolution, resolveTappeSet } from "#pattern/design/resolve.ts";
import { paramsOf } from "#pattern/design/stored-state.ts";
import { buildStored, templateFor } from "#pattern/design/stored-template.ts";
import { OVERHANG_TOLERANCE } from "#pattern/template/overhang.ts";
import type { ParamMap } from "#pattern/template/params.ts";
import { ADULT_WAJAB, sizedParams, wajabOf } from "#pattern/template/sizing.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";
import type { AttributeOption } from "#shared/collections/attribute-option/attribute-option.schema.ts";
import { numberEntry } from "#shared/collections/order-draft/draft-edits.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";

/*
 * A shared design is edited on a canvas that shows one garment. Each finished edit of the canvas is split here: what an
 * answer decides becomes this garment's answer, and the rest is a change of the design.
 */

export interface EditedGarment extends Pick<SizedAnswers, "fields" | "entries" | "country"> {
  /** The design with its own sizes, and with its links as they are after the edit. */
  readonly set: TappeSet;
  readonly options: readonly Pick<AttributeOption, "id" | "fieldId" | "label" | "active">[];
  readonly tiles: readonly TileDocument[];
}

interface SplitEdit {
  readonly set: TappeSet;
  readonly entries: readonly GarmentEntry[];
  /** The garment with both. */
  readonly resolution: ReadyResolution;
  /** The questions that decide what was edited, and whose answer cannot express the edit. */
  readonly refusedBy: readonly string[];
}

const SIZED_KEYS = new Set(Object.keys(sizedParams(ADULT_WAJAB)));

/** `shown` is the canvas before the edit, `wanted` after it. */
export function splitEdit(garment: EditedGarment, shown: SetState, wanted: SetState): SplitEdit {
  const refusedBy: string[] = [];
  let { set, entries } = withSizes(garment, shown, wanted, refusedBy);

  const drawn = resolve({ ...garment, set, entries }).state.groupAssignments;
  const answered = new Set<string>();
  for (const { groupId, source, fieldId } of set.groupBindings) {
    const question = source === "field" ? questionById(garment, fieldId) : undefined;
    const tileId = wanted.groupAssignments[groupId] ?? null;
    const isEdited = tileId !== (shown.groupAssignments[groupId] ?? null) && tileId !== drawn[groupId];
    if (!question || !isEdited || answered.has(question.id)) continue;
    const entry = answerDrawing({ ...garment, set, entries }, question, groupId, tileId);
    if (!entry) refusedBy.push(question.id);
    else {
      answered.add(question.id);
      entries = withEntry(entries, entry);
    }
  }
  return { set, entries, resolution: resolve({ ...garment, set, entries }), refusedBy };
}

/** Returns the question that decides a size where the canvas can't change it: its answer only follows from another size. */
export function questionFixing(garment: EditedGarment, paramKey: string, wajab: number): Question | undefined {
  const decider = deciderOf(garment, paramKey, wajab);
  return decider && !questionSetting(garment, paramKey) ? decider : undefined;
}

export const isSizeAnswered = (garment: EditedGarment, paramKey: string, wajab: number): boolean =>
  deciderOf(garment, paramKey, wajab) !== undefined;

function withSizes(
  garment: EditedGarment,
  shown: SetState,
  wanted: SetState,
  refusedBy: string[],
): Pick<EditedGarment, "set" | "entries"> {
  let { entries } = garment;
  const changed = Object.keys(wanted.params).filter((key) => wanted.params[key] !== shown.params[key]);
  const isWholeSet = changed.includes("wajab");
  const own: Record<string, number> = {};
  for (const key of changed) {
    const value = wanted.params[key] ?? 0;
    // The other sizes only follow, and one with an answer of its own keeps that.
    const decider = deciderOf(garment, isWholeSet && SIZED_KEYS.has(key) ? "wajab" : key, wajabOf(wanted.params));
    const question = isWholeSet && key !== "wajab" ? undefined : questionSetting(garment, key);
    if (!decider) own[key] = value;
    else if (question) entries = withEntry(entries, numberEntry(question, round(value)));
    else if (!isWholeSet || !SIZED_KEYS.has(key)) refusedBy.push(decider.id);
  }
  if ("sheetMode" in own || "sheetWidth" in own || "sheetHeight" in own) {
    Object.assign(own, ownSheetSize(garment.set, { ...paramsOf(garment.set), ...own }, shown));
  }
  const kept = garment.set.params.map(({ key, value }) => ({ key, value: own[key] ?? value }));
  const added = Object.entries(own).flatMap(([key, value]) =>
    kept.some((param) => param.key === key) ? [] : [{ key, value }],
  );
  return { set: { ...garment.set, params: [...kept, ...added] }, entries };
}

/** A side of the sheet that has the size of this garment's pieces takes the size of the design's own instead. */
function ownSheetSize(set: TappeSet, own: ParamMap, shown: SetState): ParamMap {
  const template = templateFor(set);
  if (template.status === "unavailable") return {};
  const { sheet } = buildStored(template.def, shown.params);
  const { content } = buildStored(template.def, own);
  const before = paramsOf(set);
  const isFixed = Math.round(before.sheetMode ?? 0) === 1;
  const side = (key: "sheetWidth" | "sheetHeight", ofGarment: number, ofDesign: number) =>
    Math.abs((own[key] ?? ofGarment) - ofGarment) > OVERHANG_TOLERANCE
      ? {}
      : { [key]: (isFixed && before[key]) || Math.round(ofDesign) };
  return {
    ...side("sheetWidth", sheet.width, content.width),
    ...side("sheetHeight", sheet.height, content.height),
  };
}

/**
 * The question whose answer gives a size its value on a canvas of the size `wajab`: its own, or that for the size of the
 * whole set. At the design's own size that one leaves all others as the design has them.
 */
function deciderOf(garment: EditedGarment, paramKey: string, wajab: number): Question | undefined {
  const answered = (key: string) =>
    garment.set.paramBindings
      .filter((binding) => binding.paramKey === key)
      .flatMap(({ fieldId }) => questionById(garment, fieldId) ?? [])
      .findLast((question) => numericValue(question, garment) !== undefined);
  const followsSet = SIZED_KEYS.has(paramKey) && wajab !== wajabOf(paramsOf(garment.set));
  return answered(paramKey) ?? (followsSet ? answered("wajab") : undefined);
}

/** The question with which a size can be set for one garment. Of several bound to it, the last one counts. */
const questionSetting = (garment: EditedGarment, paramKey: string): Question | undefined =>
  garment.set.paramBindings
    .filter((binding) => binding.paramKey === paramKey)
    .flatMap(({ fieldId }) => questionById(garment, fieldId) ?? [])
    .findLast(({ inputType, active }) => inputType === "NUMBER" && active);

/** Returns the answer with which the question puts the tile on the group, or `undefined` if there is none. */
function answerDrawing(
  garment: EditedGarment,
  question: Question,
  groupId: string,
  tileId: string | null,
): GarmentEntry | undefined {
  const emptied = { fieldId: question.id };
  const tile = garment.tiles.find(({ id }) => id === tileId);
  const aliases = (garment.set.codeAliases ?? []).filter((alias) => alias.tileId === tileId).map(({ code }) => code);
  // A motif's own code may end in a variant's letter, which the question leaves out.
  const codes = tile && question.active ? [tile.code, tile.code.slice(0, -1), ...aliases].filter(Boolean) : [];
  const answers = codes.flatMap((code): GarmentEntry[] => {
    if (question.inputType === "TEXT") return [{ ...emptied, textValue: code }];
    if (question.inputType === "NUMBER") return [numberEntry(question, Number(code))];
    return garment.options
      .filter(({ fieldId, active, label }) => fieldId === question.id && active && foldCode(label) === foldCode(code))
      .map(({ id }) => ({ ...emptied, selectedOptions: [{ optionId: id, quantity: 1 }] }));
  });
  return (tileId === null ? [emptied] : answers).find((entry) => {
    const { state } = resolve({ ...garment, entries: withEntry(garment.entries, entry) });
    return (state.groupAssignments[groupId] ?? null) === tileId;
  });
}

function resolve(garment: EditedGarment): ReadyResolution {
  const resolution = resolveTappeSet(garment);
  if (resolution.status === "unavailable") throw new Error(`The design cannot be drawn: ${resolution.reason}`);
  return resolution;
}

const withEntry = (entries: readonly GarmentEntry[], entry: GarmentEntry): GarmentEntry[] => [
  ...entries.filter(({ fieldId }) => fieldId !== entry.fieldId),
  entry,
];

/** As precisely as the size panel writes it. */
const round = (size: number) => Math.round(size * 100) / 100;
