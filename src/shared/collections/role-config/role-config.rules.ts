/*
 * Declares that a brand has one set of permissions for each role at each level, where a level is
 * one store or the whole brand.
 */
import { defineRules } from "#shared/rules/model.ts";

/**
 * Neither role nor store can change on an existing row, so covering another store takes a new one.
 */
export const ROLE_CONFIG_RULES = defineRules("role_configs", {
  references: {
    storeId: { target: "stores", required: false, invariants: ["SAME_BRAND"] },
  },
  unique: [
    {
      fields: ["brandId", "storeId", "role"],
      scope: "brand",
      message:
        "This role already has permissions configured at this level. Edit the existing configuration rather than adding a second.",
    },
  ],
  invariants: ["ROLE_CONFIG_CAPABILITIES_GRANTABLE"],
  immutable: { fields: ["role", "storeId"] },
});
