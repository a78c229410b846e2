import type { AppError } from "#shared/errors.ts";
import { COMPILED_SCHEMA_DIGESTS } from "#shared/generated/validators.js";
import { migrationsFor } from "#shared/migrations/migrations.ts";
import type { MigrationSteps } from "#shared/migrations/steps.ts";
import { ALL_SCHEMAS, type AnyCollectionName } from "#shared/registry/schemas.ts";
import { validateDocument } from "#shared/registry/validation.ts";
import type { CollectionSchema } from "#shared/schema/fragment.ts";
import { keysOf } from "#shared/utils/keys-of.ts";

/** What a build knows of its documents. Tests open one store with two builds. */
export interface Model {
  readonly schemas: Readonly<Record<AnyCollectionName, CollectionSchema>>;
  readonly digests: Readonly<Record<AnyCollectionName, string>>;
  readonly stepsOf: (collection: AnyCollectionName) => MigrationSteps;
  readonly validate: (collection: AnyCollectionName, document: unknown) => AppError | undefined;
}

export const TILL_MODEL: Model = {
  schemas: ALL_SCHEMAS,
  digests: COMPILED_SCHEMA_DIGESTS,
  stepsOf: migrationsFor,
  validate: validateDocument,
};

/** The replicated collections first, then the local ones. */
export const ALL_COLLECTIONS = keysOf(ALL_SCHEMAS);
