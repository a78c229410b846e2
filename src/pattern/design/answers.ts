import type { AttributeField } from "#shared/collections/attribute-field/attribute-field.schema.ts";
import type { AttributeOption } from "#shared/collections/attribute-option/attribute-option.schema.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { CountryCode } from "#shared/constants/country-code.ts";
import { foldLettersForMatching } from "#shared/utils/text-folding.ts";
import { readNumber } from "#shared/utils/typed-number.ts";

export type Question = Pick<AttributeField, "id" | "inputType" | "imageLibrary" | "active" | "unit">;

/** The order form, and one garment's answers to it. */
export interface GarmentAnswers {
  readonly fields: readonly Question[];
  readonly options: readonly (Pick<AttributeOption, "id" | "label"> & Partial<Pick<AttributeOption, "fieldId">>)[];
  readonly entries: readonly GarmentEntry[];
}

/** Answers from which sizes are read as well. */
export interface SizedAnswers extends GarmentAnswers {
  /** The shop's country, which decides what number a text is: 1,250 or 46/5. */
  readonly country: CountryCode | undefined;
}

/** The form in which codes, aliases and names of sets are compared. */
export const normaliseCode = (code: string): string => code.trim().normalize("NFC").toLowerCase();

/** For a second lookup, when a code typed on another keyboard found nothing. */
export const foldCode = (code: string): string => foldLettersForMatching(normaliseCode(code));

/** What may be typed for a strip's code, folded. The code can end with the letter of its variant, which nobody types. */
export function foldedSpellings(code: string): readonly string[] {
  const folded = foldCode(code);
  return [folded, folded.replace(/[a-z]$/, "")];
}

export const questionById = ({ fields }: GarmentAnswers, id: string | undefined): Question | undefined =>
  fields.find((field) => field.id === id);

/** Returns the answer as a text, or `undefined` when there is no usable one. */
export function typedCode(question: Question, answers: GarmentAnswers): string | undefined {
  const { textValue, numberValue, selectedOptions = [] } = answerTo(question, answers) ?? {};
  if (question.inputType === "NUMBER") return numberValue?.toString();
  const [only] = selectedOptions.length === 1 ? selectedOptions : [];
  const text =
    question.inputType === "TEXT" ? textValue : answers.options.find(({ id }) => id === only?.optionId)?.label;
  return text?.trim() || undefined;
}

export function numericValue(question: Question, answers: SizedAnswers): number | undefined {
  if (question.inputType === "NUMBER") {
    const value = answerTo(question, answers)?.numberValue;
    return Number.isFinite(value) ? value : undefined;
  }
  const reading = readNumber(typedCode(question, answers) ?? "", { kind: "measurement", country: answers.country });
  return reading.kind === "value" ? reading.value : undefined;
}

const answerTo = (question: Question, { entries }: GarmentAnswers) =>
  entries.find(({ fieldId }) => fieldId === question.id);
