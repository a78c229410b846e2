import { log, tryInvoke } from "#bridge/page/client.ts";
import { appError, isDiskFull, toAppError } from "#shared/errors.ts";
import { shortReason } from "#shared/utils/unknown-values.ts";
import { drive } from "#ui/db/store/drive.ts";
import { refuseOnFullDisk } from "#ui/db/store/full-disk.ts";
import { indexName, performIn } from "#ui/db/store/indexed-db-operations.ts";
import { sameJson } from "#ui/db/store/plain.ts";
import type { Committed, Mode, Operation, StoragePort, StoredRecord, Steps, Table } from "#ui/db/store/port.ts";
import { getRecords } from "#ui/db/store/requests.ts";

const LOSS_NOTICE_MS = 50;

/** Stores everything in one IndexedDB database. */
export class IndexedDbPort implements StoragePort {
  readonly #name: string;
  #opened: IDBDatabase | undefined;
  /** The browser closed the connection, and no new one is open yet. */
  #isLost = false;
  #reopening: Promise<void> | undefined;
  #order = 0;
  /** Makes a transaction fail, for each one that has not ended. */
  readonly #running = new Set<Fail>();

  constructor(name: string) {
    this.#name = name;
  }

  get #database(): IDBDatabase {
    if (!this.#opened) throw appError("STORAGE_UNAVAILABLE", "The local database is not open.");
    return this.#opened;
  }

  open(): Promise<void> {
    return this.#open();
  }

  /** Without a version, it opens the stored one. With a higher one, `upgrade` runs first. */
  #open(version?: number, upgrade?: (transaction: IDBTransaction, fail: Fail) => void): Promise<void> {
    return new Promise<void>((resolve, reject) => {
      const request = indexedDB.open(this.#name, version);
      request.addEventListener("upgradeneeded", () => {
        if (request.transaction) upgrade?.(request.transaction, reject);
      });
      request.addEventListener("error", () => reject(storageFailure(request.error)));
      request.addEventListener("success", () => {
        const database = request.result;
        // Another page upgrades or removes the database.
        database.addEventListener("versionchange", () => database.close());
        database.addEventListener("close", () => void this.#afterLoss());
        this.#opened = database;
        resolve();
      });
    }).catch(rejectWithCause);
  }

  /** After a disk error the browser closes the connection, and tells nothing to a transaction that had just begun. */
  async #afterLoss(): Promise<void> {
    this.#isLost = true;
    const interrupted = [...this.#running];
    const failure = await this.#reopen().then(
      () => storageFailure(null),
      (error: unknown) => {
        log.error("db", "the browser closed the local database", { reason: shortReason(error) });
        return error;
      },
    );
    for (const fail of interrupted) fail(failure);
  }

  /** A new connection usually works, if not at once. */
  #reopen(): Promise<void> {
    this.#reopening ??= this.open()
      .then(() => {
        this.#isLost = false;
        log.warn("db", "the browser closed the local database, and it was opened again");
        // The browser has deleted it, because it could not read it. A new page deals with that.
        if (this.tables.length === 0) void tryInvoke("backup:reload");
      })
      .finally(() => (this.#reopening = undefined));
    return this.#reopening;
  }

  get tables(): readonly string[] {
    return [...this.#database.objectStoreNames];
  }

  async restructure(tables: readonly Table[], convert: () => Steps<void>): Promise<void> {
    const version = this.#database.version + 1;
    this.close();
    await this.#open(version, (transaction, fail) => {
      for (const table of tables) setTable(transaction, table);
      runSteps(transaction, convert, () => {}, fail);
    });
  }

