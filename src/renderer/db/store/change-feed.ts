import { log } from "#bridge/page/client.ts";
import { toAppError } from "#shared/errors.ts";
import type { AnyCollectionName } from "#shared/registry/schemas.ts";
import type { Change } from "#ui/db/store/write-scope.ts";

export type CommittedChange = Change & {
  /** The number of the transaction that made it (see `Committed`). */
  readonly order: number;
  /** It came from head office. */
  readonly isReplicated: boolean;
};

type Listener = (changes: readonly CommittedChange[]) => void;

/** Replicated changes are batched, and reach listeners at most this much later. */
const REPLICATED_FLUSH_MS = 100;

/** Notifies listeners of what each transaction changed. Local writes are delivered at once. */
export class ChangeFeed {
  readonly #listeners = new Map<AnyCollectionName, Set<Listener>>();
  readonly #waiting = new Map<AnyCollectionName, CommittedChange[]>();
  #timer: ReturnType<typeof setTimeout> | undefined;

  publish(changes: readonly Change[], order: number, { isReplicated = false } = {}): void {
    for (const change of changes) {
      if (!this.#listeners.get(change.collection)?.size) continue;
      const committed = { ...change, order, isReplicated };
      const waiting = this.#waiting.get(change.collection);
      if (waiting) waiting.push(committed);
      else this.#waiting.set(change.collection, [committed]);
    }
    if (isReplicated) this.#timer ??= setTimeout(() => this.flush([...this.#waiting.keys()]), REPLICATED_FLUSH_MS);
    // This also delivers the waiting replicated changes of these collections, which keeps the order.
    else this.flush([...new Set(changes.map(({ collection }) => collection))]);
  }

  /** Returns the unsubscribe function. */
  subscribe(collection: AnyCollectionName, listener: Listener): () => void {
    const listeners = this.#listeners.get(collection) ?? new Set();
    this.#listeners.set(collection, listeners.add(listener));
    return () => listeners.delete(listener);
  }

  /** Delivers the waiting changes of these collections now. */
  flush(collections: readonly AnyCollectionName[]): void {
    for (const collection of collections) {
      const changes = this.#waiting.get(collection);
      if (!changes) continue;
      this.#waiting.delete(collection);
      for (const listener of this.#listeners.get(collection) ?? []) notify(listener, collection, changes);
    }
    if (this.#waiting.size > 0) return;
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }
}

/** The write is already committed: a listener that throws must neither fail it nor keep it from other listeners. */
function notify(listener: Listener, collection: AnyCollectionName, changes: readonly CommittedChange[]): void {
  try {
    listener(changes);
  } catch (error) {
    log.error("db", "a change listener failed", { collection, reason: toAppError(error).message });
  }
}
