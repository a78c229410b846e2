import type { TerminalInfo } from "#bridge/contract.ts";
import { tryInvoke } from "#bridge/page/client.ts";
import { type CollectionDump, readDump } from "#shared/backup/dump.ts";
import { COLLECTION_NAMES, type CollectionName } from "#shared/constants/collections.ts";
import { DEVICE_COUNTER_NAMES } from "#shared/device-counters.ts";
import { appError } from "#shared/errors.ts";
import type { AnyCollectionName } from "#shared/registry/schemas.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import { bringBackStorage, replaceStorage, reviewStorages } from "#ui/db/open/live-storage.ts";
import { draftIsEmpty } from "#ui/db/orders/drafts.ts";
import { isPushed } from "#ui/db/outbox/unsent.ts";
import { noteRestore, readUnlisted, type SyncScope, type Unlisted } from "#ui/db/replication/pull-state.ts";
import type { BulkOutcome } from "#ui/db/store/collection.ts";
import { sameJson } from "#ui/db/store/plain.ts";
import { readIds } from "#ui/db/store/requests.ts";
import { openTillDatabase, type TillDatabase } from "#ui/db/till-database.ts";

/** A restored document can be refused only for not matching its schema. */
const INVALID_DOCUMENT_STATUS = 422;

/** This till's own, whichever till wrote the backup. */
export type OwnTerminal = Pick<TerminalInfo, "deviceId" | "brandId" | "storeId">;

export interface RestoreOptions {
  readonly terminal: OwnTerminal;
  readonly onProgress: (restored: number) => void;
}

/**
 * Replaces the database with the documents of a dump, and returns their count. The live database is untouched until the
 * last one is stored. It is then closed, and the page must be reloaded.
 */
export async function restoreTerminal(
  database: TillDatabase,
  dump: AsyncIterable<Uint8Array>,
  { terminal, onProgress }: RestoreOptions,
): Promise<number> {
  let restored = 0;
  await replaceStorage(
    replacementOf(database, terminal, async (target) => {
      let unlisted: Unlisted = "new documents";
      for await (const { inserted, holdsEdits } of insertAll(target, readDump(dump))) {
        onProgress((restored += inserted));
        if (holdsEdits) unlisted = "edits";
      }
      return unlisted;
    }),
  );
  return restored;
}

/** Brings back data that a restore replaced. Otherwise like `restoreTerminal`. */
export const restoreReplaced = (database: TillDatabase, name: string, terminal: OwnTerminal): Promise<void> =>
  bringBackStorage(name, replacementOf(database, terminal));

const replacementOf = (
  database: TillDatabase,
  terminal: OwnTerminal,
  fill?: (target: TillDatabase) => Promise<Unlisted>,
): Parameters<typeof replaceStorage>[0] => ({
  async prepare(port) {
    const target = await openTillDatabase(port, database.model);
    const unlisted = await fill?.(target);
    if (terminal.deviceId !== undefined) await keepOwnDevice(database, target, terminal.deviceId);
    await noteRestore(target, nowAsDateString(), unlisted);
    // It may lack the latest orders, as somebody wants it.
    await tryInvoke("backup:note-write", null);
  },
  onReplaced: () => database.close(),
  async isNeedless(port, livePort) {
    const replaced = await openTillDatabase(port, database.model);
    if (!(await holdsOwnWork(replaced, terminal))) return true;
    return isUntouchedCopy(replaced, await openTillDatabase(livePort, database.model), terminal);
  },
});

/** What restores have replaced. Notes what head office has by now, because the live data held the same and has sent it. */
export const reviewReplaced = (live: TillDatabase, terminal: OwnTerminal) =>
  reviewStorages(async (port) => {
    try {
      return await isSentByNow(await openTillDatabase(port, live.model), live, terminal);
    } catch {
      return false;
    }
  });

/** Whether the live data holds each unsent write and typed order of the replaced data, word for word, and has sent it. */
async function isSentByNow(replaced: TillDatabase, live: TillDatabase, terminal: OwnTerminal): Promise<boolean> {
  for (const data of [replaced, live]) if (await readUnlisted(data, scopeOf(terminal))) return false;
  for (const { id, collectionName, documentId } of await replaced.sync_state.find({}).exec()) {
    const [written, held] = [
      await replaced[collectionName].get(documentId),
      await live[collectionName].get(documentId),
    ];
    if (!sameJson(written, held) || (await live.sync_state.get(id))) return false;
  }
  return holdsTypedOrdersOf(replaced, live);
}

