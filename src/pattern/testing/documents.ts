import type { GarmentAnswers, Question, SizedAnswers } from "#pattern/design/answers.ts";
import type { OrderedGarment } from "#pattern/design/garment-set.ts";
import { newSetParams } from "#pattern/template/params.ts";
import { balochiSet, TEMPLATE_VERSION } from "#pattern/template/templates.ts";
import type { GroupBinding } from "#shared/business/tappe/sets.ts";
import type { GarmentDesignFields } from "#shared/collections/garment-design/garment-design.schema.ts";
import { type TappeSet, tappeSetSchema } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import { type TappeTile, tappeTileSchema } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import { sampleDocument } from "#shared/registry/testing/sample-document.ts";

/** Conversions are cached by id and revision for the whole process, so no two test documents share a revision. */
let version = 0;

const common = () => ({ brandId: "brand", deletedAt: "", active: true, version: ++version });

export const aSet = (fields: Partial<TappeSet> = {}): TappeSet => ({
  ...(sampleDocument(tappeSetSchema, "required") as unknown as TappeSet),
  ...common(),
  id: "set",
  name: "Classic",
  businessLine: "tappe",
  templateId: balochiSet.id,
  templateVersion: TEMPLATE_VERSION,
  params: Object.entries(newSetParams()).map(([key, value]) => ({ key, value })),
  groupBindings: [],
  paramBindings: [],
  linkMap: [],
  locked: [],
  unit: "mm",
  includeOutlines: false,
  isDefault: false,
  ...fields,
});

/** A strip whose code and name are its id, unless given. */
export const aTile = (id: string, fields: Partial<TappeTile> = {}): TappeTile => ({
  ...(sampleDocument(tappeTileSchema, "required") as unknown as TappeTile),
  ...common(),
  id,
  code: id,
  name: id,
  kind: "strip",
  widthUnits: 10,
  heightUnits: 10,
  paths: ["M0 10 L5 0 L10 10 Z"],
  ...fields,
});

export const fixed = (groupId: string, tileId: string): GroupBinding => ({ groupId, source: "fixed", tileId });

export const asked = (groupId: string, fieldId: string): GroupBinding => ({ groupId, source: "field", fieldId });

/** An order form with one question per answer: a text, a number, or the labels of the chosen options. */
export function answering(
  answers: Record<string, string | number | string[]>,
  question: Partial<Question> = {},
): SizedAnswers {
  const pairs = Object.entries(answers);
  return {
    country: "AE",
    fields: pairs.map(([id, answer]) => ({
      id,
      inputType: Array.isArray(answer) ? "SELECT" : typeof answer === "number" ? "NUMBER" : "TEXT",
      active: true,
      ...question,
    })),
    options: pairs.flatMap(([fieldId, answer]) =>
      Array.isArray(answer) ? answer.map((label) => ({ id: `option ${label}`, fieldId, label })) : [],
    ),
    entries: pairs.map(([fieldId, answer]) => {
      if (Array.isArray(answer))
        return { fieldId, selectedOptions: answer.map((label) => ({ optionId: `option ${label}`, quantity: 1 })) };
      return typeof answer === "number" ? { fieldId, numberValue: answer } : { fieldId, textValue: answer };
    }),
  };
}

/** The garment of an order, with the answers that it stores. */
export const ordering = (
  design: GarmentDesignFields,
  { fields, options, entries }: GarmentAnswers,
  createdAt = "2026-01-01T00:00:00.000Z",
): OrderedGarment => ({
  design,
  garment: {
    createdAt,
    appliedAttributes: [
      {
        groupId: "group",
        groupLabel: "Embroidery",
        ordinal: 0,
        showOnCustomerReceipt: true,
        fields: entries.map(({ fieldId, selectedOptions, ...value }) => ({
          fieldId,
          inputType: fields.find(({ id }) => id === fieldId)?.inputType ?? "TEXT",
          ordinal: 0,
          ...value,
          ...(selectedOptions && {
            selectedOptions: selectedOptions.map(({ optionId }) => ({
              optionId,
              label: options.find(({ id }) => id === optionId)?.label ?? "",
              pricingType: "NONE" as const,
              quantity: 1,
            })),
          }),
        })),
      },
    ],
  },
});
