import type { TerminalInfo } from "#bridge/contract.ts";
import { type CollectionDump, readDump } from "#shared/backup/dump.ts";
import { DEVICE_COUNTER_NAMES } from "#shared/device-counters.ts";
import { appError } from "#shared/errors.ts";
import type { AnyCollectionName } from "#shared/registry/schemas.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import { bringBackStorage, replaceStorage } from "#ui/db/open/live-storage.ts";
import { draftIsEmpty } from "#ui/db/orders/drafts.ts";
import { mayHoldUnlistedWrites, noteRestore } from "#ui/db/replication/pull-state.ts";
import type { BulkOutcome } from "#ui/db/store/collection.ts";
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
      for await (const inserted of insertAll(target, readDump(dump))) onProgress((restored += inserted));
      if (terminal.deviceId !== undefined) await keepOwnDevice(database, target, terminal.deviceId);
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
  fill = async (_target: TillDatabase): Promise<void> => {},
): Parameters<typeof replaceStorage>[0] => ({
  async prepare(port) {
    const target = await openTillDatabase(port, database.model);
    await fill(target);
    await noteRestore(target, nowAsDateString());
  },
  onReplaced: () => database.close(),
  isNeedless: async (port) => !(await holdsOwnWork(await openTillDatabase(port, database.model), terminal)),
});

/** Whether it holds work that head office may lack: unsent writes, or orders that are still being typed. */
async function holdsOwnWork(replaced: TillDatabase, { brandId = "", storeId = "" }: OwnTerminal): Promise<boolean> {
  if ((await replaced.sync_state.findOne({}).exec()) !== undefined) return true;
  if ((await replaced.order_drafts.find({}).exec()).some((draft) => !draftIsEmpty(draft))) return true;
  return mayHoldUnlistedWrites(replaced, { brandId, storeId });
}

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

/** Yields the size of each stored batch. A collection with refused documents is read to its end, to count them all. */
async function* insertAll(target: TillDatabase, batches: AsyncIterable<CollectionDump>): AsyncGenerator<number> {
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
    yield inserted;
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
