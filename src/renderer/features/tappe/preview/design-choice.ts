import type { Question } from "#pattern/design/answers.ts";
import { sameDesignName } from "#pattern/design/set-choice.ts";
import { sameEntry } from "#shared/business/pricing/compose-garment.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import type { TappeAdjust, TappeOrderDesign } from "#ui/features/tappe/preview/order-design.ts";

const LAST_NUMBER_TRIED = 999;

/**
 * Switches a garment to a design: by its answer where a question can name the design, else by a pick. An ordered garment's own
 * design needs no pick, which would count as a change, unless it is picked again to be drawn as it is now.
 */
export function pickDesign(
  {
    choiceField,
    options,
    chosenSetId,
    ownDesign,
  }: Pick<TappeOrderDesign, "choiceField" | "options" | "chosenSetId" | "ownDesign">,
  adjust: TappeAdjust | undefined,
  set: Pick<TappeSet, "id" | "name">,
): void {
  if (!adjust) return;
  const answer = adjust.entries.find(({ fieldId }) => fieldId === choiceField?.id);
  const naming = choiceField && entryNaming(choiceField, options, set.name, answer);
  // An ordered garment may have another design than its answer names, because there was none of that name yet.
  const isNamedAlready = naming && answer && sameEntry(naming, answer);
  const isOwn = set.id === ownDesign?.setId;
  const isPickedAgain = isOwn && ownDesign.hasChanged && chosenSetId === set.id;
  if (isNamedAlready && chosenSetId === set.id && !isPickedAgain) return;
  // An answer that names another design would win.
  const entry = naming ?? (answer && emptied(answer));
  if (entry) adjust.onEntry(entry);
  const needsPick = isOwn ? isPickedAgain : !naming || isNamedAlready;
  adjust.onPick(needsPick ? set.id : undefined);
}

/** Returns `base`, or `base` with the first number that makes it free. */
export function uniqueDesignName(base: string, activeSets: readonly Pick<TappeSet, "name">[]): string {
  for (let number = 1; number <= LAST_NUMBER_TRIED; number++) {
    const proposal = number === 1 ? base : `${base} ${number}`;
    if (!activeSets.some(({ name }) => sameDesignName(name, proposal))) return proposal;
  }
  return base;
}

function entryNaming(
  question: Question,
  options: TappeOrderDesign["options"],
  name: string,
  entry: GarmentEntry = { fieldId: question.id },
): GarmentEntry | undefined {
  if (question.inputType === "TEXT") return { ...entry, textValue: name };
  if (question.inputType !== "SELECT") return undefined;
  // A retired option would stop the order from being taken.
  const option = options.find(
    ({ fieldId, active, label }) => fieldId === question.id && active && sameDesignName(label, name),
  );
  return option && { ...entry, selectedOptions: [{ optionId: option.id, quantity: 1 }] };
}

const emptied = ({ textValue: _text, selectedOptions: _options, ...rest }: GarmentEntry): GarmentEntry => rest;