/** Whether it may hold work that head office lacks: unsent writes, or orders that are still being typed. */
export async function holdsOwnWork(database: TillDatabase, terminal: OwnTerminal): Promise<boolean> {
  if (await hasOutbox(database)) return true;
  if ((await typedOrders(database)).length > 0) return true;
  return (await readUnlisted(database, scopeOf(terminal))) !== undefined;
}

/**
 * Whether it is a restored backup in which nobody has worked, and the live database holds all of it. Somebody who takes
 * a restore back leaves such a copy behind.
 */
async function isUntouchedCopy(replaced: TillDatabase, live: TillDatabase, terminal: OwnTerminal): Promise<boolean> {
  if ((await hasOutbox(replaced)) || (await readUnlisted(replaced, scopeOf(terminal))) !== "new documents")
    return false;
  if (!(await holdsTypedOrdersOf(replaced, live))) return false;
  for (const name of COLLECTION_NAMES.filter(isPushed)) {
    const known = new Set(await idsOf(live, name));
    if ((await idsOf(replaced, name)).some((id) => !known.has(id))) return false;
  }
  return true;
}

async function holdsTypedOrdersOf(replaced: TillDatabase, live: TillDatabase): Promise<boolean> {
  const liveOrders = await typedOrders(live);
  return (await typedOrders(replaced)).every((draft) => liveOrders.some((one) => sameJson(one, draft)));
}

const hasOutbox = async (database: TillDatabase) => (await database.sync_state.findOne({}).exec()) !== undefined;
const typedOrders = async (database: TillDatabase) =>
  (await database.order_drafts.find({}).exec()).filter((draft) => !draftIsEmpty(draft));
const idsOf = async (database: TillDatabase, name: CollectionName) =>
  (await database.transact("readonly", [name], () => readIds(name))).value;
const scopeOf = ({ brandId = "", storeId = "" }: OwnTerminal): SyncScope => ({ brandId, storeId });

/**
 * A new computer may have been paired after the backup was written, and cannot take orders without its device document.
 * One that was set up again is the same device, but has no record of the numbers it issued after the backup.
 */
async function keepOwnDevice(live: TillDatabase, target: TillDatabase, deviceId: string): Promise<void> {
  const device = await live.devices.get(deviceId);
  if (!device) return;
  const restored = await target.devices.get(deviceId);
  const counters = DEVICE_COUNTER_NAMES.map((name) => [name, Math.max(device[name], restored?.[name] ?? 0)]);
  await target.devices.restore([{ ...device, ...Object.fromEntries(counters) }]);
}

/** The progress of one collection. */
interface Tally {
  readonly name: string;
  readonly documents: number;
  readonly refused: number;
  readonly firstRefused: string | undefined;
}

const newTally = (name: string): Tally => ({ name, documents: 0, refused: 0, firstRefused: undefined });

interface StoredBatch {
  readonly inserted: number;
  /** Whether documents had unsent edits when the backup was written. */
  readonly holdsEdits: boolean;
}

/** Yields what each stored batch held. A collection with refused documents is read to its end, to count them all. */
async function* insertAll(target: TillDatabase, batches: AsyncIterable<CollectionDump>): AsyncGenerator<StoredBatch> {
  let tally = newTally("");
  for await (const batch of batches) {
    if (batch.name !== tally.name) {
      assertNoneRefused(tally);
      tally = newTally(batch.name);
    }
    const { inserted, refused } = await insertBatch(target, batch);
    tally = {
      name: tally.name,
      documents: tally.documents + batch.docs.length,
      refused: tally.refused + refused.length,
      firstRefused: tally.firstRefused ?? refused[0]?.id,
    };
    yield { inserted, holdsEdits: batch.docs.some(({ _meta }) => _meta) };
  }
  assertNoneRefused(tally);
}

async function insertBatch(target: TillDatabase, { name, docs }: CollectionDump): Promise<BulkOutcome> {
  if (!target.collectionNames.includes(name as AnyCollectionName)) {
    throw appError("INTERNAL_ERROR", `This backup contains a '${name}' collection, which this build does not have.`);
  }
  // `restore` validates each of them.
  return docs.length > 0 ? target[name as AnyCollectionName].restore(docs as never) : { inserted: 0, refused: [] };
}

function assertNoneRefused({ name, documents, refused, firstRefused = "(unknown)" }: Tally): void {
  if (refused === 0) return;
  throw appError(
    "INTERNAL_ERROR",
    `${refused} of ${documents} documents in '${name}' were refused by the local database, so this restore is ` +
      `incomplete. The first refusal was on '${firstRefused}' (status ${INVALID_DOCUMENT_STATUS}).`,
  );
}
