import type { AppError } from "#shared/errors.ts";
import { COMPILED_SCHEMA_DIGESTS } from "#shared/generated/validators.js";
import { migrationsFor } from "#shared/migrations/migrations.ts";
import type { MigrationSteps } from "#shared/migrations/steps.ts";
import { ALL_SCHEMAS, type AnyCollectionName } from "#shared/registry/schemas.ts";
import { validateDocument } from "#shared/registry/validation.ts";
import type { CollectionSchema } from "#shared/schema/fragment.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import { localIndexesOf } from "#ui/db/store/local-indexes.ts";

/** What a build knows about its documents. It is a parameter so that tests can open one database with two builds. */
export interface Model {
  /** Their `indexes` include the local ones. */
  readonly schemas: Readonly<Record<AnyCollectionName, CollectionSchema>>;
  readonly digests: Readonly<Record<AnyCollectionName, string>>;
  readonly stepsOf: (collection: AnyCollectionName) => MigrationSteps;
  readonly validate: (collection: AnyCollectionName, document: unknown) => AppError | undefined;
}

/** The replicated collections first, then the local ones. */
export const ALL_COLLECTIONS = keysOf(ALL_SCHEMAS);

export const TILL_MODEL: Model = {
  schemas: Object.fromEntries(ALL_COLLECTIONS.map((name) => [name, withLocalIndexes(name)])) as Model["schemas"],
  digests: COMPILED_SCHEMA_DIGESTS,
  stepsOf: migrationsFor,
  validate: validateDocument,
};

function withLocalIndexes(collection: AnyCollectionName): CollectionSchema {
  const schema = ALL_SCHEMAS[collection];
  return { ...schema, indexes: [...(schema.indexes ?? []), ...localIndexesOf(collection)] };
}
