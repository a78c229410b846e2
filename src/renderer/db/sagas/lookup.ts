import type { CollectionName } from "#shared/constants/collections.ts";
import { appError } from "#shared/errors.ts";
import type { FieldValue } from "#ui/db/sagas/plan.ts";
import { indexForFields, sparseFieldsOf } from "#ui/db/store/index-helpers.ts";
import { isFindOneByIdShape } from "#ui/db/store/query-guards.ts";
import type { Query } from "#ui/db/store/query.ts";

/** Returns the query for documents that have all these values. Throws if it could miss documents. */
export function lookupFor<C extends CollectionName>(collection: C, pairs: readonly FieldValue[]): Query<C> {
  const selector = Object.fromEntries(pairs.map(({ field, value }) => [field, value]));
  const fields = Object.keys(selector);
  const index = indexForFields(collection, fields);
  if (!index && sparseFieldsOf(collection).length > 0 && !isFindOneByIdShape(selector)) {
    throw appError(
      "INVALID_SAGA_PLAN",
      `A saga step looks '${collection}' up by ${fields.join(", ")}, which matches no index that collection declares — and it declares a sparse index, so an unhinted look-up there can come back empty and the step would insert a second copy. Declare an index over those fields.`,
      { reason: `'${collection}' declares no index over ${fields.join(" ")}` },
    );
  }
  return { selector, index } as Query<C>;
}
