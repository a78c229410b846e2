import { type AppError, appError } from "#shared/errors.ts";

/** Why this build cannot open the stored database. The user reads the code out to support. */
export const SCHEMA_CODES = {
  /** A schema changed without a new version, so old and new documents could not be told apart. */
  DB6: "schema changed without a new version",
  /** A newer build has written here. This one would write documents that the newer one cannot read. */
  DM5: "stored by a newer build",
  /** A version that no migration step leads to. */
  COL12: "migration step missing",
} as const;
type SchemaCode = keyof typeof SCHEMA_CODES;

export const schemaRefusal = (databaseCode: SchemaCode, collection: string, detail: string): AppError =>
  appError(
    "INTERNAL_ERROR",
    `The local database cannot be opened: ${SCHEMA_CODES[databaseCode]} (${databaseCode}). collection: "${collection}", ${detail}.`,
    { databaseCode, collection },
  );
