import type { MeasurementStyle } from "#shared/business/customers/measurements.ts";
import type { AppliedField } from "#shared/collections/order-detail/order-detail.blocks.ts";
import { fieldValues } from "#ui/utils/garment-description.ts";

/** The first values of the fields on one line. Render it in a `<bdi>`. */
export const summariseFields = (fields: readonly AppliedField[], style: MeasurementStyle, limit = 4): string =>
  fields
    .flatMap((field) => fieldValues(field, style))
    .slice(0, limit)
    .join(" · ");
