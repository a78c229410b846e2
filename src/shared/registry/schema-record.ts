import { sortedJson } from "#shared/registry/schema-digest.ts";
import { ALL_SCHEMAS } from "#shared/registry/schemas.ts";
import type { CollectionSchema } from "#shared/schema/fragment.ts";

/**
 * Every schema version that was ever accepted, as JSON text, by collection and version (`schema-record.json`).
 *
 * Tills hold documents under those versions. If a schema changed without a new version, they would not migrate them. The
 * migration steps are tested with what those versions allowed, and a restore recognises their backups.
 */
type SchemaRecord = Readonly<Record<string, Readonly<Record<string, string>>>>;

interface SchemaChange {
  readonly collection: string;
  readonly version: number;
  readonly text: string;
  /** This version was recorded before, with a different schema. */
  readonly isRewritten: boolean;
}

/** Returns the schemas that are missing from the record or differ from it. */
export const findSchemaChanges = (
  record: SchemaRecord,
  schemas: Readonly<Record<string, CollectionSchema>> = ALL_SCHEMAS,
): readonly SchemaChange[] =>
  Object.entries(schemas).flatMap(([collection, schema]) => {
    const { version } = schema;
    const text = sortedJson(schema);
    const accepted = record[collection]?.[version];
    return accepted === text ? [] : [{ collection, version, text, isRewritten: accepted !== undefined }];
  });

export const describeSchemaChange = ({ collection, version, isRewritten }: SchemaChange): string =>
  isRewritten
    ? `The schema of ${collection} changed, but its version is still ${version}. Raise the version to ${version + 1}, add the step to src/shared/migrations/migrations.ts, then run: node tools/accept-schemas.mjs. If you raised it to ${version} yourself and nobody has that version yet, run instead: node tools/accept-schemas.mjs --rebase`
    : `The schema of ${collection} is at version ${version}, which nobody has accepted yet. Run: node tools/accept-schemas.mjs`;
