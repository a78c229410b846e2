/*
 * Declares how categories of one brand link to each other as a tree, and which names may stand
 * side by side.
 */
import { defineRules, restrict } from "#shared/rules/model.ts";

/**
 * Names are compared within one parent and without regard to case: "Shirts" and "shirts" clash
 * under the same parent but not under two different ones. An inactive category does not hold its
 * name.
 */
export const PRODUCT_CATEGORY_RULES = defineRules("product_categories", {
  references: {
    parentId: { target: "product_categories", required: false, invariants: ["SAME_BRAND"] },
  },
  unique: [
    {
      fields: ["brandId", "parentId", "name"],
      scope: "brand",
      caseInsensitive: true,
      where: { active: true },
      message: "This level already has a category with that name. Use the existing one, or rename one of them.",
    },
  ],
  cascades: [
    restrict(
      "product_categories",
      "parentId",
      "A child would be left outside the tree; children are moved or retired before their parent.",
    ),
  ],
});
