/*
 * Defines what a role may do, for a whole brand or one store, and derives the type from it. The
 * list of capabilities is part of the schema itself, so a longer list means a different schema.
 * For that reason the module compares its schema version with the catalogue's as it loads, and
 * fails at once if they differ.
 */
import { CAPABILITIES, CAPABILITY_CATALOGUE_VERSION } from "#shared/constants/capabilities.ts";
import { CONFIGURABLE_ROLES } from "#shared/constants/roles.ts";
import { appError } from "#shared/errors.ts";
import { defineSchema, type DocumentOf, frozen } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_INDEXES,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  countProperty,
  enumProperty,
  idProperty,
  liveIndex,
  registryEnumProperty,
  SOFT_DELETE_REQUIRED,
  softDeleteProperties,
} from "#shared/schema/properties.ts";

/**
 * If the brand's row grants two capabilities and a store's row for the same role grants one, the
 * role has just that one in the store. An empty list is valid and grants nothing.
 */
export const roleConfigSchema = defineSchema({
  title: "role_configs",
  description: "What a brand lets one role do, in all its stores or in one.",
  version: 12,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...softDeleteProperties(),
    ...brandScopedProperties(),
    ...auditableProperties(),
    storeId: idProperty("The one store concerned; absent means the whole brand."),
    role: frozen(enumProperty(CONFIGURABLE_ROLES, "Never an administrator's, or a brand could lock itself out.")),
    capabilities: {
      type: "array",
      items: registryEnumProperty(CAPABILITIES),
      uniqueItems: true,
      description: "Everything the role may do at this level; replaces the level above, never merges with it.",
    },
    reviewedCatalogueVersion: countProperty(
      "The capability catalogue that the row was last saved against; without it no later capability is handed out.",
    ),
  },
  required: [...BASE_ENTITY_REQUIRED, ...SOFT_DELETE_REQUIRED, "brandId", "role", "capabilities"],
  // No index holds `storeId`, because it would leave out every brand-wide row.
  indexes: [...BASE_ENTITY_INDEXES, liveIndex("brandId", "role")],
});

export type RoleConfig = DocumentOf<typeof roleConfigSchema>;

// This runs on import, so a mismatch stops whatever imports the schema. The call may stand above
// the function because function declarations are hoisted.
assertCatalogueVersion(roleConfigSchema.version, CAPABILITY_CATALOGUE_VERSION);

/** Every new capability widens the schema above, so the two versions rise together. */
function assertCatalogueVersion(schema: number, catalogue: number): void {
  // Either side being ahead fails: 12 against 13 throws, and so does 13 against 12.
  if (schema === catalogue) return;
  throw appError(
    "INTERNAL_ERROR",
    `role_configs is at schema version ${schema} but CAPABILITY_CATALOGUE_VERSION is ${catalogue}; bump them together (constants/capabilities).`,
  );
}
