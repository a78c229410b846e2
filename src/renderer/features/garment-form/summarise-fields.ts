import type { MeasurementStyle } from "#shared/business/customers/measurements.ts";
import type { AppliedField } from "#shared/collections/order-detail/order-detail.blocks.ts";
import { fieldValues } from "#ui/utils/garment-description.ts";

/** The first values of the fields on one line, with a sign that there are more. Render it in a `<bdi>`. */
export function summariseFields(fields: readonly AppliedField[], style: MeasurementStyle, limit = 4): string {
  const values = fields.flatMap((field) => fieldValues(field, style));
  return [...values.slice(0, limit), ...(values.length > limit ? ["…"] : [])].join(" · ");
}
