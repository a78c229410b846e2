import type { AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import type { AttributeField } from "#shared/collections/attribute-field/attribute-field.schema.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { sortByOrdinal } from "#shared/utils/ordinals.ts";

/** A question of the order form, as the pattern screens list it. */
export interface TappeField extends Pick<AttributeField, "id" | "inputType" | "active"> {
  readonly label: string;
  readonly groupLabel: string;
  /** `null` for the unnamed library. */
  readonly imageLibrary: string | null;
  /** The labels of its active options. */
  readonly choices: readonly string[];
}

/** In the form's order, retired questions included. */
export function tappeFieldsOf({
  groups,
  fields,
  options,
}: Pick<AttributeChain, "groups" | "fields" | "options">): TappeField[] {
  const fieldsOfGroup = groupBy(sortByOrdinal(fields), ({ groupId }) => groupId);
  const optionsOfField = groupBy(sortByOrdinal(options.filter(({ active }) => active)), ({ fieldId }) => fieldId);
  return sortByOrdinal(groups).flatMap((group) =>
    (fieldsOfGroup.get(group.id) ?? []).map(({ id, label, inputType, imageLibrary, active }) => ({
      id,
      label: label?.trim() || group.label,
      groupLabel: group.label,
      inputType,
      imageLibrary: imageLibrary ?? null,
      choices: (optionsOfField.get(id) ?? []).map((option) => option.label),
      active,
    })),
  );
}
