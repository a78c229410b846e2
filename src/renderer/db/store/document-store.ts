import { BehaviorSubject, filter, Subject } from "rxjs";
import type { AnyCollectionName } from "#shared/registry/schemas.ts";
import { ChangeFeed } from "#ui/db/store/change-feed.ts";
import { ReadSteps, WriteSteps } from "#ui/db/store/collection-steps.ts";
import type { Model } from "#ui/db/store/model.ts";
import type { Committed, Mode, StoragePort, Steps } from "#ui/db/store/port.ts";
import { keyedFieldsOf } from "#ui/db/store/record.ts";
import { Snapshot } from "#ui/db/store/snapshot.ts";
import { type WriteHook, WriteScope } from "#ui/db/store/write-scope.ts";

type ReadCollections<N extends AnyCollectionName> = { readonly [C in N]: ReadSteps<C> };
type WriteCollections<N extends AnyCollectionName> = { readonly [C in N]: WriteSteps<C> };

/** Runs transactions over documents and publishes their changes. */
export class DocumentStore {
  readonly model: Model;
  readonly feed = new ChangeFeed();
  readonly #port: StoragePort;
  readonly #hook: WriteHook;
  readonly #isClosed = new BehaviorSubject(false);
  readonly closed$ = this.#isClosed.pipe(filter(Boolean));
  /** Emits the tables of each committed write. For the store's own tables, which the change feed does not cover. */
  readonly committed$ = new Subject<readonly string[]>();
  readonly #snapshots = new Set<Snapshot>();
  /** Work that somebody is waiting for, with the tables whose long reads go on meanwhile. */
  readonly #urgent = new Map<Promise<unknown>, readonly string[]>();

  constructor(port: StoragePort, model: Model, hook: WriteHook) {
    this.#port = port;
    this.model = model;
    this.#hook = hook;
  }

  /** Reads several collections in one transaction. Writes to them wait meanwhile, so read little. */
  async read<N extends AnyCollectionName, T>(
    names: readonly N[],
    steps: (collections: ReadCollections<N>) => Steps<T>,
  ): Promise<T> {
    const collections = Object.fromEntries(names.map((name) => [name, new ReadSteps(name, this.model)]));
    const { value } = await this.transact("readonly", names, () => steps(collections as ReadCollections<N>));
    return value;
  }

  /**
   * Writes to several collections in one transaction: everything is on disk when the promise resolves, and nothing is written
   * when it rejects. The steps are a generator, so that they can wait for nothing but the store:
   *
   *     await database.write(["orders", "payments"], function* ({ orders, payments }) {
   *       const order = yield* patchWithAudit(orders, id, { paymentStatus: "paid" }, actor);
   *       yield* payments.insert(paymentFor(order));
   *     });
   */
  write<N extends AnyCollectionName, T>(
    names: readonly N[],
    steps: (collections: WriteCollections<N>) => Steps<T>,
  ): Promise<T> {
    const tables = [...new Set([...names, ...this.#hook.tablesFor(names)])];
    const writing = this.change(tables, (scope) => {
      const collections = names.map((name) => [name, new WriteSteps(name, this.model, scope, this.#hook)]);
      return steps(Object.fromEntries(collections) as WriteCollections<N>);
    });
    return this.aheadOfLongReads(writing);
  }

  /**
   * Pauses long reads until `work` settles: somebody is waiting for it. If `work` waits for long reads itself, name
   * their tables in `except`, or it never ends.
   */
  aheadOfLongReads<T>(work: Promise<T>, except: readonly string[] = []): Promise<T> {
    this.#urgent.set(work, except);
    const forget = () => this.#urgent.delete(work);
    work.then(forget, forget);
    return work;
  }

  /** Reads one page of a long read, after the local writes that are under way. */
  async readAfterWrites<T>(tables: readonly string[], steps: () => Steps<T>): Promise<T> {
    const ahead = [...this.#urgent].filter(([, except]) => !tables.some((table) => except.includes(table)));
    await Promise.allSettled(ahead.map(([work]) => work));
    return (await this.transact("readonly", tables, steps)).value;
  }

  /** Gives `use` the tables as they are at this call, for as long as it runs. Writes are not held up. */
  async withSnapshot<T>(tables: readonly string[], use: (snapshot: Snapshot) => Promise<T>): Promise<T> {
    const snapshot = new Snapshot(this, tables);
    this.#snapshots.add(snapshot);
    try {
      return await use(snapshot);
    } finally {
      this.#snapshots.delete(snapshot);
    }
  }

  /** For the store's own code: writes without validation or outbox rows. */
  async change<T>(
    tables: readonly string[],
    steps: (scope: WriteScope) => Steps<T>,
    { isReplicated = false } = {},
  ): Promise<T> {
    const scope = new WriteScope((name) => keyedFieldsOf(this.model.schemas[name]));
    const snapshots = [...this.#snapshots];
    const start = () => snapshots.reduce((inner, snapshot) => snapshot.preserving(inner), steps(scope));
    const { value, order } = await this.transact("readwrite", tables, start);
    this.feed.publish(scope.changes, order, { isReplicated });
    this.committed$.next(tables);
    return value;
  }

  transact<T>(mode: Mode, tables: readonly string[], start: () => Steps<T>): Promise<Committed<T>> {
    return this.#port.run(mode, tables, start);
  }

  get isClosed(): boolean {
    return this.#isClosed.value;
  }

  close(): void {
    this.#isClosed.next(true);
    this.#port.close();
  }

  /** Deletes the whole database, including the outbox and the checkpoints. */
  async remove(): Promise<void> {
    this.#isClosed.next(true);
    await this.#port.destroy();
  }
}
