import { type MigrationStep, passThrough } from "#shared/migrations/steps.ts";
import type { AnyCollectionName } from "#shared/registry/schemas.ts";
import { schemaRefusal } from "#ui/db/open/schema-refusal.ts";
import { ALL_COLLECTIONS, type Model } from "#ui/db/store/model.ts";
import type { StoredRecord } from "#ui/db/store/port.ts";
import { keyedFieldsOf } from "#ui/db/store/record.ts";

/** Records the schema under which a collection's documents are stored. */
interface SchemaRow {
  readonly id: AnyCollectionName;
  readonly version: number;
  readonly digest: string;
  /** The indexed fields that are stored in a converted form (see `record.ts`), as JSON. */
  readonly keyed: string;
  /** All its indexes as JSON. Local indexes change without a new schema version. */
  readonly indexes: string;
}

export interface CollectionUpgrade {
  readonly collection: AnyCollectionName;
  /** The stored schema version; `undefined` for a new collection. */
  readonly from: number | undefined;
  readonly row: SchemaRow;
  /** Whether its documents have to be rewritten, and not only its indexes. */
  readonly rewrites: boolean;
  /** Whether an index may have to be built over existing documents. */
  readonly buildsIndexes: boolean;
}

/** Returns the upgrades that the stored database needs for this build. Throws if this build must not open it. */
export function upgradesFrom(stored: readonly StoredRecord[], model: Model): readonly CollectionUpgrade[] {
  const rows = new Map(stored.map((record) => [record.id, record as unknown as SchemaRow]));
  for (const { id, version } of rows.values()) {
    if (!Object.hasOwn(model.schemas, id))
      throw schemaRefusal("DM5", id, `version ${version} is unknown to this build`);
  }
  return ALL_COLLECTIONS.flatMap((collection): CollectionUpgrade[] => {
    const schema = model.schemas[collection];
    const { version } = schema;
    const digest = model.digests[collection];
    const known = rows.get(collection);
    const keyed = JSON.stringify(keyedFieldsOf(schema));
    const row = { id: collection, version, digest, keyed, indexes: JSON.stringify(schema.indexes ?? []) };
    if (!known) return [{ collection, from: undefined, row, rewrites: false, buildsIndexes: false }];
    if (known.version > version) {
      throw schemaRefusal("DM5", collection, `stored version ${known.version}, this build has ${version}`);
    }
    if (known.version === version && known.digest !== digest) {
      throw schemaRefusal("DB6", collection, `version ${version}`);
    }

    const buildsIndexes = known.indexes !== row.indexes;
    if (known.version === version && !buildsIndexes) return [];
    const steps = stepsBetween(model, collection, known.version);
    const rewrites = known.keyed !== keyed || steps.some((step) => step !== passThrough);
    return [{ collection, from: known.version, row, rewrites, buildsIndexes }];
  });
}

export function stepsBetween(model: Model, collection: AnyCollectionName, from: number): readonly MigrationStep[] {
  const steps = model.stepsOf(collection);
  return Array.from({ length: model.schemas[collection].version - from }, (_, index) => {
    const step = steps[from + index + 1];
    if (!step) throw schemaRefusal("COL12", collection, `no step to version ${from + index + 1}`);
    return step;
  });
}
