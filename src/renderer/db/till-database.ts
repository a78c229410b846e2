import type { AnyCollectionName } from "#shared/registry/schemas.ts";
import { newId } from "#ui/db/ids.ts";
import { DATABASE_NAME } from "#ui/db/open/startup-failure.ts";
import { type OnFound, openStorage } from "#ui/db/open/upgrade.ts";
import { OUTBOX_HOOK } from "#ui/db/outbox/outbox-hook.ts";
import { Collection } from "#ui/db/store/collection.ts";
import { DocumentStore } from "#ui/db/store/document-store.ts";
import { ALL_COLLECTIONS, type Model, TILL_MODEL } from "#ui/db/store/model.ts";
import type { StoragePort } from "#ui/db/store/port.ts";

type Collections = { readonly [C in AnyCollectionName]: Collection<C> };

/**
 * The till's database: `database.orders.find(…)` for one collection, `database.read` and `database.write` for several
 * at once.
 */
export type TillDatabase = DocumentStore & Collections & DatabaseInfo;

/** What a backup records about the database. Its form is in `documentDigests`. */
interface DatabaseInfo {
  readonly name: string;
  /** Different each time the database is opened. */
  readonly instanceToken: string;
  readonly collectionNames: readonly AnyCollectionName[];
}

/** Opens the port's database, upgrades it if needed, and returns the API that screens use. */
export async function openTillDatabase(
  port: StoragePort,
  model: Model = TILL_MODEL,
  onFound?: OnFound,
): Promise<TillDatabase> {
  try {
    await openStorage(port, model, onFound);
  } catch (error) {
    port.close();
    throw error;
  }
  const store = new DocumentStore(port, model, OUTBOX_HOOK);
  const collections = Object.fromEntries(ALL_COLLECTIONS.map((name) => [name, new Collection(store, name)]));
  return Object.assign(store, collections as unknown as Collections, {
    name: DATABASE_NAME,
    instanceToken: newId().slice(-10),
    collectionNames: ALL_COLLECTIONS,
  });
}
