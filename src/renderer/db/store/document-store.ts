import { BehaviorSubject, filter } from "rxjs";
import type { AnyCollectionName } from "#shared/registry/schemas.ts";
import { ChangeFeed } from "#ui/db/store/change-feed.ts";
import { ReadSteps, WriteSteps } from "#ui/db/store/collection-steps.ts";
import type { Model } from "#ui/db/store/model.ts";
import type { Committed, Mode, StoragePort, Steps } from "#ui/db/store/port.ts";
import { keyedFieldsOf } from "#ui/db/store/record.ts";
import { type WriteHook, WriteScope } from "#ui/db/store/write-scope.ts";

export type ReadCollections<N extends AnyCollectionName> = { readonly [C in N]: ReadSteps<C> };
export type WriteCollections<N extends AnyCollectionName> = { readonly [C in N]: WriteSteps<C> };

/** Transactions over documents, and the news of what they changed. */
export class DocumentStore {
  readonly model: Model;
  readonly feed = new ChangeFeed();
  readonly #port: StoragePort;
  readonly #hook: WriteHook;
  readonly #isClosed = new BehaviorSubject(false);
  readonly closed$ = this.#isClosed.pipe(filter(Boolean));

  constructor(port: StoragePort, model: Model, hook: WriteHook) {
    this.#port = port;
    this.model = model;
    this.#hook = hook;
  }

  /** One consistent moment of several collections. */
  async read<N extends AnyCollectionName, T>(
    names: readonly N[],
    steps: (collections: ReadCollections<N>) => Steps<T>,
  ): Promise<T> {
    const collections = Object.fromEntries(names.map((name) => [name, new ReadSteps(name, this.model)]));
    const { value } = await this.transact("readonly", names, () => steps(collections as ReadCollections<N>));
    return value;
  }

  /**
   * Writes to several collections as one act: everything is on disk when the promise resolves, and nothing is written
   * when it rejects. The steps are a generator, so that they can wait for nothing but the store:
   *
   *     await database.write(["orders", "payments"], function* ({ orders, payments }) {
   *       const order = yield* orders.modify(id, (order) => ({ ...order, paymentStatus: "paid" }));
   *       yield* payments.insert(paymentFor(order));
   *     });
   */
  write<N extends AnyCollectionName, T>(
    names: readonly N[],
    steps: (collections: WriteCollections<N>) => Steps<T>,
  ): Promise<T> {
    const tables = [...new Set([...names, ...this.#hook.tablesFor(names)])];
    return this.change(tables, (scope) => {
      const collections = names.map((name) => [name, new WriteSteps(name, this.model, scope, this.#hook)]);
      return steps(Object.fromEntries(collections) as WriteCollections<N>);
    });
  }

  /** For the store's own machinery: writes without hooks and checks. */
  async change<T>(
    tables: readonly string[],
    steps: (scope: WriteScope) => Steps<T>,
    { isReplicated = false } = {},
  ): Promise<T> {
    const scope = new WriteScope((name) => keyedFieldsOf(this.model.schemas[name]));
    const { value, order } = await this.transact("readwrite", tables, () => steps(scope));
    this.feed.publish(scope.changes, order, { isReplicated });
    return value;
  }

  transact<T>(
    mode: Mode,
    tables: readonly string[],
    start: () => Steps<T>,
    signal?: AbortSignal,
  ): Promise<Committed<T>> {
    return this.#port.run(mode, tables, start, signal);
  }

  get isClosed(): boolean {
    return this.#isClosed.value;
  }

  close(): void {
    this.#isClosed.next(true);
    this.#port.close();
  }

  /** Removes the whole database: every document, and all that is known about head office. */
  async remove(): Promise<void> {
    this.#isClosed.next(true);
    await this.#port.destroy();
  }
}
