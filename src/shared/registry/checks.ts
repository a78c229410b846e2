import { appError } from "#shared/errors.ts";
import { ALLOWED_UNDERSCORE_FIELDS, RESERVED_TOP_LEVEL_FIELDS } from "#shared/registry/reserved-fields.ts";
import { ALL_SCHEMAS, LOCAL_SCHEMA_REGISTRY, SCHEMA_REGISTRY } from "#shared/registry/schemas.ts";
import { SPARSE_INDEX_FIELDS } from "#shared/registry/sparse-index-fields.ts";
import { ALWAYS_IMMUTABLE_FIELDS } from "#shared/rules/model.ts";
import { integrityRulesFor } from "#shared/rules/registry.ts";
import type { CollectionSchema, Fragment } from "#shared/schema/fragment.ts";

/**
 * Checks that schemas, indexes and rules agree, run once when the package loads. Each reports all defects at once and
 * stops the program, because a database opened with contradictory declarations silently loses documents.
 *
 * The parameters exist for tests; the program calls every function without any.
 */
type Schemas = Readonly<Record<string, CollectionSchema>>;

// ── Final fields ─────────────────────────────────────────────────────────────

const FINAL_FIELD_CONFLICTS = {
  optional_not_required:
    "is `final` but NOT in `required` — the local store appends final fields to `required`, so this silently makes the field mandatory and any document omitting it is rejected 422",
  server_assigned: "is `final` but SERVER-ASSIGNED — the sync that fills it in would be rejected IMMUTABLE_FIELD",
  not_declared_immutable:
    "is `final` but not declared immutable — this terminal would refuse a write the server accepts",
  local_collection:
    "is `final` on a TERMINAL-LOCAL collection, which has no integrity rules to declare it immutable and no server to enforce it",
} as const;

interface FinalFieldConflict {
  readonly collection: string;
  readonly field: string;
  readonly reason: keyof typeof FINAL_FIELD_CONFLICTS;
}

export function findFinalFieldConflicts(
  schemas: Schemas = SCHEMA_REGISTRY,
  localSchemas: Schemas = LOCAL_SCHEMA_REGISTRY,
): readonly FinalFieldConflict[] {
  const conflicts: FinalFieldConflict[] = [];
  for (const [collection, schema] of Object.entries(schemas)) {
    const immutable = integrityRulesFor(collection)?.immutable;
    const declared: readonly string[] = [...ALWAYS_IMMUTABLE_FIELDS, ...(immutable?.fields ?? [])];
    const serverAssigned: readonly string[] = immutable?.serverAssigned ?? [];
    for (const field of finalFieldsOf(schema)) {
      if (!schema.required.includes(field)) conflicts.push({ collection, field, reason: "optional_not_required" });
      else if (serverAssigned.includes(field)) conflicts.push({ collection, field, reason: "server_assigned" });
      else if (!declared.includes(field)) conflicts.push({ collection, field, reason: "not_declared_immutable" });
    }
  }
  for (const [collection, schema] of Object.entries(localSchemas)) {
    for (const field of finalFieldsOf(schema)) conflicts.push({ collection, field, reason: "local_collection" });
  }
  return conflicts;
}

const finalFieldsOf = (schema: CollectionSchema) =>
  Object.keys(schema.properties).filter((field) => schema.properties[field]?.final);

export function assertNoFinalFieldConflicts(conflicts = findFinalFieldConflicts()): void {
  refuse(conflicts, ({ reason }) => FINAL_FIELD_CONFLICTS[reason], {
    opening: "Storage schemas contradict the integrity rules: ",
    closing: ". `final` must be a subset of the declared-immutable fields, and never a server-assigned one.",
  });
}

// ── Indexed fields that a document may lack ──────────────────────────────────

interface SparseIndexViolation {
  readonly collection: string;
  readonly field: string;
  readonly index: readonly string[];
  readonly reason: "not_present_and_not_declared" | "declared_but_always_present";
}