  run<T>(mode: Mode, tables: readonly string[], start: () => Steps<T>): Promise<Committed<T>> {
    if (this.#isLost) return this.#reopen().then(() => this.run(mode, tables, start));
    let fail: Fail = () => {};
    const progress: Progress<T> = { ...(mode === "readwrite" && { operations: [] }) };
    const order = ++this.#order;
    const running = new Promise<Committed<T>>((resolve, reject) => {
      fail = reject;
      this.#running.add(fail);
      if (mode === "readwrite") refuseOnFullDisk();
      // With Chromium's default durability, a power cut can lose a write that was reported as done.
      const transaction = this.#database.transaction([...tables], mode, { durability: "strict" });
      runSteps(transaction, start, (value) => resolve({ value, order }), reject, progress);
    });
    return running
      .catch(async (error: unknown) => {
        const { ended, operations } = progress;
        if (!ended || !operations || !(await this.#holds(operations).catch(() => false))) {
          return rejectWithCause(error);
        }
        log.warn("db", "the browser closed the local database after a write was stored, and did not say so");
        return { value: ended.value, order };
      })
      .finally(() => this.#running.delete(fail));
  }

  /** Whether everything is stored as these operations leave it. */
  async #holds(operations: readonly Operation[]): Promise<boolean> {
    // The browser says that it closes the database only after it has broken off the transactions.
    await new Promise((resolve) => setTimeout(resolve, LOSS_NOTICE_MS));
    const written = writtenBy(operations);
    const { value } = await this.run("readonly", [...written.keys()], function* () {
      for (const [table, records] of written) {
        const stored = yield* getRecords(table, [...records.keys()]);
        if (!sameJson([...records.values()], stored)) return false;
      }
      return true;
    });
    return value;
  }

  close(): void {
    this.#isLost = false;
    this.#opened?.close();
  }

  destroy(): Promise<void> {
    this.close();
    return new Promise((resolve, reject) => {
      const request = indexedDB.deleteDatabase(this.#name);
      request.addEventListener("success", () => resolve());
      request.addEventListener("error", () => reject(storageFailure(request.error)));
    });
  }
}

type Fail = (error: unknown) => void;

/** How far the steps of a transaction have come. */
interface Progress<T> {
  /** Kept only on request: an upgrade writes every document there is. */
  readonly operations?: Operation[];
  /** Set from the end of the steps on, unless IndexedDB refuses the commit. */
  ended?: { readonly value: T } | undefined;
}

/** By table and id, the records that the operations leave; `undefined` for one that is gone. */
function writtenBy(operations: readonly Operation[]): Map<string, Map<string, StoredRecord | undefined>> {
  const written = new Map<string, Map<string, StoredRecord | undefined>>();
  const set = (table: string, id: string, record: StoredRecord | undefined) =>
    written.set(table, (written.get(table) ?? new Map<string, StoredRecord | undefined>()).set(id, record));
  for (const operation of operations.flatMap((one) => (one.kind === "all" ? one.operations : one))) {
    if (operation.kind === "put") for (const record of operation.records) set(operation.table, record.id, record);
    if (operation.kind === "delete") for (const id of operation.ids) set(operation.table, id, undefined);
  }
  return written;
}

/** Creates the table if it is missing, and builds or deletes indexes until it has those of its definition. */
function setTable(transaction: IDBTransaction, { name, indexes }: Table): void {
  const { db } = transaction;
  const store = db.objectStoreNames.contains(name) ? transaction.objectStore(name) : createStore(db, name);
  const wanted = new Map(indexes.map((index) => [indexName(index), index]));
  for (const old of store.indexNames) if (!wanted.has(old)) store.deleteIndex(old);
  for (const [added, index] of wanted) {
    if (!store.indexNames.contains(added)) store.createIndex(added, index.length > 1 ? [...index] : added);
  }
}

/**
 * Where one of the database's files is missing, the browser takes it for a new one, but reads the latest writes of the old
 * one into it: each table begins with what some other one held.
 */
function createStore(db: IDBDatabase, name: string): IDBObjectStore {
  const store = db.createObjectStore(name, { keyPath: "id" });
  store.clear();
  return store;
}

function runSteps<T>(
  transaction: IDBTransaction,
  start: () => Steps<T>,
  resolve: (value: T) => void,
  reject: Fail,
  progress: Progress<T> = {},
): void {
  let failure: unknown;
  transaction.addEventListener("complete", () => {
    if (progress.ended) resolve(progress.ended.value);
  });
  // `transaction.error` is set when IndexedDB failed, and null when the steps threw or the browser closed the database.
  transaction.addEventListener("abort", () => {
    if (transaction.error) progress.ended = undefined;
    reject(transaction.error || !failure ? storageFailure(transaction.error) : failure);
  });
  drive(start, {
    perform(operation, answer) {
      progress.operations?.push(operation);
      performIn(transaction, operation, answer);
    },
    finish(value) {
      progress.ended = { value };
      transaction.commit();
      // A read has nothing to store, so it need not wait another round trip for "complete".
      if (transaction.mode === "readonly") resolve(value);
    },
    fail(error) {
      failure = error;
      undo(transaction);
    },
  });
}

function undo(transaction: IDBTransaction): void {
  try {
    transaction.abort();
  } catch {
    // The transaction has already ended, for example on a full disk. Its abort event reports that.
  }
}

function storageFailure(error: DOMException | null): unknown {
  const reason = error ? `${error.name}: ${error.message}` : "The transaction was aborted.";
  return appError("STORAGE_UNAVAILABLE", `The local database failed. ${reason}`, { isBrowserFailure: true });
}

/** On a full disk the browser often names no cause, and only the host knows how much room there is. */
async function rejectWithCause(error: unknown): Promise<never> {
  const { code, message } = toAppError(error);
  if (code !== "STORAGE_UNAVAILABLE" || isDiskFull({ message })) throw error;
  const answer = await tryInvoke("app:is-disk-full");
  throw answer.ok && answer.value ? appError(code, `${message} ENOSPC: the disk is full.`) : error;
}
