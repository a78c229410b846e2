import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";

/** A garment's chosen options on one line. */
export const summariseApplied = ({ appliedAttributes }: OrderDetail): string =>
  appliedAttributes
    .flatMap(({ fields }) => fields)
    .flatMap(({ selectedOptions = [] }) => selectedOptions.map(({ label }) => label))
    .join(" + ");
