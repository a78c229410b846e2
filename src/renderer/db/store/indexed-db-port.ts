import { Dexie, type Transaction } from "dexie";
import { appError } from "#shared/errors.ts";
import { drive } from "#ui/db/store/drive.ts";
import { indexName, performIn } from "#ui/db/store/indexed-db-operations.ts";
import type { Committed, Mode, StoragePort, Steps, Table } from "#ui/db/store/port.ts";

/**
 * The till's port: one IndexedDB database. Dexie opens it and rebuilds its tables and indexes when they change; the
 * transactions run on its connection directly, which costs a third less than through its own.
 */
export class IndexedDbPort implements StoragePort {
  readonly #name: string;
  #dexie: Dexie;
  #order = 0;

  constructor(name: string) {
    this.#name = name;
    this.#dexie = this.#connection();
  }

  /** `chromeTransactionDurability` covers the upgrades; see `run` for the rest. */
  #connection(): Dexie {
    const { indexedDB, IDBKeyRange } = globalThis;
    return new Dexie(this.#name, {
      allowEmptyDB: true,
      chromeTransactionDurability: "strict",
      indexedDB,
      IDBKeyRange,
    });
  }

  async open(): Promise<void> {
    // Without a version of its own, Dexie takes the database as it is.
    await this.#dexie.open();
  }

  get tables(): readonly string[] {
    return [...this.#dexie.backendDB().objectStoreNames];
  }

  async restructure(tables: readonly Table[], convert: () => Steps<void>): Promise<void> {
    const version = Math.floor(this.#dexie.verno) + 1;
    this.#dexie.close();
    this.#dexie = this.#connection();
    const definitions = tables.map(({ name, indexes }) => [name, ["id", ...indexes.map(indexName)].join(",")]);
    this.#dexie
      .version(version)
      .stores(Object.fromEntries(definitions))
      .upgrade((upgrade) => convertWithin(upgrade, convert));
    await this.#dexie.open();
  }

  run<T>(mode: Mode, tables: readonly string[], start: () => Steps<T>, signal?: AbortSignal): Promise<Committed<T>> {
    return new Promise((resolve, reject) => {
      // Chromium's own default may lose a write in a power cut after it has reported it done.
      const transaction = this.#dexie.backendDB().transaction([...tables], mode, { durability: "strict" });
      const order = ++this.#order;
      signal?.addEventListener("abort", () => undo(transaction));
      runSteps(transaction, start, (value) => resolve({ value, order }), reject);
    });
  }

  close(): void {
    this.#dexie.close();
  }

  async destroy(): Promise<void> {
    await this.#dexie.delete();
  }
}

/** Dexie creates a database by an upgrade too, so that a new one also gets here. */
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
  // The transaction has an error of its own when the store gave up, and none when the steps did.
  transaction.addEventListener("abort", () =>
    reject(transaction.error || !failure ? storageFailure(transaction.error) : failure),
  );
  drive(start, {
    perform: (operation, answer) => performIn(transaction, operation, answer),
    finish(value) {
      result = { value };
      transaction.commit();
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
    // It had ended, or was aborted by a full disk for instance; its event tells.
  }
}

function storageFailure(error: DOMException | null): unknown {
  const reason = error ? `${error.name}: ${error.message}` : "The transaction was aborted.";
  return appError("STORAGE_UNAVAILABLE", `The local database could not finish a transaction. ${reason}`);
}
