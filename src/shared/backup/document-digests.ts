import { migrationsFor } from "#shared/migrations/migrations.ts";
import { type MigrationSteps, passThrough } from "#shared/migrations/steps.ts";
import { digestOf } from "#shared/registry/schema-digest.ts";
import { ALL_SCHEMAS, type AnyCollectionName } from "#shared/registry/schemas.ts";
import type { CollectionSchema } from "#shared/schema/fragment.ts";
import { keysOf } from "#shared/utils/keys-of.ts";

/**
 * Stands for the form of a collection's documents, and is stored in every backup. Descriptions, indexes and the version's
 * number do not count. A step that converted documents does, because a restore runs no steps.
 */
export function documentDigest(schema: CollectionSchema, steps: MigrationSteps): string {
  const { properties, required, attachments } = schema;
  const converting = Object.entries(steps).flatMap(([version, step]) => (step === passThrough ? [] : [version]));
  return digestOf({ properties, required, attachments, converting }, isDescription);
}

/** A text, unlike a document's field of that name. */
const isDescription = (key: string, value: unknown): boolean => key === "description" && typeof value === "string";

let digests: Readonly<Record<AnyCollectionName, string>> | undefined;

/** The digests of this build. Calculated when first needed, which is not at start-up. */
export const documentDigests = (): Readonly<Record<AnyCollectionName, string>> =>
  (digests ??= Object.fromEntries(
    keysOf(ALL_SCHEMAS).map((name) => [name, documentDigest(ALL_SCHEMAS[name], migrationsFor(name))]),
  ) as Record<AnyCollectionName, string>);

/** For each collection, the digests of the backups that this build can restore. */
export async function restorableDigests(): Promise<Record<string, string[]>> {
  // Imported here, because it grows with every version and is needed only for a restore.
  const { default: record } = await import("#shared/registry/schema-record.json", { with: { type: "json" } });
  return Object.fromEntries(keysOf(record).map((name) => [name, digestsThatFit(record[name], migrationsFor(name))]));
}

/**
 * Returns the digests of those accepted versions whose documents no later step converts. `versions` holds each schema as
 * JSON text.
 */
export const digestsThatFit = (versions: Readonly<Record<string, string>>, steps: MigrationSteps): string[] =>
  Object.entries(versions).flatMap(([version, text]) => {
    const isConverted = Object.entries(steps).some(
      ([to, step]) => Number(to) > Number(version) && step !== passThrough,
    );
    if (isConverted) return [];
    return [documentDigest(JSON.parse(text) as CollectionSchema, steps)];
  });
