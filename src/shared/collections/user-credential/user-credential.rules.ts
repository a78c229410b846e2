import { defineRules } from "#shared/rules/model.ts";

export const USER_CREDENTIAL_RULES = defineRules("user_credentials", {
  references: {
    userId: { target: "users", required: true, invariants: ["SAME_BRAND"] },
    // No names are copied: this collection reveals ids and hashes, never who works at the brand.
    createdById: { target: "users", required: false, allowInactiveTarget: true },
    lastModifiedById: { target: "users", required: false, allowInactiveTarget: true },
  },
  unique: [
    {
      fields: ["userId"],
      scope: "global",
      message: "This user already has a credential. Update the existing one rather than adding a second.",
    },
  ],
  immutable: { fields: ["userId"] },
});
