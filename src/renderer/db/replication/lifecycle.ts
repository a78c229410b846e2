import { log, type Outcome } from "#bridge/page/client.ts";
import type { ChangeStreamEvent, SyncStatus } from "#bridge/sync.ts";
import type { SagaExecution } from "#shared/collections/saga-execution/saga-execution.schema.ts";
import { blocksSending } from "#shared/collections/sync-state/dead-letters.ts";
import type { SyncState } from "#shared/collections/sync-state/sync-state.schema.ts";
import { COLLECTION_NAMES, type CollectionName } from "#shared/constants/collections.ts";
import { type AppError, toAppError } from "#shared/errors.ts";
import { currentInstant } from "#shared/utils/current-time.ts";
import { createQueue } from "#shared/utils/queue.ts";
import { shortReason } from "#shared/utils/unknown-values.ts";
import { reconcileOutbox, retryRefusedWrites, retryUnearnedPayouts } from "#ui/db/outbox/outbox.ts";
import { CollectionReplication, type ReplicationObserver } from "#ui/db/replication/collection-replication.ts";
import { claimOutbox, type ForeignWrites } from "#ui/db/replication/foreign-writes.ts";
import { forgetCheckpoints, type SyncScope } from "#ui/db/replication/pull-state.ts";
import { StatusBoard } from "#ui/db/replication/status.ts";
import { namesCustomer, retryAfterCustomerChange } from "#ui/db/replication/waiting-for-customers.ts";
import { pushedAfter } from "#ui/db/replication/waiting-for-pay.ts";
import type { SyncClient } from "#ui/db/replication/wire.ts";
import { documentsWrittenBy, isUnfinished } from "#ui/db/sagas/unfinished.ts";
import type { DocumentStore } from "#ui/db/store/document-store.ts";
import { REPLICATION_TABLE } from "#ui/db/store/internal-tables.ts";

/** What replication needs from the host. */
export interface SyncHost {
  readonly syncClient: SyncClient;
  readonly start: () => Promise<Outcome<SyncStatus>>;
  readonly stop: () => Promise<unknown>;
  /** `onEvent` and `onStatus` return the unsubscribe function. */
  readonly onEvent: (listener: (event: ChangeStreamEvent) => void) => () => void;
  readonly onStatus: (listener: (status: SyncStatus) => void) => () => void;
}

/**
 * Some proxies hold a stream back but let requests pass. After a wait of this length, requests are tried without one. A
 * connection that cannot be made at all has failed by then.
 */
const STREAM_PATIENCE_MS = 25_000;

/** How often changes are asked for while no stream brings them. */
const ASK_EVERY_MS = 60_000;

/** Starts and stops the replication of all collections together, and publishes its status. */
export class ReplicationLifecycle {
  readonly status = new StatusBoard();
  readonly #host: SyncHost;
  readonly #collections: readonly CollectionName[];
  readonly #replications = new Map<CollectionName, CollectionReplication>();
  readonly #active = new Set<CollectionName>();
  #subscriptions: (() => void)[] = [];
  #isRunning = false;
  /** Sends again what head office may accept by now, in case it has been updated. */
  #retryRefused = () => {};
  /** Nothing is requested before head office has answered: while the connection is down, every request would fail. */
  #isReachable = false;
  #patience: ReturnType<typeof setTimeout> | undefined;
  #isStreamOpen = false;
  /** The failures logged since something last succeeded. */
  readonly #loggedFailures = new Set<string>();
  /** Incremented whenever the change stream may have missed events. */
  #streamEpoch = 0;
  /** Starts, stops and full re-syncs. */
  readonly #steps = createQueue();
  /** The storing of pulled pages, across all collections. */
  readonly #inTurn = createQueue();

  constructor(host: SyncHost, collections: readonly CollectionName[] = COLLECTION_NAMES) {
    this.#host = host;
    this.#collections = collections;
  }

  /** Starts and stops run one after another; a failed one does not block the next. */
  start(store: DocumentStore, syncScope: SyncScope): Promise<void> {
    return this.#enqueue(() => this.#start(store, syncScope)).then(() => {});
  }

  stop(): Promise<void> {
    return this.#enqueue(() => this.#stop()).then(() => {});
  }

  /** Pulls everything again from the beginning. Local documents and unsent writes are kept. */
  fullResync(store: DocumentStore, syncScope: SyncScope): Promise<"done" | "failed"> {
    return this.#enqueue(async () => {
      log.info("sync", "full re-sync: discarding every checkpoint");
      try {
        await this.#stop();
        await store
          .change([REPLICATION_TABLE], () => forgetCheckpoints(syncScope))
          .catch((error: unknown) => {
            log.warn("sync", "a checkpoint could not be discarded", { reason: shortReason(error) });
            throw error;
          });
      } finally {
        await this.#start(store, syncScope);
      }
      log.info("sync", "full re-sync: replication restarted", { collections: this.#replications.size });
    });
  }

