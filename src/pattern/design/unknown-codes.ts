import { foldCode, foldedSpellings, type GarmentAnswers, questionById, typedCode } from "#pattern/design/answers.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import { TAPPE_SET_CHOICE_GROUP } from "#shared/constants/patterns.ts";

/*
 * Finds answers that no strip can have been meant by, without the engine or a drawing: for every garment of an order, while
 * its form is being typed.
 */

export const knownSpellings = (strips: readonly { readonly code: string }[]): ReadonlySet<string> =>
  new Set(strips.flatMap(({ code }) => foldedSpellings(code)));

/** Returns the codes, as typed, that neither the library nor the design's other names have. */
export function unknownCodes(
  { groupBindings, codeAliases = [] }: Pick<TappeSet, "groupBindings" | "codeAliases">,
  answers: GarmentAnswers,
  known: ReadonlySet<string>,
): readonly string[] {
  const aliases = knownSpellings(codeAliases);
  const typed = groupBindings
    .filter(({ groupId, source }) => source === "field" && groupId !== TAPPE_SET_CHOICE_GROUP)
    .flatMap(({ fieldId }) => {
      const question = questionById(answers, fieldId);
      return (question && typedCode(question, answers)) ?? [];
    });
  return [...new Set(typed)].filter((code) => !known.has(foldCode(code)) && !aliases.has(foldCode(code)));
}
