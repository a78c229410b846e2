import Dexie, { type Transaction } from "dexie";
import { appError } from "#shared/errors.ts";
import { drive } from "#ui/db/store/drive.ts";
import type { Committed, KeyRange, Mode, Operation, StoragePort, Steps, Table } from "#ui/db/store/port.ts";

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

  run<T>(mode: Mode, tables: readonly string[], start: () => Steps<T>): Promise<Committed<T>> {
    return new Promise((resolve, reject) => {
      // Chromium's own default may lose a write in a power cut after it has reported it done.
      const transaction = this.#dexie.backendDB().transaction([...tables], mode, { durability: "strict" });
      const order = ++this.#order;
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
    drive(convert, { perform: performer(idbtrans), finish: resolve, fail: reject });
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
  transaction.oncomplete = () => {
    if (result) resolve(result.value);
  };
  transaction.onabort = () => reject(failure ?? storageFailure(transaction.error));
  drive(start, {
    perform: performer(transaction),
    finish(value) {
      result = { value };
      transaction.commit();
    },
    fail(error) {
      failure = error;
      try {
        transaction.abort();
      } catch {
        // It had been aborted, by a full disk for instance; `onabort` tells.
      }
    },
  });
}

type Answer = (value: unknown) => void;

const performer = (transaction: IDBTransaction) =>
  function perform(operation: Operation, answer: Answer): void {
    if (operation.kind === "all") return performAll(operation.operations, perform, answer);
    const store = transaction.objectStore(operation.table);
    switch (operation.kind) {
      case "get": {
        const reads = operation.ids.map((id) => (next: Answer) => whenDone(store.get(id), next));
        return gather(reads, answer);
      }
      // A write need not be waited for: should it fail, the whole transaction does.
      case "put":
        for (const record of operation.records) store.put(record);
        return answer(undefined);
      case "delete":
        for (const id of operation.ids) store.delete(id);
        return answer(undefined);
    }
    const { index, range, count } = operation;
    const source = index ? store.index(indexName(index)) : store;
    const keys = range && keyRange(range);
    if (operation.kind === "ids") return whenDone(source.getAllKeys(keys, count), answer);
    if (operation.kind === "entries") {
      return walk(source.openKeyCursor(keys), count, ({ key, primaryKey }) => ({ key, id: primaryKey }), answer);
    }
    if (operation.reverse) return readBackwards(source, keys, count, answer);
    return whenDone(source.getAll(keys, count), answer);
  };

function performAll(
  operations: readonly Operation[],
  perform: (operation: Operation, answer: Answer) => void,
  answer: Answer,
): void {
  gather(
    operations.map((operation) => (next: Answer) => perform(operation, next)),
    answer,
  );
}

/** Answers with all the answers, in the order of the questions. */
function gather(questions: readonly ((answer: Answer) => void)[], answer: Answer): void {
  const answers = Array.from<unknown>({ length: questions.length });
  let missing = questions.length;
  if (missing === 0) return answer(answers);
  for (const [at, ask] of questions.entries()) {
    ask((value) => {
      answers[at] = value;
      missing--;
      if (missing === 0) answer(answers);
    });
  }
}

function whenDone<T>(request: IDBRequest<T>, answer: Answer): void {
  request.onsuccess = () => answer(request.result);
}

/** Not in every browser yet: many records in one answer, the last ones first. */
interface BackwardReader {
  getAllRecords(options: {
    query?: IDBKeyRange | undefined;
    count?: number | undefined;
    direction: "prev";
  }): IDBRequest<readonly { readonly value: unknown }[]>;
}

function readBackwards(
  source: IDBObjectStore | IDBIndex,
  keys: IDBKeyRange | undefined,
  count: number | undefined,
  answer: Answer,
): void {
  if ("getAllRecords" in source) {
    const request = (source as unknown as BackwardReader).getAllRecords({ query: keys, count, direction: "prev" });
    return whenDone(request, () => answer(request.result.map((record) => record.value)));
  }
  walk(source.openCursor(keys, "prev"), count, (cursor) => cursor.value as unknown, answer);
}

function walk<C extends IDBCursor>(
  request: IDBRequest<C | null>,
  count = Infinity,
  take: (cursor: C) => unknown,
  answer: Answer,
): void {
  const taken: unknown[] = [];
  request.onsuccess = () => {
    const cursor = request.result;
    if (!cursor) return answer(taken);
    taken.push(take(cursor));
    if (taken.length >= count) return answer(taken);
    cursor.continue();
  };
}

/** As Dexie names them. */
const indexName = (index: readonly string[]): string =>
  index.length === 1 ? String(index[0]) : `[${index.join("+")}]`;

function keyRange({ lower, upper, lowerOpen = false, upperOpen = false }: KeyRange): IDBKeyRange | undefined {
  if (lower !== undefined && upper !== undefined) return IDBKeyRange.bound(lower, upper, lowerOpen, upperOpen);
  if (lower !== undefined) return IDBKeyRange.lowerBound(lower, lowerOpen);
  return upper === undefined ? undefined : IDBKeyRange.upperBound(upper, upperOpen);
}

function storageFailure(error: DOMException | null): unknown {
  const reason = error ? `${error.name}: ${error.message}` : "The transaction was aborted.";
  return appError("STORAGE_UNAVAILABLE", `The local database could not finish a transaction. ${reason}`);
}
