import type { AppliedField } from "#shared/collections/order-detail/order-detail.blocks.ts";
import { optionText } from "#ui/utils/garment-description.ts";

/** The first values of the fields on one line. Render it in a `<bdi>`. */
export const summariseFields = (fields: readonly AppliedField[], limit = 4): string =>
  fields.flatMap(partsOf).slice(0, limit).join(" · ");

function partsOf({ selectedOptions = [], numberValue, unit, textValue }: AppliedField): string[] {
  const parts = selectedOptions.map(optionText);
  if (numberValue !== undefined) parts.push(unit ? `${numberValue} ${unit}` : String(numberValue));
  if (textValue) parts.push(textValue);
  return parts;
}
