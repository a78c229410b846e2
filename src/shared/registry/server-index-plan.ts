import {
  COLLECTION_NAMES,
  COLLECTION_SOFT_DELETES,
  COLLECTION_TENANCY,
  type CollectionName,
  storeScoped,
} from "#shared/constants/collections.ts";
import { appError } from "#shared/errors.ts";
import { schemaFor } from "#shared/registry/schemas.ts";
import type { UniqueKey } from "#shared/rules/model.ts";
import { INTEGRITY_REGISTRY } from "#shared/rules/registry.ts";
import type { CollectionSchema } from "#shared/schema/fragment.ts";

/**
 * An index of head office's MongoDB, derived from the schemas and rules that both sides share. The till creates none of
 * them. It computes the plan at load, so that a build that would give the server an invalid index never starts.
 */
export interface IndexSpecification {
  readonly name: string;
  /** In order; all ascending. */
  readonly key: Readonly<Record<string, 1>>;
  readonly unique?: true;
  readonly partialFilterExpression?: Filter;
  readonly collation?: Collation;
  readonly reason: string;
}

type Filter = Readonly<Record<string, unknown>>;

interface Collation {
  readonly locale: string;
  readonly strength: number;
}

/** Letters compare equal regardless of case; accents still count. */
export const CASE_INSENSITIVE: Collation = { locale: "en", strength: 2 };

/** MongoDB refuses these in a partial index. */
export const FORBIDDEN_PARTIAL_OPERATORS: readonly string[] = ["$ne", "$not", "$nin", "$regex", "$expr"];

const MAX_INDEX_NAME_LENGTH = 127;

export const KEYSET_PAGINATION_REASON =
  "Keyset pagination over the name-ordered admin list: {name, id} with the same collation as the sort, so a page boundary cannot skip or repeat a row. The unique index has no id tiebreaker and is brand-scoped.";

/** Indexes that a till cannot express: on lists, with a collation, or ending in `id` for stable paging. */
export const SERVER_ONLY_INDEXES: Readonly<Partial<Record<CollectionName, readonly IndexSpecification[]>>> = {
  customers: [
    {
      ...queryOn("customers", ["brandId", "name", "id"], KEYSET_PAGINATION_REASON),
      collation: CASE_INSENSITIVE,
    },
    queryOn("customers", ["brandId", "nameTokens"], "Search by the words of a name, each a key of its own."),
  ],
  users: [queryOn("users", ["storeIds"], "The people who may work in one store.")],
  salary_payments: [
    queryOn(
      "salary_payments",
      ["brandId", "designerId", "paidAt", "id"],
      "One person's salary payments by date, ties broken by id so that a page boundary cannot skip or repeat a row.",
    ),
  ],
};

function queryOn(collection: CollectionName, fields: readonly string[], reason: string): IndexSpecification {
  return { name: indexName("ix", collection, fields), key: ascending(fields), reason };
}

// ── Deriving one index ───────────────────────────────────────────────────────

export function indexName(prefix: "ck" | "uq" | "ix", collection: CollectionName, fields: readonly string[]): string {
  return [prefix, collection, ...fields].join("_").replaceAll(".", "_");
}

/** Narrows an index to live documents, where the collection keeps removed ones. */
export const liveFilter = (collection: CollectionName): Filter =>
  COLLECTION_SOFT_DELETES[collection] ? { deletedAt: "" } : {};

export function checkpointIndex(collection: CollectionName): IndexSpecification {
  const tenancy = COLLECTION_TENANCY[collection];
  const scope = [
    ...(tenancy === "platform" || tenancy === "tenant_root" ? [] : ["brandId"]),
    ...(storeScoped(collection) ? ["storeId"] : []),
  ];
  const fields = [...scope, "updatedAt", "id"];
  return {
    name: indexName("ck", collection, fields),
    key: ascending(fields),
    reason: `Replication pull: ${scope.length > 0 ? `${scope.join(" + ")} scope, then ` : ""}everything changed since the last checkpoint, ties broken by id. NOT partial — a pull must see deletions.`,
  };
}

export function uniqueIndex(collection: CollectionName, constraint: UniqueKey): IndexSpecification {
  return {
    name: indexName("uq", collection, constraint.fields),
    key: ascending(constraint.fields),
    unique: true,
    ...partialOn({ ...constraint.where, ...liveFilter(collection) }),
    ...(constraint.caseInsensitive ? { collation: CASE_INSENSITIVE } : {}),
    reason: constraint.message,
  };
}

/** The server's version of a till's index. The till's leading `deletedAt` becomes a partial filter. */
export function queryIndex(collection: CollectionName, fields: readonly string[]): IndexSpecification | undefined {
  const kept = fields[0] === "deletedAt" ? fields.slice(1) : fields;
  if (kept.length === 0) return undefined;
  return {
    name: indexName("ix", collection, kept),
    key: ascending(kept),
    ...partialOn(liveFilter(collection)),
    reason: `Serves the same query the terminal's ['${kept.join("', '")}'] index serves.`,
  };
}

function ascending(fields: readonly string[]) {
  return Object.fromEntries(fields.map((field) => [field, 1 as const]));
}

const partialOn = (filter: Filter) => (Object.keys(filter).length > 0 ? { partialFilterExpression: filter } : {});

