import { appError } from "#shared/errors.ts";
import type { CollectionSchema } from "#shared/schema/fragment.ts";
import { isEmptyRange, LAST_KEY } from "#ui/db/store/keys.ts";
import type { KeyPart, KeyRange } from "#ui/db/store/port.ts";
import type { PlainLookup, PlainQuery } from "#ui/db/store/query.ts";
import {
  type Comparator,
  comparatorOf,
  type SortDirection,
  type FieldTest,
  type Matcher,
  matcherOf,
  testsOf,
} from "#ui/db/store/selector.ts";

/** Two lists of values on one index multiply. Above this many pairs, the second list is applied as a filter. */
const MAX_COMBINATIONS = 10_000;

/** A query, prepared once: how to read it, and how to test a changed document without reading. */
export interface Plan {
  readonly schema: CollectionSchema;
  readonly matches: Matcher;
  readonly compare: Comparator;
  readonly limit: number;
  readonly lookups: readonly LookupPlan[];
  /** Reads the index entries only, not the documents. */
  readonly keysOnly?: boolean;
}

/** How one selector is read: by ids, or by ranges of an index (of the primary key when there is no `index`). */
export interface LookupPlan {
  readonly matches: Matcher;
  readonly ids?: readonly string[];
  readonly index?: readonly string[];
  readonly ranges: readonly KeyRange[];
  /** Each range is in the query's order, so a limited read can stop early. */
  readonly isOrdered: boolean;
  readonly reverse: boolean;
}

type Sort = Readonly<Record<string, SortDirection>>;
type Index = readonly string[];

export function planQuery(schema: CollectionSchema, query: PlainQuery): Plan {
  const { limit = Infinity, anyOf, scans } = query;
  const sort = query.sort ?? (limit < Infinity && !anyOf ? indexOrderOf(schema, query) : {});
  const lookups = (anyOf ?? [query]).map((lookup) => {
    const planned = planLookup(schema, lookup, sort);
    if (limit < Infinity && !scans && !planned.ids && !planned.isOrdered) throw missingIndexError(schema, lookup, sort);
    return planned;
  });
  return {
    schema,
    matches: (document) => lookups.some((lookup) => lookup.matches(document)),
    compare: comparatorOf(schema, sort),
    limit,
    lookups,
  };
}

function planLookup(schema: CollectionSchema, lookup: PlainLookup, sort: Sort): LookupPlan {
  const tests = testsOf(schema, lookup.selector ?? {});
  const matches = matcherOf(tests);
  const ids = tests.find(({ field }) => field === "id")?.among;
  if (ids) return { matches, ids: ids.map(String), ranges: [], isOrdered: false, reverse: false };
  const index = lookup.index ?? bestIndex(schema, tests, sort);
  if (!index) return { matches, ranges: [{}], ...orderOf([], 0, sort) };
  const { ranges, pinned } = rangesOf(index, tests);
  return { matches, index, ranges, ...orderOf(index, pinned, sort) };
}

/** The order in which the lookup's index returns documents anyway. */
function indexOrderOf(schema: CollectionSchema, lookup: PlainLookup): Sort {
  const { index = [] } = planLookup(schema, lookup, {});
  return Object.fromEntries(index.map((field) => [field, "asc"]));
}

/** For a query that names no index: the one that narrows the search most; among equals, one in the wanted order. */
function bestIndex({ indexes = [] }: CollectionSchema, tests: readonly FieldTest[], sort: Sort): Index | undefined {
  const worth = (index: Index): number => {
    const { pinned } = rangesOf(index, tests);
    const isBounded = tests.some((test) => test.field === index[pinned] && !test.mustBeAbsent);
    const narrowing = pinned + (isBounded ? 0.5 : 0);
    return narrowing > 0 && orderOf(index, pinned, sort).isOrdered ? narrowing + 0.25 : narrowing;
  };
  const best = indexes.toSorted((a, b) => worth(b) - worth(a))[0];
  return best && worth(best) > 0 ? best : undefined;
}

/** One range for each combination of the wanted values. `pinned` counts the leading fields that have such values. */
function rangesOf(index: Index, tests: readonly FieldTest[]) {
  let prefixes: readonly (readonly KeyPart[])[] = [[]];
  let pinned = 0;
  for (const field of index) {
    const among = tests.find((test) => test.field === field)?.among;
    if (!among) break;
    if (prefixes.length > 1 && among.length > 1 && prefixes.length * among.length > MAX_COMBINATIONS) break;
    prefixes = prefixes.flatMap((prefix) => among.map((value) => [...prefix, value]));
    pinned++;
  }
  const next = tests.find((test) => test.field === index[pinned]);
  const ranges = prefixes.map((prefix) => rangeOf(prefix, next, index.length)).filter((range) => !isEmptyRange(range));
  return { ranges, pinned };
}

function rangeOf(prefix: readonly KeyPart[], next: FieldTest | undefined, length: number): KeyRange {
  if (length === 1) {
    const [only] = prefix;
    if (only !== undefined) return { lower: only, upper: only };
    const { lower, upper } = next ?? {};
    return {
      ...(lower && { lower: lower.key, lowerOpen: lower.isOpen }),
      ...(upper && { upper: upper.key, upperOpen: upper.isOpen }),
    };
  }
  if (prefix.length === length) return { lower: prefix, upper: prefix };
  const { lower, upper } = next ?? {};
  // A longer key sorts after its own beginning: [a, b, …] stands between [a, b] and [a, b, LAST_KEY].
  const start = lower ? [...prefix, lower.key, ...(lower.isOpen ? [LAST_KEY] : [])] : prefix;
  const end = upper ? [...prefix, upper.key, ...(upper.isOpen ? [] : [LAST_KEY])] : [...prefix, LAST_KEY];
  return { lower: start, upper: end, upperOpen: upper?.isOpen ?? false };
}

/** Whether a range of the index, read forwards or backwards, is in the wanted order. Pinned fields are constant in it. */
function orderOf(index: Index, pinned: number, sort: Sort) {
  const constant = index.slice(0, pinned);
  const given = [...index.slice(pinned), "id"];
  const fields = Object.keys(sort).filter((field) => !constant.includes(field));
  const wanted = fields.includes("id") ? fields : [...fields, "id"];
  const directions = new Set(Object.values(sort));
  const isOrdered = directions.size <= 1 && wanted.join() === given.join();
  return { isOrdered, reverse: isOrdered && directions.has("desc") };
}

function missingIndexError(schema: CollectionSchema, lookup: PlainLookup, sort: Sort) {
  const fitting = schema.indexes?.find((index) => {
    const tests = testsOf(schema, lookup.selector ?? {});
    const { pinned } = rangesOf(index, tests);
    return pinned > 0 && orderOf(index, pinned, sort).isOrdered;
  });
  const advice = fitting ? `Name the index ${JSON.stringify(fitting)}` : "Add an index to LOCAL_INDEXES";
  return appError(
    "INTERNAL_ERROR",
    `Query on "${schema.title}" has a limit, but its index is not in the order ${JSON.stringify(sort)}, so every match would be read first. ${advice}, or pass "scans: true" if the matches stay few.`,
    { collection: schema.title },
  );
}
