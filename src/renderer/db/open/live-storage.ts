import { log } from "#bridge/page/client.ts";
import { toAppError } from "#shared/errors.ts";
import { createQueue } from "#shared/utils/queue.ts";
import { DATABASE_NAME } from "#ui/db/open/startup-failure.ts";
import { IndexedDbPort } from "#ui/db/store/indexed-db-port.ts";
import { getRecord, putRecords } from "#ui/db/store/requests.ts";

/**
 * IndexedDB cannot rename a database. So a restore fills a second one beside the live one, and one record in a third
 * says which of the two is live, so the switch is a single write. Until the first restore there is no such record.
 */
const SECOND_NAME = `${DATABASE_NAME}_2`;
const POINTER_NAME = `${DATABASE_NAME}_live`;
const TABLE = "pointer";

interface Pointer {
  readonly live: string;
  /**
   * A database to delete: half filled, or replaced. Nothing else is ever deleted, so losing this record destroys no
   * data.
   */
  readonly discard?: string;
}

const inTurn = createQueue();

/** The storage that holds the till's documents. What an interrupted restore left is deleted in the background. */
export async function liveStorage(): Promise<IndexedDbPort> {
  const { live, discard } = await readPointer();
  if (discard !== undefined) void inTurn(deleteDiscarded);
  return new IndexedDbPort(live);
}

/** Makes the storage that `fill` has filled the live one. If `fill` rejects or the power goes, the old one stays. */
export const replaceStorage = (fill: (port: IndexedDbPort) => Promise<void>, onReplaced: () => void): Promise<void> =>
  inTurn(async () => {
    const { live } = await readPointer();
    const spare = live === DATABASE_NAME ? SECOND_NAME : DATABASE_NAME;
    const port = new IndexedDbPort(spare);
    await writePointer({ live, discard: spare });
    try {
      await port.destroy();
      await fill(port).finally(() => port.close());
      await writePointer({ live: spare, discard: live });
      onReplaced();
    } finally {
      await deleteDiscarded();
    }
  });

/** Never rejects: the next start tries again. */
async function deleteDiscarded(): Promise<void> {
  try {
    const { live, discard } = await readPointer();
    if (discard === undefined) return;
    await new IndexedDbPort(discard).destroy();
    await writePointer({ live });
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
