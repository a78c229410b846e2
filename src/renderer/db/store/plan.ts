import type { CollectionSchema } from "#shared/schema/fragment.ts";
import { compareKeys, LAST_KEY } from "#ui/db/store/keys.ts";
import type { KeyPart, KeyRange, StoredRecord, Steps } from "#ui/db/store/port.ts";
import type { PlainLook, PlainQuery } from "#ui/db/store/query.ts";
import { documentOf, type PlainDocument } from "#ui/db/store/record.ts";
import { askAll, getRecords } from "#ui/db/store/requests.ts";
import {
  type Comparator,
  comparatorOf,
  type Direction,
  type FieldTest,
  type Matcher,
  matcherOf,
  testsOf,
} from "#ui/db/store/selector.ts";

/** More values than this are filtered out of a longer read instead. */
export const MAX_LOOK_UPS = 400;

/** A query, worked out once: how it is read, and how a changed document is judged without reading. */
export interface Plan {
  readonly table: string;
  readonly matches: Matcher;
  readonly compare: Comparator;
  readonly limit: number;
  readonly looks: readonly LookPlan[];
}

interface LookPlan {
  readonly matches: Matcher;
  /** Found by these ids alone. */
  readonly ids?: readonly string[];
  readonly index?: readonly string[];
  readonly ranges: readonly KeyRange[];
  /** The index has the wanted order: a limited read may stop. */
  readonly isOrdered: boolean;
  readonly reverse: boolean;
}

export function planQuery(schema: CollectionSchema, { sort = {}, limit = Infinity, anyOf, ...look }: PlainQuery): Plan {
  const looks = (anyOf ?? [look]).map((one) => planLook(schema, one, sort));
  return {
    table: schema.title,
    matches: (document) => looks.some((one) => one.matches(document)),
    compare: comparatorOf(schema, sort),
    limit,
    looks,
  };
}

function planLook(schema: CollectionSchema, look: PlainLook, sort: Readonly<Record<string, Direction>>): LookPlan {
  const tests = testsOf(schema, look.selector ?? {});
  const matches = matcherOf(tests);
  const ids = tests.find(({ field }) => field === "id")?.among;
  if (ids && ids.length <= MAX_LOOK_UPS) {
    return { matches, ids: ids.map(String), ranges: [], isOrdered: false, reverse: false };
  }
  const index = look.index ?? bestIndex(schema, tests);
  if (!index) {
    const directions = Object.entries(sort);
    const isOrdered = directions.length === 0 || (directions.length === 1 && directions[0]?.[0] === "id");
    return { matches, ranges: [{}], isOrdered, reverse: sort["id"] === "desc" };
  }
  const { ranges, pinned } = rangesOf(index, tests);
  return { matches, index, ranges, ...orderOf(index.slice(pinned), sort) };
}

/** Where the caller leaves the choice, the index that narrows the search most. */
function bestIndex({ indexes = [] }: CollectionSchema, tests: readonly FieldTest[]): readonly string[] | undefined {
  const worth = (index: readonly string[]): number => {
    const free = index.findIndex((field) => !tests.some((test) => test.field === field && test.among));
    if (free < 0) return index.length;
    return free + (tests.some((test) => test.field === index[free]) ? 0.5 : 0);
  };
  const best = indexes.toSorted((a, b) => worth(b) - worth(a))[0];
  return best && worth(best) > 0 ? best : undefined;
}

/** One range for each combination of the values asked for, up to the first field without any. */
function rangesOf(index: readonly string[], tests: readonly FieldTest[]) {
  let prefixes: readonly (readonly KeyPart[])[] = [[]];
  let pinned = 0;
  for (const field of index) {
    const among = tests.find((test) => test.field === field)?.among;
    if (!among || prefixes.length * among.length > MAX_LOOK_UPS) break;
    prefixes = prefixes.flatMap((prefix) => among.map((value) => [...prefix, value]));
    pinned++;
  }
  const next = tests.find((test) => test.field === index[pinned]);
  const ranges = prefixes.map((prefix) => rangeOf(prefix, next, index.length)).filter(isNotEmpty);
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

const isNotEmpty = ({ lower, upper, lowerOpen, upperOpen }: KeyRange): boolean => {
  if (lower === undefined || upper === undefined) return true;
  const difference = compareKeys(lower, upper);
  return difference < 0 || (difference === 0 && !lowerOpen && !upperOpen);
};

/** Whether the rest of an index, behind the pinned fields, is in the wanted order or in its reverse. */
function orderOf(rest: readonly string[], sort: Readonly<Record<string, Direction>>) {
  const wanted = Object.entries(sort).filter(([field]) => field !== "id");
  const directions = new Set(Object.values(sort));
  const isOrdered =
    directions.size <= 1 && wanted.length === rest.length && wanted.every(([field], at) => field === rest[at]);
  return { isOrdered, reverse: isOrdered && directions.has("desc") };
}

/** Reads what a query asks for, in its order. */
export function* findDocuments({ table, compare, limit, looks }: Plan): Steps<PlainDocument[]> {
  const found = new Map<string, PlainDocument>();
  for (const look of looks) {
    for (const document of yield* readLook(table, look, limit)) found.set(document.id, document);
  }
  const sorted = [...found.values()].sort(compare);
  return sorted.length > limit ? sorted.slice(0, limit) : sorted;
}

function* readLook(table: string, look: LookPlan, limit: number): Steps<readonly PlainDocument[]> {
  const { matches, ids, index, ranges, isOrdered, reverse } = look;
  const accepted = (records: readonly (StoredRecord | undefined)[]) =>
    records.flatMap((record) => (record ? [documentOf(record)] : [])).filter(matches);
  if (ids) return accepted(yield* getRecords(table, ids));

  // A limited read that the filter leaves short is repeated with a wider reach.
  for (let count = isOrdered && limit < Infinity ? limit : undefined; ; count = count && count * 8) {
    const answers = yield* askAll<readonly StoredRecord[]>(
      ranges.map((range) => ({ kind: "read", table, index, range, reverse, count })),
    );
    const kept = answers.map(accepted);
    const isShort = answers.some(
      (records, at) => count !== undefined && records.length >= count && (kept[at]?.length ?? 0) < limit,
    );
    if (!isShort) return kept.flat();
  }
}
