import { CAPABILITIES_GRANTABLE_BY_BRAND } from "#shared/constants/capabilities.ts";
import { CONFIGURABLE_ROLES } from "#shared/constants/roles.ts";
import { id, plainObject, versioned } from "#shared/inputs/blocks.ts";
import { duplicates, list } from "#shared/inputs/blocks/lists.ts";
import { z } from "#shared/inputs/zod.ts";

export const grantableCapabilitySchema = z.enum(
  CAPABILITIES_GRANTABLE_BY_BRAND,
  "That is not a capability this brand can grant.",
);

/** The whole set of a role at its level. Empty, it grants nothing; without a configuration, the level above decides. */
export const capabilityListSchema = list(grantableCapabilitySchema).refine(
  (capabilities) => !duplicates(capabilities),
  "The same capability is listed more than once.",
);

export const createRoleConfigSchema = plainObject({
  brandId: id("brand").optional(),
  /** Absent: every branch that has no configuration of its own. */
  storeId: id("store").optional(),
  role: z.enum(CONFIGURABLE_ROLES),
  capabilities: capabilityListSchema,
});

/** A configuration keeps its role and its branch for life. */
export const updateRoleConfigSchema = plainObject({
  ...versioned("role configuration"),
  capabilities: capabilityListSchema,
});
