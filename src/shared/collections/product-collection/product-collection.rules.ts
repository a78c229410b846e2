/*
 * Declares that active collections of one brand may not share a name, whatever its case, while an
 * inactive one leaves its name free.
 */
import { defineRules } from "#shared/rules/model.ts";

export const PRODUCT_COLLECTION_RULES = defineRules("product_collections", {
  unique: [
    {
      fields: ["brandId", "name"],
      scope: "brand",
      caseInsensitive: true,
      where: { active: true },
      message: "There is already a collection with that name. Use the existing one, or rename one of them.",
    },
  ],
});
