import type { GarmentAnswers } from "#pattern/design/answers.ts";
import { chooseTappeSet, type SetChoice } from "#pattern/design/set-choice.ts";
import { appliedAttributesToEntries } from "#shared/business/pricing/applied-attributes.ts";
import { sameEntry } from "#shared/business/pricing/compose-garment.ts";
import type { GarmentDesignFields } from "#shared/collections/garment-design/garment-design.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";

/* Chooses the set that a garment is drawn from, without the engine that draws it. */

export interface OrderedGarment {
  /** The newest revision. */
  readonly design: GarmentDesignFields;
  /** As stored, before the amendment. */
  readonly garment: Pick<OrderDetail, "createdAt" | "appliedAttributes">;
}

export interface SetChoiceSources extends GarmentAnswers {
  /** The line's sets, retired ones included. */
  readonly sets: readonly TappeSet[];
  /** The set that was picked for this garment, where no answer names it. */
  readonly pickedSetId?: string | undefined;
  /** For a garment that is being amended. Its `design` is `undefined` if none was frozen. */
  readonly ordered?: (Omit<OrderedGarment, "design"> & Partial<OrderedGarment>) | undefined;
}

export function chooseGarmentSet({ ordered, ...sources }: SetChoiceSources): SetChoice {
  if (!ordered) return chooseTappeSet(sources);
  const { design, garment } = ordered;
  return design ? chooseOrderedSet(sources, { design, garment }) : chooseMissingSet(sources, garment);
}

/** Returns what an ordered garment was drawn as, while it keeps that: its own set can be picked again, as it is today. */
export function keptDesign(
  { ordered, pickedSetId }: Pick<SetChoiceSources, "ordered" | "pickedSetId">,
  set: TappeSet | undefined,
): GarmentDesignFields | undefined {
  const design = ordered?.design;
  return design?.setId === set?.id && design?.setId !== pickedSetId ? design : undefined;
}

/** The garment keeps its set, unless another was picked for it or is named by a changed answer. */
function chooseOrderedSet(
  { sets, ...sources }: Parameters<typeof chooseTappeSet>[0],
  { design, garment }: OrderedGarment,
): SetChoice {
  const stored = storedAnswers(garment);
  const choice = chooseTappeSet({ ...sources, sets, options: [...stored.options, ...sources.options] });
  const before = chooseTappeSet({ sets, ...stored });
  // There may have been no design of that name when the garment was ordered. It can be picked now.
  const isNamedAlready =
    before.source === "question" && before.set === choice.set && choice.set?.id !== sources.pickedSetId;
  if (choice.source === "picked" || (choice.source === "question" && !isNamedAlready)) return choice;
  const own = sets.find(({ id }) => id === design.setId);
  // A till that was paired after the set was deleted never had it. The frozen design has all that is drawn.
  const standIn = choice.set && { ...choice.set, id: design.setId, groupBindings: [], paramBindings: [] };
  return { ...choice, set: own ?? standIn, source: "picked" };
}

/**
 * For a garment that has no frozen design. Where the line has several and no answer names one, somebody has to pick it: another
 * may have been picked for the order, which was empty then. If the set is as it was at the order, the drawing was lost, and is
 * made now. Otherwise there may have been nothing to draw, until a question is answered that decides the strips.
 */
function chooseMissingSet(
  sources: Parameters<typeof chooseTappeSet>[0],
  garment: OrderedGarment["garment"],
): SetChoice {
  const choice = chooseTappeSet(sources);
  const { set, source, choiceField, activeSets } = choice;
  if (!set || source === "picked") return choice;
  if (source === "default" && activeSets.length > 1) return { ...choice, set: undefined };
  if (set.updatedAt <= garment.createdAt) return choice;
  const stored = storedAnswers(garment);
  const deciding = [choiceField?.id, ...set.groupBindings.map(({ fieldId }) => fieldId)];
  const isAnsweredNow = deciding.some((id) => id && !sameEntry(entryOf(sources, id), entryOf(stored, id)));
  return isAnsweredNow ? choice : { ...choice, set: undefined };
}

/** The order form as the garment's answers recorded it. */
export function storedAnswers({ appliedAttributes }: Pick<OrderDetail, "appliedAttributes">): GarmentAnswers {
  const answers = appliedAttributes.flatMap(({ fields }) => fields);
  return {
    entries: appliedAttributesToEntries(appliedAttributes),
    fields: answers.map(({ fieldId, inputType }) => ({ id: fieldId, inputType, active: true })),
    options: answers.flatMap(({ selectedOptions = [] }) =>
      selectedOptions.map(({ optionId, label }) => ({ id: optionId, label })),
    ),
  };
}

export const entryOf = ({ entries }: GarmentAnswers, id: string) =>
  entries.find(({ fieldId }) => fieldId === id) ?? { fieldId: id };
