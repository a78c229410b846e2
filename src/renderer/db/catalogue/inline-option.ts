import type { AttributeOption } from "#shared/collections/attribute-option/attribute-option.schema.ts";
import { createAttributeOptionSchema } from "#shared/inputs/attribute-options.ts";
import { foldLettersForMatching } from "#shared/utils/text-folding.ts";
import { type Actor, createdBy } from "#ui/db/audit.ts";
import { checkedInput } from "#ui/db/checked-input.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export interface InlineOption {
  readonly fieldId: string;
  /** As typed. */
  readonly label: string;
}

/**
 * Returns the option to pick for a label typed at the counter: the field's option of that name, even a retired one, or
 * else a new one. A new one never has a stored price; if the field's other options cost money, the amount is typed on
 * each order.
 */
export const createInlineOption = (
  database: TillDatabase,
  { brandId, actor }: { readonly brandId: string; readonly actor: Actor },
  { fieldId, label }: InlineOption,
): Promise<AttributeOption> =>
  database.write(["attribute_options"], function* ({ attribute_options: options }) {
    const siblings = yield* options.find({
      selector: { deletedAt: "", brandId, fieldId },
      index: ["deletedAt", "fieldId", "ordinal"],
    });
    const known = matchExistingOption(siblings, fieldId, label);
    if (known) return known;

    const checked = checkedInput(createAttributeOptionSchema, {
      brandId,
      fieldId,
      label: tidied(label),
      ordinal: Math.max(-1, ...siblings.map(({ ordinal }) => ordinal)) + 1,
      pricingType: siblings.some(({ pricingType }) => pricingType !== "NONE") ? "VARIABLE" : "NONE",
      createdInline: true,
    });
    return yield* options.insert({
      ...createdBy(actor),
      deletedAt: "",
      brandId,
      fieldId,
      label: checked.label,
      ordinal: checked.ordinal,
      onByDefault: false,
      pricingType: checked.pricingType,
      createdInline: true,
      active: true,
    });
  });

/**
 * The spelling of another keyboard doesn't count: a second option would have no price. Where a retired and an active
 * option share the name, the active one is meant.
 */
function matchExistingOption(
  options: readonly AttributeOption[],
  fieldId: string,
  label: string,
): AttributeOption | undefined {
  const key = foldLettersForMatching(label);
  const namesakes = options.filter(
    (option) => option.fieldId === fieldId && foldLettersForMatching(option.label) === key,
  );
  return namesakes.find(({ active }) => active) ?? namesakes[0];
}

const tidied = (label: string): string => label.trim().replace(/\s+/g, " ");
