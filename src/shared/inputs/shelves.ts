/** The bins of a branch follow from its grid: nobody creates one, and its place and label never change. */
import { validateShelfLayout } from "#shared/business/workshop/shelf-layout.ts";
import { SHELF_AXIS_KINDS, SHELF_LABEL_ORDERS } from "#shared/constants/catalogue.ts";
import {
  id,
  optionalLongTextSchema,
  optionalShortTextSchema,
  plainObject,
  positiveCountSchema,
  versioned,
} from "#shared/inputs/blocks.ts";
import { z } from "#shared/inputs/zod.ts";

/**
 * The bound is inclusive and holds for each axis separately: 999 rows by 999 columns pass it, 1000
 * rows do not.
 */
const MAX_AXIS_COUNT = 999;

export const shelfAxisSchema = plainObject({
  kind: z.enum(SHELF_AXIS_KINDS),
  count: positiveCountSchema.max(MAX_AXIS_COUNT, "That is more positions than a shop grid can sensibly have."),
});

export const shelfLayoutSchema = plainObject({
  rows: shelfAxisSchema,
  columns: shelfAxisSchema,
  labelOrder: z.enum(SHELF_LABEL_ORDERS),
  separator: optionalShortTextSchema,
}).superRefine((layout, context) => {
  // Every message becomes an issue of its own without a path, so it is reported on the layout as a
  // whole and not on rows or columns.
  for (const message of validateShelfLayout(layout)) context.addIssue({ code: "custom", message, input: layout });
});

export const setShelfLayoutSchema = plainObject({ storeId: id("store"), layout: shelfLayoutSchema });

/**
 * Capacity can be left out but not sent as null, whereas notes accept null as well.
 */
export const updateShelfSchema = plainObject({
  ...versioned("shelf"),
  capacity: positiveCountSchema.optional(),
  notes: optionalLongTextSchema.nullish(),
});
