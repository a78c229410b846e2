/*
 * Checks one lookup before it is read and throws an `INTERNAL_ERROR` where the answer could
 * silently be short. A named index must first be one that the collection has, declared or local.
 * Then, where the collection has sparse fields, the lookup must name an index, and its selector
 * must constrain each sparse field in that index. A selector for one id alone skips this second
 * check. Nothing is read from storage here, and a lookup that passes returns nothing.
 */
import { appError } from "#shared/errors.ts";
import type { AnyCollectionName } from "#shared/registry/schemas.ts";
import { completeScanIndex, declaredIndexes, sparseFieldsOf } from "#ui/db/store/index-helpers.ts";
import { localIndexesOf } from "#ui/db/store/local-indexes.ts";
import type { PlainLookup } from "#ui/db/store/query.ts";

/**
 * Throws for a query that could miss documents, because an index leaves out every document that lacks one of its
 * fields. This is a programming error, so the message is written for developers.
 */
export function guardLookup(collection: AnyCollectionName, { index, selector = {} }: PlainLookup): void {
  assertDeclaredIndex(collection, index);
  assertHintedWhereSparse(collection, index, selector);
}

function assertDeclaredIndex(collection: AnyCollectionName, index: readonly string[] | undefined): void {
  if (!index) return;
  // Compared as JSON text, so the fields must agree in number and order: `["a","b"]` does not
  // match `["b","a"]`.
  const askedFor = JSON.stringify(index);
  const declared = [...declaredIndexes(collection), ...localIndexesOf(collection)].map((known) =>
    JSON.stringify(known),
  );
  if (declared.includes(askedFor)) return;
  throw appError(
    "INTERNAL_ERROR",
    `Query on "${collection}" names the index ${askedFor}, which that collection does not declare. Declared: ${declared.join(", ") || "(none)"}. A collection declaring through liveIndex() carries a leading "deletedAt".`,
    { collection, askedFor, declared: declared.join(" ") },
  );
}

function assertHintedWhereSparse(
  collection: AnyCollectionName,
  index: readonly string[] | undefined,
  selector: Readonly<Record<string, unknown>>,
): void {
  const sparse = sparseFieldsOf(collection);
  // The id exemption holds even when an index is named, because `planLookup` turns to ids before
  // it considers an index.
  if (sparse.length === 0 || isFindOneByIdShape(selector)) return;
  if (!index) {
    const complete = completeScanIndex(collection);
    throw appError(
      "INTERNAL_ERROR",
      `Query on "${collection}" names no index, and that collection declares a sparse index over ${sparse.join(", ")}. A document lacking any field of a compound index is absent from that index in the indexed storage, so an unhinted query here can return a short answer with no error. Name the index${complete ? ` — ${JSON.stringify(complete)} sees every row.` : "."}`,
      { collection, sparseFields: sparse.join(" ") },
    );
  }
  // With a sparse field `b` in the index `["a","b"]`, the selector `{ a: 1 }` leaves `b` open and
  // is refused, while `{ a: 1, b: 2 }` passes. `{ b: { $exists: false } }` is refused too, since
  // it asks for just the documents that the index leaves out.
  const open = index.filter((field) => sparse.includes(field) && !requiresValue(selector[field]));
  if (open.length === 0) return;
  const askedFor = JSON.stringify(index);
  throw appError(
    "INTERNAL_ERROR",
    `Query on "${collection}" names the index ${askedFor}, whose field ${open.join(", ")} is absent from some documents and is not constrained by the selector. Every row lacking it would be missing from the answer. Pin the field or name another index.`,
    { collection, askedFor, unconstrained: open.join(" ") },
  );
}

/** Every condition except `$exists: false` matches only documents that have the field. */
const requiresValue = (condition: unknown): boolean =>
  typeof condition === "object" && condition !== null && "$exists" in condition
    ? condition.$exists !== false
    : condition !== undefined;

/** A look-up of a single id needs no index. */
export function isFindOneByIdShape(selector: Readonly<Record<string, unknown>>): boolean {
  const { id, ...others } = selector;
  // A second field counts even if its condition is `undefined`, because its key is still there.
  if (Object.keys(others).length > 0) return false;
  if (typeof id === "string") return true;
  if (typeof id !== "object" || id === null) return false;
  const { $eq, ...more } = id as Readonly<Record<string, unknown>>;
  // `{ $eq: "x" }` qualifies, but `{ $in: ["x"] }` does not, nor does `$eq` beside another
  // operator.
  return typeof $eq === "string" && Object.keys(more).length === 0;
}
