import {
  foldCode,
  type GarmentAnswers,
  normaliseCode,
  type Question,
  questionById,
  typedCode,
} from "#pattern/design/answers.ts";
import type { TappeField } from "#pattern/design/tappe-fields.ts";
import { pickDefaultSet } from "#shared/business/tappe/sets.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import { TAPPE_SET_CHOICE_GROUP } from "#shared/constants/patterns.ts";
import { compareText } from "#shared/utils/compare-text.ts";

export interface SetChoice {
  readonly set: TappeSet | undefined;
  readonly source: "question" | "picked" | "default";
  readonly defaultSet: TappeSet | undefined;
  readonly activeSets: readonly TappeSet[];
  /** The question whose answer names the set, where the default set binds one. */
  readonly choiceField: Question | undefined;
  /** The name that was answered or picked, when no active set has it. */
  readonly notFoundName?: string;
}

/** By name in character order, which is the same on every till whatever its language. */
const activeTappeSets = (sets: readonly TappeSet[]): TappeSet[] =>
  sets.filter(({ active }) => active).sort((a, b) => compareText(a.name, b.name) || compareText(a.id, b.id));

/** Whether a name typed on another keyboard means the design. */
export const sameDesignName = (a: string, b: string): boolean => foldCode(a) === foldCode(b);

/** Chooses the set that the garment's answers name, else the one that was picked for it, else the line's default. */
export function chooseTappeSet({
  sets,
  pickedSetId,
  ...answers
}: GarmentAnswers & { readonly sets: readonly TappeSet[]; readonly pickedSetId?: string | undefined }): SetChoice {
  const activeSets = activeTappeSets(sets);
  const defaultSet = pickDefaultSet(sets);
  const binding = defaultSet?.groupBindings.find(
    ({ groupId, source }) => groupId === TAPPE_SET_CHOICE_GROUP && source === "field",
  );
  const question = questionById(answers, binding?.fieldId);
  const choiceField = question?.active ? question : undefined;
  const context = { activeSets, defaultSet, choiceField };

  const typedName = choiceField && typedCode(choiceField, answers);
  const named = typedName === undefined ? undefined : setNamed(activeSets, typedName);
  if (named) return { ...context, set: named, source: "question" };

  const picked = activeSets.find(({ id }) => id === pickedSetId);
  const retired = picked ? undefined : sets.find(({ id }) => id === pickedSetId);
  const notFoundName = typedName ?? retired?.name;
  return {
    ...context,
    set: picked ?? defaultSet,
    source: picked ? "picked" : "default",
    ...(notFoundName !== undefined && { notFoundName }),
  };
}

/**
 * Returns the design that an answer names although the default is drawn. That happens when head office sets a default that is
 * not linked to the question, as the former one was. It may be meant so ("Do not remember"): the till can only say it.
 */
export function designNamedInVain(
  { source, choiceField, set, activeSets }: SetChoice,
  answers: GarmentAnswers,
): TappeSet | undefined {
  if (!set || source !== "default" || choiceField) return undefined;
  const links = activeSets.flatMap(({ groupBindings }) =>
    groupBindings.filter(({ groupId }) => groupId === TAPPE_SET_CHOICE_GROUP),
  );
  const names = links.flatMap(({ fieldId }) => {
    const question = questionById(answers, fieldId);
    return (question?.active && typedCode(question, answers)) || [];
  });
  return names.flatMap((name) => setNamed(activeSets, name) ?? []).find(({ id }) => id !== set.id);
}

/** Returns the option of the order form that chooses a design by its name. */
export function optionNaming(
  name: string,
  sets: readonly TappeSet[],
  fields: readonly TappeField[],
): string | undefined {
  const binding = pickDefaultSet(sets)?.groupBindings.find(({ groupId }) => groupId === TAPPE_SET_CHOICE_GROUP);
  const question = fields.find(({ id, active }) => active && id === binding?.fieldId);
  return question?.inputType === "SELECT" ? question.choices.find((choice) => sameDesignName(choice, name)) : undefined;
}

const setNamed = (sets: readonly TappeSet[], typed: string) =>
  sets.find(({ name }) => normaliseCode(name) === normaliseCode(typed)) ??
  sets.find(({ name }) => sameDesignName(name, typed));
