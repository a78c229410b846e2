/*
 * Declares that active labels of one brand may not share a name, ignoring case; deactivating one
 * frees its name.
 */
import { defineRules } from "#shared/rules/model.ts";

export const PRODUCT_LABEL_RULES = defineRules("product_labels", {
  unique: [
    {
      fields: ["brandId", "name"],
      scope: "brand",
      caseInsensitive: true,
      where: { active: true },
      message: "There is already a label with that name. Use the existing one, or rename one of them.",
    },
  ],
});
