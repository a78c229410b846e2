import { AppError, appError, errorItem } from "#shared/errors.ts";
import { COMPILED_SCHEMA_DIGESTS, VALIDATORS } from "#shared/generated/validators.js";
import { schemaDigest } from "#shared/registry/schema-digest.ts";
import { ALL_SCHEMAS, type AnyCollectionName } from "#shared/registry/schemas.ts";
import type { SchemaProblem } from "#shared/registry/validator-runtime.ts";
import { keysOf } from "#shared/utils/keys-of.ts";

/** Keeps the error small when a list has thousands of bad entries. */
const MAX_REPORTED_PROBLEMS = 20;

/** Returns an error with one item per problem, or `undefined` when the document fits its schema. */
export function validateDocument(collection: AnyCollectionName, document: unknown): AppError | undefined {
  const validate = VALIDATORS[collection];
  if (validate(document)) return undefined;
  const problems = validate.errors?.slice(0, MAX_REPORTED_PROBLEMS) ?? [];
  return new AppError(problems.map((problem) => itemOf(collection, problem)));
}

function itemOf(collection: string, { path, keyword, params }: SchemaProblem) {
  const named = params.missingProperty ?? params.additionalProperty;
  const field = [...path.split("/").slice(1), ...(typeof named === "string" ? [named] : [])].join(".");
  const subject = field === "" ? collection : `${collection}.${field}`;
  const bound = Object.values(params).join(" ");
  const problemText = PROBLEM_TEXTS[keyword] ?? `breaks ${keyword} ${bound}`.trimEnd();
  return errorItem("VALIDATION_FAILED", `${subject} ${problemText}.`, { collection, field, constraint: keyword });
}

const PROBLEM_TEXTS: Readonly<Record<string, string>> = {
  required: "is missing",
  additionalProperties: "is not a field of the schema",
  enum: "is none of the permitted values",
  uniqueItems: "holds a value twice",
};

/** Throws if the validators were compiled before a schema changed, because they would validate against the old one. */
export function assertValidatorsAreCurrent(): void {
  const stale = keysOf(ALL_SCHEMAS).filter((name) => COMPILED_SCHEMA_DIGESTS[name] !== schemaDigest(ALL_SCHEMAS[name]));
  if (stale.length === 0) return;
  throw appError(
    "INTERNAL_ERROR",
    `The compiled validators do not match the schemas of ${stale.join(", ")}. Run node tools/generate-validators.mjs and build again.`,
  );
}
