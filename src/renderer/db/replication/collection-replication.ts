import type { PullPage, PushAnswer } from "#bridge/sync.ts";
import { isTemporary } from "#shared/collections/sync-state/dead-letters.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { type AppError, appError, toAppError } from "#shared/errors.ts";
import { currentTime } from "#shared/utils/current-time.ts";
import type { State } from "#ui/db/merge/state.ts";
import { isPushed } from "#ui/db/outbox/unsent.ts";
import { beginPull, completePull } from "#ui/db/replication/begin-pull.ts";
import { type ForeignWrites, isForeignWrite } from "#ui/db/replication/foreign-writes.ts";
import type { SyncScope, PullState } from "#ui/db/replication/pull-state.ts";
import { pushInSlices } from "#ui/db/replication/push-slices.ts";
import { type Batch, type OutgoingDocument, recordFailure, takeBatch } from "#ui/db/replication/push-steps.ts";
import { SeenVersions } from "#ui/db/replication/seen-versions.ts";
import { settlePush } from "#ui/db/replication/settle-push.ts";
import { takeDocuments } from "#ui/db/replication/take-documents.ts";
import { waitForCustomers } from "#ui/db/replication/waiting-for-customers.ts";
import { waitingForPay } from "#ui/db/replication/waiting-for-pay.ts";
import { type MustWait, waitingForUniqueValues } from "#ui/db/replication/waiting-for-unique-values.ts";
import type { SyncClient } from "#ui/db/replication/wire.ts";
import { Worker } from "#ui/db/replication/worker.ts";
import type { DocumentStore } from "#ui/db/store/document-store.ts";

/** Documents in one pull page and in one push. */
export const SYNC_DEFAULT_BATCH_SIZE = 50;

/**
 * A request that fails after this long was probably too large for a line that is slow or often cut: a pattern tile can be
 * a megabyte. The next one is half as large, until one has succeeded.
 */
const SLOW_REQUEST_MS = 10_000;

/** After this many attempts in vain, other collections no longer wait for a document. */
const PATIENT_ATTEMPTS = 5;

/** With errors of these categories, head office refuses the terminal, whatever it sends. */
const ABOUT_THE_TILL: ReadonlySet<string> = new Set(["authentication", "authorization", "configuration"]);

/** What the replications of all collections share. */
interface SharedContext {
  readonly store: DocumentStore;
  readonly syncScope: SyncScope;
  readonly foreignWrites: ForeignWrites;
  readonly syncClient: SyncClient;
  /** True while the host would not send a request. */
  readonly isOffline: () => boolean;
  /** A number that changes whenever the change stream may have missed events; `undefined` while there is no stream. */
  readonly streamEpoch: () => number | undefined;
  /** Stores pulled pages one at a time, so that a write at the counter waits for one page instead of forty. */
  readonly inTurn: <T>(job: () => Promise<T>) => Promise<T>;
  /** Makes another collection pull. */
  readonly reSync: (collection: CollectionName) => void;
  /** See `CollectionReplication.isHeldUp`. */
  readonly isHeldUp: (collection: CollectionName, id: string) => boolean;
  readonly observer: ReplicationObserver;
}

export interface ReplicationObserver {
  active(collection: CollectionName, isActive: boolean): void;
  received(collection: CollectionName, documents: number): void;
  sent(documents: number): void;
  ready(collection: CollectionName): void;
  /** See `CollectionReplication.isHeldUp`. */
  heldUp(collection: CollectionName): void;
  failed(collection: CollectionName, failure: AppError): void;
}

/** "failed": the whole request failed. "stuck": a document could not be settled and is sent again later. */
type PushOutcome = "done" | "failed" | "stuck" | "offline";

/** Replicates one collection: pulls head office's changes and pushes the local ones. */
export class CollectionReplication {
  readonly collection: CollectionName;
  readonly #shared: SharedContext;
  readonly #seen = new SeenVersions();
  readonly #pulling: Worker;
  readonly #pushing: Worker;
  readonly #busy = new Set<Worker>();
  #isActive = false;
  #isStopped = false;
  /**
   * The value of `streamEpoch` when the last pull reached the end. While it is unchanged, the stream has missed nothing.
   */
  #caughtUpWith: number | undefined;
  /** A page could not be stored since the last pull request, whose answer may lack it. */
  #hasLostPage = false;
  #failedRounds = 0;
  /** The pushes of this collection that head office has answered. */
  #answers = 0;
  /** The documents that were last sent in vain although the connection was up. */
  readonly #inVain = new Map<string, { readonly attempts: number; readonly answers: number }>();
  #pageSize = SYNC_DEFAULT_BATCH_SIZE;

