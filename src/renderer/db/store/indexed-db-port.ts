import type { Transaction } from "dexie";
import { log } from "#bridge/page/client.ts";
import { appError } from "#shared/errors.ts";
import { shortReason } from "#shared/utils/unknown-values.ts";
import { drive } from "#ui/db/store/drive.ts";
import { indexName, performIn } from "#ui/db/store/indexed-db-operations.ts";
import type { Committed, Mode, StoragePort, Steps, Table } from "#ui/db/store/port.ts";

/**
 * Stores everything in one IndexedDB database. Dexie is loaded only to change tables and indexes. Everything else uses
 * IndexedDB directly, which takes about two thirds of Dexie's time for opening and for a write.
 */
export class IndexedDbPort implements StoragePort {
  readonly #name: string;
  #opened: IDBDatabase | undefined;
  /** The browser closed the connection, and no new one is open yet. */
  #isLost = false;
  #reopening: Promise<void> | undefined;
  #order = 0;

  constructor(name: string) {
    this.#name = name;
  }

  get #database(): IDBDatabase {
    if (!this.#opened) throw appError("STORAGE_UNAVAILABLE", "The local database is not open.");
    return this.#opened;
  }

  open(): Promise<void> {
    return new Promise((resolve, reject) => {
      const request = indexedDB.open(this.#name);
      request.addEventListener("error", () => reject(storageFailure(request.error)));
      request.addEventListener("success", () => {
        const database = request.result;
        // Another page upgrades or removes the database.
        database.addEventListener("versionchange", () => database.close());
        database.addEventListener("close", () => {
          this.#isLost = true;
          this.#reopen().catch((error: unknown) =>
            log.error("db", "the browser closed the local database", { reason: shortReason(error) }),
          );
        });
        this.#opened = database;
        resolve();
      });
    });
  }

  /** After a disk error the browser closes the connection by itself. A new one usually works, if not at once. */
  #reopen(): Promise<void> {
    this.#reopening ??= this.open()
      .then(() => {
        this.#isLost = false;
        log.warn("db", "the browser closed the local database, and it was opened again");
      })
      .finally(() => (this.#reopening = undefined));
    return this.#reopening;
  }

  get tables(): readonly string[] {
    return [...this.#database.objectStoreNames];
  }

  async restructure(tables: readonly Table[], convert: () => Steps<void>): Promise<void> {
    const { Dexie } = await import("dexie");
    // Dexie multiplies its version number by ten for IndexedDB.
    const version = Math.floor(this.#database.version / 10) + 1;
    this.close();
    const { indexedDB, IDBKeyRange } = globalThis;
    const dexie = new Dexie(this.#name, { chromeTransactionDurability: "strict", indexedDB, IDBKeyRange });
    const definitions = tables.map(({ name, indexes }) => [name, ["id", ...indexes.map(indexName)].join(",")]);
    dexie
      .version(version)
      .stores(Object.fromEntries(definitions))
      .upgrade((upgrade) => convertWithin(upgrade, convert));
    try {
      await dexie.open();
    } finally {
      dexie.close();
    }
    await this.open();
  }

  run<T>(mode: Mode, tables: readonly string[], start: () => Steps<T>): Promise<Committed<T>> {
    if (this.#isLost) return this.#reopen().then(() => this.run(mode, tables, start));
    return new Promise((resolve, reject) => {
      // With Chromium's default durability, a power cut can lose a write that was reported as done.
      const transaction = this.#database.transaction([...tables], mode, { durability: "strict" });
      const order = ++this.#order;
      runSteps(transaction, start, (value) => resolve({ value, order }), reject);
    });
  }

  close(): void {
    this.#isLost = false;
    this.#opened?.close();
  }

  async destroy(): Promise<void> {
    const { Dexie } = await import("dexie");
    this.close();
    const { indexedDB, IDBKeyRange } = globalThis;
    await new Dexie(this.#name, { indexedDB, IDBKeyRange }).delete();
  }
}

/** Dexie also creates a database through an upgrade, so this runs for a new one too. */
function convertWithin(upgrade: Transaction, convert: () => Steps<void>): Promise<void> {
  const { idbtrans } = upgrade as unknown as { readonly idbtrans: IDBTransaction };
  return new Promise((resolve, reject) => {
    drive(convert, {
      perform: (operation, answer) => performIn(idbtrans, operation, answer),
      finish: resolve,
      fail: reject,
    });
  });
}

function runSteps<T>(
  transaction: IDBTransaction,
  start: () => Steps<T>,
  resolve: (value: T) => void,
  reject: (error: unknown) => void,
): void {
  let failure: unknown;
  let result: { readonly value: T } | undefined;
  transaction.addEventListener("complete", () => {
    if (result) resolve(result.value);
  });
  // `transaction.error` is set when IndexedDB failed, and null when the steps threw.
  transaction.addEventListener("abort", () =>
    reject(transaction.error || !failure ? storageFailure(transaction.error) : failure),
  );
  drive(start, {
    perform: (operation, answer) => performIn(transaction, operation, answer),
    finish(value) {
      result = { value };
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
  return appError("STORAGE_UNAVAILABLE", `The local database failed. ${reason}`);
}
