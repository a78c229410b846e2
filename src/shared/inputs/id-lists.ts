import { id } from "#shared/inputs/blocks.ts";
import { duplicates, list } from "#shared/inputs/blocks/lists.ts";

const MAX_IDS = 1000;

/** A list of distinct record ids, with a message for each way in which it can be invalid. */
export const distinctIds = (
  label: string,
  faults: { readonly none: string; readonly tooMany: string; readonly repeated: string },
) =>
  list(id(label))
    .min(1, faults.none)
    .max(MAX_IDS, faults.tooMany)
    .refine((ids) => !duplicates(ids), faults.repeated);

/** Records in their new order. */
export const orderedIds = (label: string) =>
  distinctIds(label, {
    none: "A reorder needs at least one record.",
    tooMany: "Too many records to reorder in one request.",
    repeated: "The same record appears twice in this order.",
  });