// ── The plan of a collection ─────────────────────────────────────────────────

export function isRedundant(candidate: IndexSpecification, existing: IndexSpecification): boolean {
  const existingFields = Object.keys(existing.key);
  return (
    !candidate.unique &&
    JSON.stringify(candidate.collation) === JSON.stringify(existing.collation) &&
    (existing.partialFilterExpression === undefined ||
      JSON.stringify(candidate.partialFilterExpression) === JSON.stringify(existing.partialFilterExpression)) &&
    Object.keys(candidate.key).every((field, at) => field === existingFields[at])
  );
}

export function mongoIndexesFor(collection: CollectionName): readonly IndexSpecification[] {
  const candidates = [
    checkpointIndex(collection),
    ...(INTEGRITY_REGISTRY[collection].unique ?? []).map((constraint) => uniqueIndex(collection, constraint)),
    ...(schemaFor(collection).indexes ?? []).flatMap((fields) => queryIndex(collection, fields) ?? []),
    ...(SERVER_ONLY_INDEXES[collection] ?? []),
  ];
  const widestFirst = candidates.toSorted(
    (a, b) => widthOf(b) - widthOf(a) || Number(b.unique ?? false) - Number(a.unique ?? false),
  );
  const kept: IndexSpecification[] = [];
  for (const candidate of widestFirst) {
    if (!kept.some((existing) => isRedundant(candidate, existing))) kept.push(candidate);
  }
  return kept.sort((a, b) => rankOf(a) - rankOf(b) || byName.compare(a.name, b.name));
}

const widthOf = (index: IndexSpecification) => Object.keys(index.key).length;

const rankOf = (index: IndexSpecification) => (index.name.startsWith("ck_") ? 0 : index.unique ? 1 : 2);

const byName = new Intl.Collator("en");

// ── Soundness ────────────────────────────────────────────────────────────────

interface MongoIndexProblem {
  readonly collection: CollectionName;
  readonly index: string;
  readonly problem: string;
}

export function forbiddenOperatorsIn(filter: unknown): readonly string[] {
  if (typeof filter !== "object" || filter === null) return [];
  return Object.entries(filter).flatMap(([name, value]) => [
    ...(FORBIDDEN_PARTIAL_OPERATORS.includes(name) ? [name] : []),
    ...forbiddenOperatorsIn(value),
  ]);
}

export function findMongoIndexProblems(): readonly MongoIndexProblem[] {
  return [
    ...COLLECTION_NAMES.flatMap((collection) =>
      problemsOfPlan(mongoIndexesFor(collection), schemaFor(collection)).map((found) => ({ collection, ...found })),
    ),
    ...COLLECTION_NAMES.flatMap((collection) =>
      (INTEGRITY_REGISTRY[collection].unique ?? []).flatMap((constraint) => {
        const problem = scopeProblemOf(collection, constraint);
        return problem ? [{ collection, index: indexName("uq", collection, constraint.fields), problem }] : [];
      }),
    ),
  ];
}

export function problemsOfPlan(plan: readonly IndexSpecification[], schema: CollectionSchema) {
  const names = new Set<string>();
  return plan.flatMap(({ name, key, partialFilterExpression }) => {
    const fields = Object.keys(key);
    const operators = forbiddenOperatorsIn(partialFilterExpression);
    const problems = [
      names.has(name) && "name is used by two indexes",
      name.length > MAX_INDEX_NAME_LENGTH &&
        `name is ${name.length} characters, over Mongo's limit of ${MAX_INDEX_NAME_LENGTH}`,
      ...fields
        .filter((field) => !Object.hasOwn(schema.properties, field.split(".", 1)[0] ?? ""))
        .map((field) => `indexes '${field}', which is not a field on the document`),
      fields[0] === "deletedAt" &&
        "leads with deletedAt — that is the local store's workaround for having no partial indexes, and here it belongs in partialFilterExpression",
      operators.length > 0 &&
        `partialFilterExpression uses ${operators.join(", ")}, which Mongo refuses — state the subset positively`,
    ];
    names.add(name);
    return problems.filter((problem) => problem !== false).map((problem) => ({ index: name, problem }));
  });
}

/** A unique index is scoped only by its own fields, so they must match the scope that the rule declares. */
export function scopeProblemOf(collection: CollectionName, { fields, scope }: UniqueKey): string | undefined {
  if (scope === "global") {
    return fields.includes("brandId")
      ? "declared 'global' but keyed on brandId, which makes it per-brand — the two cannot both be true"
      : undefined;
  }
  const { references } = INTEGRITY_REGISTRY[collection];
  const isConfined = fields.some((field) => {
    const target = references[field]?.target;
    return field === "brandId" || field === "storeId" || (target && COLLECTION_TENANCY[target] !== "platform");
  });
  return isConfined
    ? undefined
    : `declared '${scope}'-scoped but none of its fields confine it to one — as a Mongo index it would be GLOBAL, so one tenant's value would block another's`;
}

export function assertMongoIndexesAreSound(problems = findMongoIndexProblems()): void {
  if (problems.length === 0) return;
  const clauses = problems.map(({ collection, index, problem }) => `${collection}.${index} ${problem}`);
  throw appError("INTERNAL_ERROR", `Mongo index derivation found unsound constraints: ${clauses.join("; ")}.`);
}
