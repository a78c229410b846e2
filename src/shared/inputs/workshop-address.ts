/** A brand's short name, written as in a web address. */
import { BUILD_COUNTRY } from "#shared/constants/build.ts";
import { PRODUCT_IDENTITIES } from "#shared/constants/editions.ts";
import { plainObject } from "#shared/inputs/blocks.ts";
import { z } from "#shared/inputs/zod.ts";

const MAX_SLUG_LENGTH = 63;

export const slugSchema = z
  .string()
  .trim()
  .min(2, "A workshop address needs at least two characters.")
  .max(MAX_SLUG_LENGTH, `A workshop address cannot be longer than ${MAX_SLUG_LENGTH} characters.`)
  .regex(
    /^[a-z0-9]+(?:-[a-z0-9]+)*$/,
    `Use lowercase English letters, digits and single hyphens — for example ${PRODUCT_IDENTITIES[BUILD_COUNTRY].exampleBrandSlug}.`,
  );

export const workshopAddressSchema = plainObject({ slug: slugSchema });
