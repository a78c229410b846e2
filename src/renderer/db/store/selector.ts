import { appError } from "#shared/errors.ts";
import type { CollectionSchema } from "#shared/schema/fragment.ts";
import { compareKeys, valueAt } from "#ui/db/store/keys.ts";
import type { KeyPart } from "#ui/db/store/port.ts";
import { type KeyKind, keyFormOf, keyKindOf, type PlainDocument } from "#ui/db/store/record.ts";

/** A selector's condition on one field, with its values in key form. */
export interface FieldTest {
  readonly field: string;
  readonly kind: KeyKind | undefined;
  /** The field has one of these values. */
  readonly among?: readonly KeyPart[];
  /** The field is present and has none of these. */
  readonly except?: readonly KeyPart[];
  readonly lower?: Bound;
  readonly upper?: Bound;
  readonly mustBeAbsent?: boolean;
}
interface Bound {
  readonly key: KeyPart;
  readonly isOpen: boolean;
}

export type Matcher = (document: PlainDocument) => boolean;

export const testsOf = (schema: CollectionSchema, selector: Readonly<Record<string, unknown>>): readonly FieldTest[] =>
  Object.entries(selector).map(([field, condition]) =>
    testOf(schema.title, field, keyKindOf(schema.properties[field]), condition),
  );

function testOf(collection: string, field: string, kind: KeyKind | undefined, condition: unknown): FieldTest {
  const key = (value: unknown): KeyPart => {
    const form = keyFormOf(kind, value);
    if (typeof form === "string" || (typeof form === "number" && !Number.isNaN(form))) return form;
    // Ignoring the condition would return every customer's documents instead of one customer's.
    throw appError(
      "INTERNAL_ERROR",
      `Query on "${collection}" compares ${field} with ${String(value)}, which no field holds.`,
    );
  };
  if (typeof condition !== "object" || condition === null) return { field, kind, among: [key(condition)] };

  let test: FieldTest = { field, kind };
  for (const [operator, value] of Object.entries(condition)) {
    switch (operator) {
      case "$eq":
        test = { ...test, among: [key(value)] };
        break;
      case "$in":
        test = { ...test, among: [...new Set((value as readonly unknown[]).map(key))] };
        break;
      case "$nin":
        test = { ...test, except: (value as readonly unknown[]).map(key) };
        break;
      case "$gt":
      case "$gte":
        test = { ...test, lower: { key: key(value), isOpen: operator === "$gt" } };
        break;
      case "$lt":
      case "$lte":
        test = { ...test, upper: { key: key(value), isOpen: operator === "$lt" } };
        break;
      case "$exists":
        test = { ...test, mustBeAbsent: !value };
        break;
      default:
        throw appError(
          "INTERNAL_ERROR",
          `Query on "${collection}" uses ${operator}, which the local database has not.`,
        );
    }
  }
  return test;
}

export function matcherOf(tests: readonly FieldTest[]): Matcher {
  const checks = tests.map(({ field, kind, among, except, lower, upper, mustBeAbsent }) => {
    const excluded = except && new Set<unknown>(except);
    const values = among && new Set<unknown>(among);
    return (document: PlainDocument): boolean => {
      const key = keyFormOf(kind, document[field]);
      if (mustBeAbsent) return key === undefined && !values && !lower && !upper;
      if (key === undefined || (values && !values.has(key)) || excluded?.has(key)) return false;
      if (lower && compareKeys(key, lower.key) < (lower.isOpen ? 1 : 0)) return false;
      return !upper || compareKeys(key, upper.key) <= (upper.isOpen ? -1 : 0);
    };
  });
  return (document) => checks.every((accepts) => accepts(document));
}

export type Comparator = (a: PlainDocument, b: PlainDocument) => number;
export type SortDirection = "asc" | "desc";

/** A total order: ties are broken by id, in the direction of the last sort field. */
export function comparatorOf(schema: CollectionSchema, sort: Readonly<Record<string, SortDirection>>): Comparator {
  const fields = Object.entries(sort).map(([field, direction]) => ({
    field,
    kind: keyKindOf(schema.properties[field]),
    sign: direction === "desc" ? -1 : 1,
  }));
  const lastSign = fields.at(-1)?.sign ?? 1;
  return (a, b) => {
    for (const { field, kind, sign } of fields) {
      const difference = compareKeys(
        keyFormOf(kind, valueAt(a, field)) ?? "",
        keyFormOf(kind, valueAt(b, field)) ?? "",
      );
      if (difference !== 0) return difference * sign;
    }
    return compareKeys(a.id, b.id) * lastSign;
  };
}
