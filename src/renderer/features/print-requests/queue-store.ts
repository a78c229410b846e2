/*
 * Keeps the state of the print queue panel and tells its subscribers of changes. Every change goes
 * through `publish`, which replaces the queue object, so a new reference means new contents.
 */
import { currentTime } from "#shared/utils/current-time.ts";
import type { PrintRequest, PrintRequestQueue, RequestResult } from "#ui/features/print-requests/requests.ts";

const OUTCOME_TTL_MS = 300_000;

/** The queue as an external store for React. */
export class QueueStore {
  #queue: PrintRequestQueue = { pending: [], working: new Set(), outcomes: new Map() };
  readonly #listeners = new Set<() => void>();

  readonly current = (): PrintRequestQueue => this.#queue;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  publish(changes: Partial<PrintRequestQueue>): void {
    const next = { ...this.#queue, ...changes };
    // No timer removes old outcomes: one older than five minutes stays until the next publish.
    const recent = [...next.outcomes].filter(([, { at }]) => currentTime() - at <= OUTCOME_TTL_MS);
    this.#queue = { ...next, outcomes: new Map(recent) };
    for (const listener of this.#listeners) listener();
  }

  setWorking(id: string, isWorking: boolean): void {
    // A copy, because readers may still hold the set of the earlier queue.
    const working = new Set(this.#queue.working);
    if (isWorking) working.add(id);
    else working.delete(id);
    this.publish({ working });
  }

  settle({ id, orderId, kind: requestKind }: PrintRequest, result: RequestResult): void {
    // One publish for both, so that no listener sees the row gone without its outcome.
    this.publish({
      pending: this.#queue.pending.filter((request) => request.id !== id),
      outcomes: new Map(this.#queue.outcomes).set(id, { ...result, orderId, requestKind, at: currentTime() }),
    });
  }
}
