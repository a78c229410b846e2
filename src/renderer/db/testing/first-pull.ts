import { COLLECTION_NAMES, type CollectionName } from "#shared/constants/collections.ts";
import { readPullState, type SyncScope, writePullState } from "#ui/db/replication/pull-state.ts";
import { REPLICATION_TABLE } from "#ui/db/store/internal-tables.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Marks the collections as pulled to their end. */
export const finishFirstPull = (
  database: TillDatabase,
  scope: SyncScope,
  collections: readonly CollectionName[] = COLLECTION_NAMES,
) =>
  database.change([REPLICATION_TABLE], function* () {
    for (const collection of collections) {
      yield* writePullState({ ...(yield* readPullState(scope, collection)), completedAt: new Date().toISOString() });
    }
  });
