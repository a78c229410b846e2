import type { AttributeField } from "#shared/collections/attribute-field/attribute-field.schema.ts";
import type { AttributeOption } from "#shared/collections/attribute-option/attribute-option.schema.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import { foldDecimalToAscii, foldDigitsToAscii } from "#shared/utils/text-folding.ts";

export type Question = Pick<AttributeField, "id" | "inputType" | "imageLibrary" | "active">;

/** The order form, and one garment's answers to it. */
export interface GarmentAnswers {
  readonly fields: readonly Question[];
  readonly options: readonly (Pick<AttributeOption, "id" | "label"> & Partial<Pick<AttributeOption, "fieldId">>)[];
  readonly entries: readonly GarmentEntry[];
}

/** The form in which codes, aliases and names of sets are compared. */
export const normaliseCode = (code: string): string => code.trim().normalize("NFC").toLowerCase();

/** For a second lookup, when a code typed on another keyboard found nothing. */
export const foldCode = (code: string): string => foldDigitsToAscii(normaliseCode(code));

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

export function numericValue(question: Question, answers: GarmentAnswers): number | undefined {
  if (question.inputType === "NUMBER") {
    const value = answerTo(question, answers)?.numberValue;
    return Number.isFinite(value) ? value : undefined;
  }
  const text = toLatinNumber(typedCode(question, answers) ?? "");
  return /^-?\d+(\.\d+)?$/.test(text) ? Number(text) : undefined;
}

const answerTo = (question: Question, { entries }: GarmentAnswers) =>
  entries.find(({ fieldId }) => fieldId === question.id);

const toLatinNumber = (text: string) => foldDecimalToAscii(text).replaceAll(",", ".").trim();