/** Whether every document has the field. A nested field counts only if it has its own default. */
export function isAlwaysPresent(schema: CollectionSchema, field: string): boolean {
  if (schema.required.includes(field)) return true;
  let fragment: Pick<Fragment, "properties" | "default"> | undefined = { properties: schema.properties };
  for (const name of field.split(".")) fragment = fragment?.properties?.[name];
  return fragment?.default !== undefined;
}

export function findSparseIndexViolations(
  schemas: Schemas = ALL_SCHEMAS,
  declared: Readonly<Record<string, readonly string[]>> = SPARSE_INDEX_FIELDS,
): readonly SparseIndexViolation[] {
  const violations: SparseIndexViolation[] = [];
  const sparse = new Set<string>();
  for (const [collection, schema] of Object.entries(schemas)) {
    for (const index of schema.indexes ?? []) {
      for (const field of index.filter((field) => !isAlwaysPresent(schema, field))) {
        sparse.add(`${collection}.${field}`);
        if (!declared[collection]?.includes(field)) {
          violations.push({ collection, field, index, reason: "not_present_and_not_declared" });
        }
      }
    }
  }
  for (const [collection, fields] of Object.entries(declared)) {
    for (const field of fields.filter((field) => !sparse.has(`${collection}.${field}`))) {
      violations.push({ collection, field, index: [], reason: "declared_but_always_present" });
    }
  }
  return violations;
}

export function assertIndexedFieldsArePresent(violations = findSparseIndexViolations()): void {
  const problemOf = ({ reason, index }: SparseIndexViolation) =>
    reason === "declared_but_always_present"
      ? "is listed in SPARSE_INDEX_FIELDS but is now always present or no longer indexed — remove the stale entry"
      : `is indexed in [${index.join(", ")}] but is neither required nor defaulted, so every document without it is absent from that index`;
  refuse(violations, problemOf, {
    opening: "Storage indexes could silently drop documents: ",
    closing:
      ". An index of the local store is a compound index of IndexedDB, which leaves out any record that lacks one of its fields while a query still chooses it. Make the field required or defaulted, drop it from the index, or declare it in SPARSE_INDEX_FIELDS naming the query that pins it.",
  });
}

// ── Reserved names ───────────────────────────────────────────────────────────

const RESERVED_NAME_PROBLEMS = {
  document_member: "is a property of the store's document objects",
  underscore_prefix: "starts with an underscore",
} as const;

interface ReservedFieldViolation {
  readonly collection: string;
  readonly field: string;
  readonly reason: keyof typeof RESERVED_NAME_PROBLEMS;
}

export const findReservedFieldViolations = (schemas: Schemas): readonly ReservedFieldViolation[] =>
  Object.entries(schemas).flatMap(([collection, schema]) =>
    Object.keys(schema.properties).flatMap((field): ReservedFieldViolation[] => {
      if (RESERVED_TOP_LEVEL_FIELDS.includes(field)) return [{ collection, field, reason: "document_member" }];
      const isRefused = field.startsWith("_") && !ALLOWED_UNDERSCORE_FIELDS.includes(field);
      return isRefused ? [{ collection, field, reason: "underscore_prefix" }] : [];
    }),
  );

export function assertNoReservedFieldNames(schemas: Schemas = ALL_SCHEMAS): void {
  refuse(findReservedFieldViolations(schemas), ({ reason }) => RESERVED_NAME_PROBLEMS[reason], {
    opening: "Storage schemas use field names the local store refuses at terminal start: ",
    closing: ". Rename the stored field (e.g. revision → designRevision); an API/wire name is unaffected.",
  });
}

// ─────────────────────────────────────────────────────────────────────────────

function refuse<D extends { readonly collection: string; readonly field: string }>(
  defects: readonly D[],
  problemOf: (defect: D) => string,
  { opening, closing }: { readonly opening: string; readonly closing: string },
): void {
  if (defects.length === 0) return;
  const clauses = defects.map((defect) => `${defect.collection}.${defect.field} ${problemOf(defect)}`);
  throw appError("INTERNAL_ERROR", `${opening}${clauses.join("; ")}${closing}`);
}
