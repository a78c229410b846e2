import { CAPABILITIES_GRANTABLE_BY_BRAND } from "#shared/constants/capabilities.ts";
import { CONFIGURABLE_ROLES } from "#shared/constants/roles.ts";
import { id, plainObject, versioned } from "#shared/inputs/blocks.ts";
import { duplicates, list } from "#shared/inputs/blocks/lists.ts";
import { z } from "#shared/inputs/zod.ts";

export const grantableCapabilitySchema = z.enum(
  CAPABILITIES_GRANTABLE_BY_BRAND,
  "That is not a capability this brand can grant.",
);

/**
 * A role's complete set of capabilities at this level. An empty list grants nothing. Without a configuration, the level
 * above applies.
 */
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

/** A configuration's role and branch never change. */
export const updateRoleConfigSchema = plainObject({
  ...versioned("role configuration"),
  capabilities: capabilityListSchema,
});
