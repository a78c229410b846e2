import { log } from "#bridge/page/client.ts";
import { toAppError } from "#shared/errors.ts";
import { currentInstant } from "#shared/utils/current-time.ts";
import { createQueue } from "#shared/utils/queue.ts";
import { DATABASE_NAME } from "#ui/db/open/startup-failure.ts";
import { IndexedDbPort } from "#ui/db/store/indexed-db-port.ts";
import { getRecord, putRecords } from "#ui/db/store/requests.ts";

/**
 * IndexedDB cannot rename a database. So a restore fills another one beside the live one, and one record in a database of
 * its own says which of them is live, so the switch is a single write. Until the first restore there is no such record.
 */
const POINTER_NAME = `${DATABASE_NAME}_live`;
const TABLE = "pointer";

interface Pointer {
  readonly live: string;
  /** A database to delete. Nothing else is ever deleted, so losing this record destroys no data. */
  readonly discard?: string;
  /** The latest first. */
  readonly replaced?: readonly ReplacedStorage[];
}

/** Data that a restore replaced, with work that head office lacked at the time. */
export interface ReplacedStorage {
  readonly name: string;
  readonly replacedAt: string;
  /** Whether head office was seen to have that work since. Even then only a person deletes it. */
  readonly isSent?: boolean;
}

interface Replacement {
  /** Fills or prepares the storage that becomes the live one. If it rejects or the power goes, the old one stays. */
  readonly prepare: (port: IndexedDbPort) => Promise<void>;
  /** Ends all use of the old storage, which is not live any more. */
  readonly onReplaced: () => void;
  /** Whether a replaced storage may be deleted, now that another is live. */
  readonly isNeedless: (port: IndexedDbPort, live: IndexedDbPort) => Promise<boolean>;
}

const inTurn = createQueue();

/** The storage that holds the till's documents. What an interrupted restore left is deleted in the background. */
export async function liveStorage(): Promise<IndexedDbPort> {
  const { live, discard } = await readPointer();
  if (discard !== undefined) void inTurn(deleteDiscarded);
  return new IndexedDbPort(live);
}

export const replacedStorages = async (): Promise<readonly ReplacedStorage[]> => (await readPointer()).replaced ?? [];

/** Makes a new storage the live one. */
export const replaceStorage = (replacement: Replacement): Promise<void> =>
  inTurn(async () => {
    const pointer = await readPointer();
    const used = [pointer.live, ...(pointer.replaced ?? []).map((one) => one.name)];
    let [name, count] = [DATABASE_NAME, 1];
    while (used.includes(name)) name = `${DATABASE_NAME}_${++count}`;
    await writePointer({ ...pointer, discard: name });
    try {
      await new IndexedDbPort(name).destroy();
      await switchTo(name, replacement);
    } finally {
      await deleteDiscarded();
    }
  });

/** Makes a replaced storage the live one again. */
export const bringBackStorage = (name: string, replacement: Replacement): Promise<void> =>
  inTurn(() => switchTo(name, replacement));

/** Notes which replaced storages hold nothing any more that head office lacks, and returns them all. */
export const reviewStorages = (isSentByNow: (port: IndexedDbPort) => Promise<boolean>) =>
  inTurn(async (): Promise<readonly ReplacedStorage[]> => {
    const { replaced = [], ...pointer } = await readPointer();
    const reviewed: ReplacedStorage[] = [];
    for (const one of replaced) {
      const port = new IndexedDbPort(one.name);
      const isSent = one.isSent || (await isSentByNow(port).finally(() => port.close()));
      reviewed.push(isSent ? { ...one, isSent } : one);
    }
    const hasChanged = reviewed.some(({ isSent }, at) => isSent && !replaced[at]?.isSent);
    if (hasChanged) await writePointer({ ...pointer, replaced: reviewed });
    return reviewed;
  });

export const deleteReplacedStorage = (name: string): Promise<void> => inTurn(() => deleteReplaced(name));

async function deleteReplaced(name: string): Promise<void> {
  const { live, replaced = [] } = await readPointer();
  if (!replaced.some((one) => one.name === name)) return;
  await writePointer({ live, replaced: replaced.filter((one) => one.name !== name), discard: name });
  await deleteDiscarded();
}

async function switchTo(name: string, { prepare, onReplaced, isNeedless }: Replacement): Promise<void> {
  const port = new IndexedDbPort(name);
  await prepare(port).finally(() => port.close());
  const pointer = await readPointer();
  const others = (pointer.replaced ?? []).filter((one) => one.name !== name);
  const replaced = [{ name: pointer.live, replacedAt: currentInstant() }, ...others];
  await writePointer({ live: name, replaced });
  onReplaced();
  // Only now is it certain that nothing more is written to the old one.
  for (const one of replaced) await deleteIfNeedless(one.name, name, isNeedless);
}

/** Never rejects, because the other storage is live already. */
async function deleteIfNeedless(name: string, live: string, isNeedless: Replacement["isNeedless"]): Promise<void> {
  const ports = [new IndexedDbPort(name), new IndexedDbPort(live)] as const;
  try {
    const mayGo = await isNeedless(...ports).finally(() => ports.forEach((port) => port.close()));
    if (mayGo) await deleteReplaced(name);
  } catch (error) {
    log.warn("db", "replaced data was kept, because it could not be read or deleted", { code: toAppError(error).code });
  }
}

/** Never rejects: the next start tries again. */
async function deleteDiscarded(): Promise<void> {
  try {
    const { discard, ...pointer } = await readPointer();
    if (discard === undefined) return;
    await new IndexedDbPort(discard).destroy();
    await writePointer(pointer);
  } catch (error) {
    log.warn("db", "what a restore left behind could not be deleted", { code: toAppError(error).code });
  }
}

const readPointer = (): Promise<Pointer> =>
  withPointerStorage(async (port) => {
    const stored = port.tables.includes(TABLE)
      ? (await port.run("readonly", [TABLE], () => getRecord(TABLE, TABLE))).value
      : undefined;
    return (stored as Pointer | undefined) ?? { live: DATABASE_NAME };
  });

const writePointer = (pointer: Pointer): Promise<void> =>
  withPointerStorage(async (port) => {
    const put = () => putRecords(TABLE, [{ id: TABLE, ...pointer }]);
    if (port.tables.includes(TABLE)) await port.run("readwrite", [TABLE], put);
    else await port.restructure([{ name: TABLE, indexes: [] }], put);
  });

async function withPointerStorage<T>(use: (port: IndexedDbPort) => Promise<T>): Promise<T> {
  const port = new IndexedDbPort(POINTER_NAME);
  await port.open();
  try {
    return await use(port);
  } finally {
    port.close();
  }
}
