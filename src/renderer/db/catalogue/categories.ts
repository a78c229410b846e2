import type { ProductCategory } from "#shared/collections/product-category/product-category.schema.ts";
import { sortByOrdinal } from "#shared/utils/ordinals.ts";

/** The active categories right below a parent; without one, the top-level ones. */
export const categoryChildren = (categories: readonly ProductCategory[], parentId?: string): ProductCategory[] =>
  sortByOrdinal(categories.filter((category) => category.active && category.parentId === parentId));

/** The ids of the category and of all below it, retired ones too: their products may still be on sale. */
export function categoryScope(categories: readonly ProductCategory[], categoryId: string): ReadonlySet<string> {
  const scope = new Set([categoryId]);
  // Iterating a Set also visits members added during the loop, each once.
  for (const id of scope) {
    for (const category of categories) if (category.parentId === id) scope.add(category.id);
  }
  return scope;
}
