import { normaliseInventoryLocationName } from "#shared/constants/stock.ts";
import { checksumSchema } from "#shared/inputs/assets.ts";
import { id, plainObject } from "#shared/inputs/blocks.ts";
import { multipartFlag } from "#shared/inputs/blocks/queries.ts";
import { z } from "#shared/inputs/zod.ts";
import { parseJson } from "#shared/utils/unknown-values.ts";

/** Maps the file's location names to branch ids or to `INVENTORY_LOCATION_SKIP`, which is also a valid id here. */
const locationMapSchema = z.record(z.string(), id("store")).superRefine((locations, context) => {
  const known = new Map<string, string>();
  for (const name of Object.keys(locations)) {
    const key = normaliseInventoryLocationName(name);
    const earlier = known.get(key);
    if (key === "") context.addIssue("A location name cannot be blank.");
    else if (earlier !== undefined) {
      context.addIssue(`"${earlier}" and "${name}" are the same location. Map it once.`);
    }
    known.set(key, name);
  }
});

/** JSON inside a form field. Any problem in it is reported on that field. */
export const locationsSchema = z.string().transform((text, context) => {
  const locations = parseJson(text);
  if (locations === undefined) {
    context.addIssue('locations must be a JSON object of location name to branch id or "skip".');
    return z.NEVER;
  }
  const { data, error } = locationMapSchema.safeParse(locations);
  for (const { message } of error?.issues ?? []) context.addIssue(message);
  return data ?? z.NEVER;
});

export const importInventorySchema = plainObject({
  checksum: checksumSchema,
  /** Reports what the import would do and writes nothing. */
  dryRun: multipartFlag(true),
  locations: locationsSchema.optional(),
});