  constructor(collection: CollectionName, shared: SharedContext) {
    this.collection = collection;
    this.#shared = shared;
    this.#pulling = new Worker(
      () => this.#attemptOnline(() => this.#pull()),
      (isActive) => this.#note(this.#pulling, isActive),
    );
    this.#pushing = new Worker(
      () => this.#attemptOnline(() => this.#push()),
      (isActive) => this.#note(this.#pushing, isActive),
    );
  }

  /** Pulls from the current checkpoint. */
  reSync(): void {
    this.#pulling.wake();
  }

  /** Resolves to whether everything has arrived that head office had at the time of the call. */
  catchUp(): Promise<boolean> {
    return this.#pulling.runAnew();
  }

  /** Pushes the outbox rows. */
  push(): void {
    if (isPushed(this.collection)) this.#pushing.wake();
  }

  /** Whether a document is sent again and again in vain, although the connection is up. */
  isHeldUp(id: string): boolean {
    return (this.#inVain.get(id)?.attempts ?? 0) >= PATIENT_ATTEMPTS;
  }

  /** Retries at once, because the connection is back. */
  reconnect(): void {
    this.#pulling.retryNow();
    this.#pushing.retryNow();
  }

  stop(): void {
    this.#isStopped = true;
    this.#pulling.stop();
    this.#pushing.stop();
  }

  /** Stores a page from the change stream. */
  async receive(page: PullPage): Promise<void> {
    const outcome = await this.#attempt(async () => {
      await this.#take(page);
      return "done";
    });
    if (outcome === "retry") this.reSync();
  }

  async #pull(): Promise<"done"> {
    const { store, syncScope, syncClient, streamEpoch, observer } = this.#shared;
    let state = await this.#begin();
    for (;;) {
      const epochAtRequest = streamEpoch();
      const { checkpoint } = state;
      const limit = this.#pageSize;
      const startedAt = currentTime();
      const askedAt = this.#seen.now;
      this.#hasLostPage = false;
      const page = await syncClient.pull({ collection: this.collection, checkpoint, limit }).catch((error: unknown) => {
        if (currentTime() - startedAt >= SLOW_REQUEST_MS) this.#pageSize = Math.max(1, limit >> 1);
        throw error;
      });
      // Head office no longer knows the checkpoint, so pull from the beginning. Until that has reached the end, a
      // streamed page must not move the checkpoint.
      const mustRestart = page.checkpoint === null && checkpoint !== null;
      if (mustRestart) this.#caughtUpWith = undefined;
      state = await this.#take(page, askedAt);
      if (this.#isStopped) return "done";
      if (mustRestart) {
        state = await this.#begin();
      } else if (page.documents.length < limit) {
        this.#caughtUpWith = this.#hasLostPage ? undefined : epochAtRequest;
        break;
      } else if (JSON.stringify(page.checkpoint) === JSON.stringify(checkpoint)) {
        throw appError("INTERNAL_ERROR", `Head office sends the same page of ${this.collection} again and again.`);
      }
    }
    this.#pageSize = SYNC_DEFAULT_BATCH_SIZE;
    await completePull(store, syncScope, state, () => this.#isStopped);
    if (this.#isStopped) return "done";
    observer.ready(this.collection);
    return "done";
  }

  #begin(): Promise<PullState> {
    return beginPull(this.#shared.store, this.#shared.syncScope, this.collection);
  }

  /** Without `askedAt`, the page came from the change stream. */
  #take(page: PullPage, askedAt?: number): Promise<PullState> {
    const { store, syncScope, inTurn, streamEpoch, observer } = this.#shared;
    return inTurn(async () => {
      if (this.#isStopped) throw appError("INTERNAL_ERROR", `The replication of ${this.collection} was stopped.`);
      const isPulled = askedAt !== undefined;
      const advances = isPulled || (streamEpoch() !== undefined && streamEpoch() === this.#caughtUpWith);
      try {
        const delivery = { ...page, advances, ...(isPulled && { askedAt }) };
        const taken = await takeDocuments(store, syncScope, this.collection, delivery, this.#seen);
        observer.received(this.collection, page.documents.length);
        if (taken.hasChangedOutbox) this.push();
        if (taken.awaitsWagePlaces) this.#shared.reSync("wage_places");
        if (taken.isInDoubt) {
          this.#losePage();
          this.reSync();
        }
        return taken.state;
      } catch (error) {
        this.#losePage();
        throw error;
      }
    });
  }

  /** Otherwise the next streamed page would move the checkpoint past this one, which was not stored. */
  #losePage(): void {
    this.#caughtUpWith = undefined;
    this.#hasLostPage = true;
  }

  /** Sends every waiting row once. */
  async #push(): Promise<"done" | "retry"> {
    const { store, foreignWrites, syncScope, isHeldUp } = this.#shared;
    // Halve the batch after each failed round, to isolate a document that makes the whole request fail.
    const size = Math.max(1, Math.floor(SYNC_DEFAULT_BATCH_SIZE / 2 ** this.#failedRounds));
    const outcomes = new Set<PushOutcome>();
    const isForeign: MustWait = (row, document) => isForeignWrite(foreignWrites, syncScope, row, document);
    const waitsForValue = await waitingForUniqueValues(store, this.collection, isForeign);
    const waitsForPay = await waitingForPay(store, this.collection, isForeign);
    const customers = await waitForCustomers(store, this.collection, isForeign, (id) => isHeldUp("customers", id));
    let isAnyWaiting = false;
    const mustWait: MustWait = (row, document) => {
      if (isForeign(row, document)) return true;
      const waits = waitsForValue(row, document) || waitsForPay(row, document) || customers.mustWait(row, document);
      isAnyWaiting ||= waits;
      return waits;
    };
    for (let after: string | undefined = ""; after !== undefined && !this.#isStopped;) {
      const batch: Batch = await takeBatch(store, this.collection, after, size, mustWait);
      after = batch.next;
      if (batch.outgoing.length === 0) continue;
      const startedAt = currentTime();
      const outcome = await this.#send(batch, customers.isEarly);
      if (outcome === "offline") {
        if (currentTime() - startedAt >= SLOW_REQUEST_MS) this.#failedRounds++;
        return "retry";
      }
      outcomes.add(outcome);
    }
    if (isAnyWaiting && outcomes.has("done")) this.push();
    this.#failedRounds = outcomes.has("failed") ? this.#failedRounds + 1 : 0;
    return outcomes.has("failed") || outcomes.has("stuck") || customers.mustLookAgain ? "retry" : "done";
  }

  async #send({ outgoing }: Batch, isEarly: (document: State) => boolean): Promise<PushOutcome> {
    const { store, isOffline, observer } = this.#shared;
    const askedAt = this.#seen.now;
    const ids = outgoing.map(({ id }) => id);
    const answer = await this.#request(outgoing);
    if (this.#isStopped) return "done";
    if ("isAppError" in answer) {
      observer.failed(this.collection, answer);
      await recordFailure(store, this.collection, ids, answer);
      if (isOffline()) return "offline";
      this.#noteUnsettled(ids, ids);
      return "failed";
    }
    const settlement = await settlePush(store, this.collection, outgoing, answer, this.#seen, askedAt, isEarly);
    const { accepted, hasMore, unsettled } = settlement;
    // The status was reset by the stop, so this push must not be counted.
    if (this.#isStopped) return "done";
    this.#noteUnsettled(ids, unsettled);
    observer.sent(accepted);
    if (hasMore) this.push();
    return unsettled.length > 0 ? "stuck" : "done";
  }

  /** When head office refuses the whole request because of its only document, that is the answer for this document. */
  async #request(outgoing: readonly OutgoingDocument[]): Promise<PushAnswer | AppError> {
    const { syncClient, isOffline } = this.#shared;
    const rows = outgoing.map(({ row }) => row);
    try {
      const answer = await pushInSlices(syncClient, this.collection, rows);
      this.#answers++;
      return answer;
    } catch (error) {
      const failure = toAppError(error);
      const refusal = failure.errors.find(({ code, category }) => !isTemporary(code) && !ABOUT_THE_TILL.has(category));
      const [only, ...others] = outgoing;
      if (!only || others.length > 0 || !refusal || isOffline()) return failure;
      // If it refuses every request, the fault is another one: no document must be listed for it.
      const lastTime = this.#inVain.get(only.id);
      if (!lastTime || lastTime.answers === this.#answers) return failure;
      return { conflicts: [], rejected: [{ id: only.id, code: refusal.code, reason: refusal.message }] };
    }
  }

  #noteUnsettled(sent: readonly string[], unsettled: readonly string[]): void {
    for (const id of sent) {
      const attempts = (this.#inVain.get(id)?.attempts ?? 0) + 1;
      if (unsettled.includes(id)) this.#inVain.set(id, { attempts, answers: this.#answers });
      else this.#inVain.delete(id);
      if (attempts === PATIENT_ATTEMPTS) this.#shared.observer.heldUp(this.collection);
    }
  }

  /** While offline, nothing is attempted and no error is reported. */
  #attemptOnline(job: () => Promise<"done" | "retry">): Promise<"done" | "retry"> {
    return this.#shared.isOffline() ? Promise.resolve("retry") : this.#attempt(job);
  }

  async #attempt(job: () => Promise<"done" | "retry">): Promise<"done" | "retry"> {
    try {
      return await job();
    } catch (error) {
      // A restore closes the database while replication runs.
      if (this.#isStopped || this.#shared.store.isClosed) return "done";
      this.#shared.observer.failed(this.collection, toAppError(error));
      return "retry";
    }
  }

  #note(worker: Worker, isActive: boolean): void {
    if (isActive) this.#busy.add(worker);
    else this.#busy.delete(worker);
    const isBusy = this.#busy.size > 0;
    if (isBusy === this.#isActive) return;
    this.#isActive = isBusy;
    this.#shared.observer.active(this.collection, isBusy);
  }
}
