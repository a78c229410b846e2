import { pageSizeOf } from "#ui/db/store/page-size.ts";
import type { KeyRange, Operation, Steps, StoredRecord } from "#ui/db/store/port.ts";
import { getRecords } from "#ui/db/store/requests.ts";
import { idPages, type PageSource, recordPages } from "#ui/db/store/table-pages.ts";

interface Overwritten {
  /** Every id that was written or deleted since the snapshot began. */
  readonly ids: Set<string>;
  /** The state at that time of each of them that existed. */
  readonly originals: StoredRecord[];
}

/**
 * Some tables as they were at one moment, readable page by page while writes go on. Until it is closed, each write first
 * copies the record that it replaces into memory. Open one with `DocumentStore.withSnapshot`.
 */
export class Snapshot {
  readonly #store: PageSource;
  readonly #tables: ReadonlyMap<string, Overwritten>;

  constructor(store: PageSource, tables: readonly string[]) {
    this.#store = store;
    this.#tables = new Map(tables.map((table) => [table, { ids: new Set(), originals: [] }]));
  }

  /** Every record exactly once, in no particular order. No page is empty. */
  async *pages(table: string, range: KeyRange = {}): AsyncGenerator<readonly StoredRecord[]> {
    const { ids, originals } = this.#overwritten(table);
    // Nobody waits for a snapshot, but each sale waits for the page that is being read.
    const count = pageSizeOf(table) / 2;
    for await (const { rows, covers } of recordPages(this.#store, table, range, count)) {
      const records = [...rows.filter(({ id }) => !ids.has(id)), ...originals.filter(({ id }) => covers(id))];
      if (records.length > 0) yield records;
    }
  }

  /** Like `pages`, without reading the records. */
  async *ids(table: string): AsyncGenerator<readonly string[]> {
    const { ids, originals } = this.#overwritten(table);
    for await (const { rows, covers } of idPages(this.#store, table)) {
      yield [...rows.filter((id) => !ids.has(id)), ...originals.map(({ id }) => id).filter(covers)];
    }
  }

  async count(table: string): Promise<number> {
    let count = 0;
    for await (const ids of this.ids(table)) count += ids.length;
    return count;
  }

  /** Runs a writer's steps, and saves each record before they first change it. */
  *preserving<T>(steps: Steps<T>): Steps<T> {
    let step = steps.next();
    while (!step.done) {
      yield* this.#preserve(step.value.operation);
      step = steps.next(yield step.value);
    }
    return step.value;
  }

  *#preserve(operation: Operation | undefined): Steps<void> {
    if (operation?.kind === "all") for (const one of operation.operations) yield* this.#preserve(one);
    if (operation?.kind !== "put" && operation?.kind !== "delete") return;
    const overwritten = this.#tables.get(operation.table);
    if (!overwritten) return;
    const written = operation.kind === "put" ? operation.records.map(({ id }) => id) : operation.ids;
    const ids = written.filter((id) => !overwritten.ids.has(id));
    const records = yield* getRecords(operation.table, ids);
    for (const [at, id] of ids.entries()) {
      // An earlier transaction may have saved it while this one was waiting for its turn.
      if (overwritten.ids.has(id)) continue;
      overwritten.ids.add(id);
      const record = records[at];
      if (record) overwritten.originals.push(record);
    }
  }

  #overwritten(table: string): Overwritten {
    const overwritten = this.#tables.get(table);
    if (!overwritten) throw new Error(`${table} is not in the snapshot.`);
    return overwritten;
  }
}