  resyncAll(): void {
    for (const replication of this.#replications.values()) replication.reSync();
    this.#retryRefused();
  }

  replicationFor(collection: CollectionName): CollectionReplication | undefined {
    return this.#replications.get(collection);
  }

  #enqueue(step: () => Promise<void>): Promise<"done" | "failed"> {
    return this.#steps(step).then(
      () => "done" as const,
      (error: unknown) => {
        const { code } = toAppError(error);
        log.error("sync", "replication lifecycle step failed", { code, reason: shortReason(error) });
        this.status.publish({ lifecycleFailure: code });
        return "failed" as const;
      },
    );
  }

  async #start(store: DocumentStore, syncScope: SyncScope): Promise<void> {
    if (this.#isRunning) return;
    this.#isRunning = true;
    this.#retryRefused = () => void retryRefusedWrites(store);
    try {
      this.#subscriptions.push(
        this.#host.onEvent((event) => this.#onEvent(event)),
        this.#host.onStatus((status) => this.#onConnection(status)),
      );
      const answer = await this.#host.start();
      if (!answer.ok) this.#onRefusedStart(answer.error);
      // A newer status may have arrived as an event meanwhile.
      else if (answer.value.since >= this.status.current.connection.since) this.#onConnection(answer.value);
      await reconcileOutbox(store);
      this.#replicate(store, syncScope, await claimOutbox(store, syncScope));
      this.#subscriptions.push(
        store.feed.subscribe("sync_state", (changes) => {
          this.#pushWritten(changes);
          this.#pushWaiting(store, changes);
        }),
        store.feed.subscribe("saga_executions", (changes) => this.#pushFinished(changes)),
      );
    } catch (error) {
      // Clean up, so that the next start begins from scratch.
      await this.#stop();
      throw error;
    }
    this.status.publish({
      total: this.#replications.size,
      startedAt: currentInstant(),
      lifecycleFailure: undefined,
    });
    log.info("sync", "replication started", { collections: this.#replications.size });
  }

  #replicate(store: DocumentStore, syncScope: SyncScope, foreignWrites: ForeignWrites): void {
    const shared = {
      store,
      syncScope,
      foreignWrites,
      syncClient: this.#host.syncClient,
      isOffline: () => !this.#isReachable,
      streamEpoch: () => (this.#isStreamOpen ? this.#streamEpoch : undefined),
      inTurn: this.#inTurn,
      reSync: (name: CollectionName) => this.#replications.get(name)?.reSync(),
      isHeldUp: (name: CollectionName, id: string) => this.#replications.get(name)?.isHeldUp(id) ?? false,
      observer: this.#observer(store),
    };
    for (const name of this.#collections) this.#replications.set(name, new CollectionReplication(name, shared));
    for (const replication of this.#replications.values()) {
      replication.reSync();
      replication.push();
    }
  }

  async #stop(): Promise<void> {
    if (!this.#isRunning) return;
    this.#isRunning = false;
    this.#isReachable = false;
    this.#isStreamOpen = false;
    this.#retryRefused = () => {};
    clearTimeout(this.#patience);
    for (const end of this.#subscriptions) end();
    this.#subscriptions = [];
    for (const replication of this.#replications.values()) replication.stop();
    this.#replications.clear();
    this.#active.clear();
    // Wait for the page that is being stored.
    await this.#inTurn(async () => {});
    await this.#host.stop();
    this.status.reset();
    log.info("sync", "replication stopped");
  }

  #onConnection(connection: SyncStatus): void {
    const { state, failureCode } = connection;
    const isOpened = state === "online" && !this.#isStreamOpen;
    this.#isStreamOpen = state === "online";
    if (isOpened) this.#streamEpoch++;
    this.status.publish({ connection });
    clearTimeout(this.#patience);
    if (isOpened) {
      const collections = this.#replications.size;
      if (collections > 0) {
        log.info("sync", "connection restored; the server opens the stream with a catch-up", { collections });
      }
      this.#reconnect();
      this.#retryRefused();
    } else if (state === "connecting") {
      this.#patience = setTimeout(() => this.#doWithoutStream(), STREAM_PATIENCE_MS);
    } else if (state === "offline") {
      this.#isReachable = false;
      if (failureCode && failureCode !== "NETWORK_UNAVAILABLE") this.#countError();
    }
  }

  #doWithoutStream(): void {
    this.#isReachable = true;
    for (const replication of this.#replications.values()) replication.reSync();
    // Only now, or it would begin some of these pulls once more.
    this.#reconnect();
    this.#patience = setTimeout(() => this.#doWithoutStream(), ASK_EVERY_MS);
  }

  #reconnect(): void {
    this.#isReachable = true;
    for (const replication of this.#replications.values()) replication.reconnect();
  }

  #countError(): void {
    this.status.count({ errorCount: this.status.latest.errorCount + 1 });
  }

  /** The replications start anyway, and retry until the host is ready. */
  #onRefusedStart({ code }: AppError): void {
    log.error("sync", "the transport refused to start", { code });
    this.status.publish({ connection: { state: "offline", since: currentInstant(), failureCode: code } });
  }

  #onEvent(event: ChangeStreamEvent): void {
    if (event.type === "resync") {
      log.info("sync", "catching up after a resync", { reason: event.reason });
      this.#streamEpoch++;
      this.resyncAll();
    } else if (event.type === undefined) {
      const replication = this.#replications.get(event.collection as CollectionName);
      if (replication) void replication.receive(event);
      else log.warn("sync", "ignored a frame for an unknown collection", { collection: event.collection });
    }
  }

  #pushWritten(changes: readonly { readonly after?: unknown }[]): void {
    const rows = changes.flatMap(({ after }) => (after ? [after as SyncState] : []));
    const written = new Set(rows.filter(({ status }) => status === "pending").map((row) => row.collectionName));
    for (const collection of written) this.#replications.get(collection)?.push();
  }

  /** Some documents wait until head office has accepted or refused an earlier one. */
  #pushWaiting(
    store: DocumentStore,
    changes: readonly { readonly before?: unknown; readonly after?: unknown }[],
  ): void {
    const rows = changes as readonly { readonly before?: SyncState; readonly after?: SyncState }[];
    const waitingFor = (settled: typeof rows) =>
      new Set(settled.flatMap(({ before }) => (before ? pushedAfter(before.collectionName) : [])));
    const accepted = rows.filter(({ after }) => !after);
    const refused = rows.filter(({ after }) => blocksSending(after?.failureCode));
    for (const name of waitingFor([...accepted, ...refused])) this.#replications.get(name)?.push();
    if (waitingFor(accepted).size > 0) void retryUnearnedPayouts(store);

    const answered = rows.filter(
      ({ before, after }) => before?.collectionName === "customers" && after?.status !== "pending",
    );
    if (answered.length > 0) this.#pushForCustomers();
    if (answered.some(({ after }) => !after)) void retryAfterCustomerChange(store);
  }

  /** Orders and the like wait for their customer, or for the record that head office kept. */
  #pushForCustomers(): void {
    for (const name of COLLECTION_NAMES.filter(namesCustomer)) this.#replications.get(name)?.push();
  }

  /** The documents of a saga wait until it ends. */
  #pushFinished(changes: readonly { readonly after?: unknown }[]): void {
    const runs = changes.flatMap(({ after }) => (after ? [after as SagaExecution] : []));
    const written = runs.filter((run) => !isUnfinished(run)).flatMap(documentsWrittenBy);
    for (const name of new Set(written.map(({ collection }) => collection))) this.#replications.get(name)?.push();
  }

  #observer(store: DocumentStore): ReplicationObserver {
    const { status } = this;
    return {
      active: (collection, isActive) => {
        if (isActive) this.#active.add(collection);
        else this.#active.delete(collection);
        // While offline, the retries end without a request.
        const hasWorked = !isActive && this.#isReachable;
        status.count({ active: this.#active.size > 0, ...(hasWorked && { lastActivityAt: currentInstant() }) });
      },
      received: (collection, documents) => {
        status.count({ received: status.latest.received + documents });
        if (documents === 0) return;
        // Another till has sent work, or has voided a payout of the same money.
        if (pushedAfter(collection).length > 0) void retryUnearnedPayouts(store);
        if (collection !== "customers") return;
        this.#pushForCustomers();
        void retryAfterCustomerChange(store);
      },
      heldUp: (collection) => {
        if (collection === "customers") this.#pushForCustomers();
      },
      sent: (documents) => {
        if (documents > 0) this.#loggedFailures.clear();
        status.count({ sent: status.latest.sent + documents });
      },
      ready: (collection) => {
        this.#loggedFailures.clear();
        status.count({ ready: new Set(status.latest.ready).add(collection) });
        // Head office answers without a stream too. Returns and the like need no more than that.
        const { connection } = status.current;
        if (connection.state === "connecting") status.publish({ connection: { ...connection, state: "online" } });
      },
      failed: (collection, failure) => {
        const { code } = failure;
        const reason = shortReason(failure);
        // All collections fail alike when the line breaks, and again at every retry.
        if (!this.#loggedFailures.has(code + reason)) {
          log.warn("sync", "replication error", { collection, code, reason });
          this.#loggedFailures.add(code + reason);
        }
        this.#countError();
        status.publish({ failure: { collection, code } });
      },
    };
  }
}
