import { drive } from "#ui/db/store/drive.ts";
import { compareKeys, indexKeyOf, isInRange } from "#ui/db/store/keys.ts";
import type {
  Committed,
  IndexEntry,
  Mode,
  Operation,
  StoragePort,
  StoredRecord,
  Steps,
  Table as TableDefinition,
} from "#ui/db/store/port.ts";

/** The data of a `MemoryPort`. It outlives the port, so tests can restart a till. */
export class MemoryDisk {
  readonly tables = new Map<string, Map<string, StoredRecord>>();
}

/** An in-memory port for tests: it behaves like IndexedDB and is much faster. */
export class MemoryPort implements StoragePort {
  readonly #disk: MemoryDisk;
  #order = 0;

  constructor(disk = new MemoryDisk()) {
    this.#disk = disk;
  }

  async open(): Promise<void> {}

  get tables(): readonly string[] {
    return [...this.#disk.tables.keys()];
  }

  async restructure(tables: readonly TableDefinition[], convert: () => Steps<void>): Promise<void> {
    for (const { name } of tables) {
      if (!this.#disk.tables.has(name)) this.#disk.tables.set(name, new Map());
    }
    await this.run("readwrite", this.tables, convert);
  }

  run<T>(mode: Mode, tables: readonly string[], start: () => Steps<T>): Promise<Committed<T>> {
    const order = ++this.#order;
    const undo: (() => void)[] = [];
    return new Promise((resolve, reject) => {
      drive(start, {
        perform: (operation, answer) => answer(this.#perform(operation, mode, tables, undo)),
        finish: (value) => resolve({ value, order }),
        fail(error) {
          for (const step of undo.reverse()) step();
          reject(error);
        },
      });
    });
  }

  close(): void {}

  async destroy(): Promise<void> {
    this.#disk.tables.clear();
  }

  #perform(operation: Operation, mode: Mode, tables: readonly string[], undo: (() => void)[]): unknown {
    if (operation.kind === "all") {
      return operation.operations.map((one) => this.#perform(one, mode, tables, undo));
    }
    const table = this.#disk.tables.get(operation.table);
    if (!table || !tables.includes(operation.table)) throw new Error(`${operation.table} is not in the transaction.`);

    const write = (id: string, record: StoredRecord | undefined) => {
      if (mode === "readonly") throw new Error(`${operation.table} was opened for reading.`);
      const before = table.get(id);
      undo.push(() => put(table, id, before));
      put(table, id, record);
    };
    if (operation.kind === "put") return operation.records.map((record) => write(record.id, record));
    if (operation.kind === "delete") return operation.ids.map((id) => write(id, undefined));
    if (operation.kind === "get") return operation.ids.map((id) => table.get(id));
    const found = find(table, operation);
    if (operation.kind === "ids") return found.map(({ id }) => id);
    return operation.kind === "entries" ? found.map(({ id, key }) => ({ id, key })) : found.map(({ record }) => record);
  }
}

type Table = Map<string, StoredRecord>;
type Search = Extract<Operation, { kind: "ids" | "entries" | "read" }>;
type Found = IndexEntry & { readonly record: StoredRecord };

/** The last search of each table, until the next write: a long read asks for one page of it after another. */
const lastSearches = new WeakMap<Table, { readonly question: string; readonly found: readonly Found[] }>();

function find(table: Table, search: Search): readonly Found[] {
  const { index, range = {}, count } = search;
  const { reverse = false, after } = search.kind === "ids" ? {} : search;
  const compare = (a: IndexEntry, b: IndexEntry) =>
    (compareKeys(a.key, b.key) || compareKeys(a.id, b.id)) * (reverse ? -1 : 1);

  const question = JSON.stringify([index, range, reverse]);
  let last = lastSearches.get(table);
  if (last?.question !== question) {
    const found: Found[] = [];
    for (const record of table.values()) {
      const key = index ? indexKeyOf(record, index) : record.id;
      if (key !== undefined && isInRange(key, range)) found.push({ key, id: record.id, record });
    }
    last = { question, found: found.sort(compare) };
    lastSearches.set(table, last);
  }
  const { found } = last;
  const start = after ? found.findIndex((entry) => compare(entry, after) > 0) : 0;
  return start < 0 ? [] : found.slice(start, count && start + count);
}

function put(table: Table, id: string, record: StoredRecord | undefined): void {
  lastSearches.delete(table);
  if (record) table.set(id, record);
  else table.delete(id);
}
