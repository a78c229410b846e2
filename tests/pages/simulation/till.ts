import type { ChangeStreamEvent, SyncStatus } from "#bridge/sync.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { type AppError, appError } from "#shared/errors.ts";
import { ReplicationLifecycle, type SyncHost } from "#ui/db/replication/lifecycle.ts";
import type { SyncClient } from "#ui/db/replication/wire.ts";
import { recoverStrandedSagas } from "#ui/db/sagas/recovery.ts";
import type { Model } from "#ui/db/store/model.ts";
import type { StoragePort } from "#ui/db/store/port.ts";
import { openTillDatabase, type TillDatabase } from "#ui/db/till-database.ts";
import { NEW_BUILD } from "./builds.ts";
import type { HeadOffice } from "./head-office.ts";
import { ProgramRun, KillablePort } from "./killable-port.ts";
import { BRAND, STORE } from "./order-plan.ts";

export const SYNC_SCOPE = { brandId: BRAND, storeId: STORE };

/** Only the collections that the simulation writes, to save time. */
export const REPLICATED: readonly CollectionName[] = [
  "customers",
  "customer_profiles",
  "orders",
  "order_details",
  "payments",
  "devices",
  "day_closings",
  "stock_movements",
  "garment_designs",
  "leave_marks",
  "users",
  "user_credentials",
];

/** A request on its way, or its answer. */
interface Message {
  /** Delivers the request to head office, and on the next call the response to the till. Returns true when done. */
  readonly advance: () => boolean;
  readonly lose: () => void;
}

const unreachable = () => appError("NETWORK_UNAVAILABLE", "Could not reach the sync server.");

/** One terminal: a persistent disk, and a program that may be killed at any moment. */
export class SimulatedTill {
  readonly index: number;
  readonly messages: Message[] = [];
  /** What the change stream has not delivered yet; unset while there is no stream. */
  stream: ChangeStreamEvent[] | undefined;
  /** Head office now and then refuses a whole call. */
  callFailure: () => AppError | undefined = () => undefined;
  build: Model;
  programRun = new ProgramRun();
  database: TillDatabase | undefined;
  replication: ReplicationLifecycle | undefined;
  #storage: () => StoragePort;
  readonly #headOffice: HeadOffice;
  readonly #replicated: readonly CollectionName[];
  /** As the host sees it: without a stream it still sends requests, until one fails. */
  #isOffline = false;
  #onEvent: (event: ChangeStreamEvent) => void = () => {};
  #onStatus: (status: SyncStatus) => void = () => {};

  /** Restored, and not yet pulled to the end: what head office holds of them isn't known here. */
  readonly #uncertain = new Set<CollectionName>();

  constructor(
    index: number,
    build: Model,
    headOffice: HeadOffice,
    storage: () => StoragePort,
    replicated = REPLICATED,
  ) {
    this.#replicated = replicated;
    this.index = index;
    this.build = build;
    this.#headOffice = headOffice;
    this.#storage = storage;
  }

  /** Starts the program as the till does: the database, the runs that were cut off, replication. */
  async boot(storage = this.#storage): Promise<void> {
    this.#storage = storage;
    this.programRun = new ProgramRun();
    this.#isOffline = false;
    const database = await openTillDatabase(new KillablePort(storage(), this.programRun), this.build);
    await recoverStrandedSagas(database);
    this.database = database;
    this.replication = new ReplicationLifecycle(this.#host(this.programRun), this.#replicated);
    await this.replication.start(database, SYNC_SCOPE);
  }

  /** Opens the database and does nothing else, as a restore does. */
  async openAlone(): Promise<void> {
    this.database = await openTillDatabase(new KillablePort(this.#storage(), this.programRun), this.build);
  }

  get deviceId(): string {
    return `till ${this.index}`;
  }

  markRestored(): void {
    for (const collection of this.#replicated) this.#uncertain.add(collection);
  }

  isUncertain(collection: CollectionName): boolean {
    // The older build may have had to leave customers out.
    const isWhole =
      (this.build === NEW_BUILD || collection !== "customers") && this.replication?.status.latest.ready.has(collection);
    if (isWhole) this.#uncertain.delete(collection);
    return this.#uncertain.has(collection);
  }

  /** Stops the program at once. Requests already sent may still arrive. */
  kill(): void {
    this.programRun.isOver = true;
    this.database?.close();
    this.database = undefined;
    this.replication = undefined;
    this.stream = undefined;
    this.#onEvent = () => {};
    this.#onStatus = () => {};
  }

  get isAlive(): boolean {
    return !this.programRun.isOver;
  }

  openStream(): void {
    if (this.stream) return;
    this.#isOffline = false;
    this.stream = [{ type: "resync", reason: "opened" }];
    this.#onStatus({ state: "online", since: new Date().toISOString() });
  }

  dropStream(): void {
    this.stream = undefined;
    this.#isOffline = true;
    this.#onStatus({ state: "offline", since: new Date().toISOString(), failureCode: "NETWORK_UNAVAILABLE" });
  }

  deliverEvent(): void {
    const event = this.stream?.shift();
    if (event && this.isAlive) this.#onEvent(structuredClone(event));
  }

  #host(programRun: ProgramRun): SyncHost {
    return {
      syncClient: this.#syncClient(programRun),
      start: async () => ({ ok: true, value: { state: "connecting", since: new Date(0).toISOString() } }),
      stop: async () => {
        this.stream = undefined;
      },
      onEvent: (listener) => {
        this.#onEvent = listener;
        return () => (this.#onEvent = () => {});
      },
      onStatus: (listener) => {
        this.#onStatus = listener;
        return () => (this.#onStatus = () => {});
      },
    };
  }

  #syncClient(programRun: ProgramRun): SyncClient {
    return {
      pull: ({ collection, checkpoint, limit }) =>
        this.#send(programRun, () => this.#headOffice.pull(collection, checkpoint, limit)),
      push: ({ collection, rows }) => {
        const sent = structuredClone(rows);
        return this.#send(programRun, () => this.#headOffice.push(collection, sent));
      },
    };
  }

  #send<T>(programRun: ProgramRun, handle: () => T): Promise<T> {
    if (this.#isOffline) return Promise.reject(unreachable());
    const answer = new Promise<T>((resolve, reject) => {
      let arrive: (() => void) | undefined;
      this.messages.push({
        advance: () => {
          if (arrive) {
            arrive();
            return true;
          }
          const failure = this.callFailure();
          const value = failure ? undefined : handle();
          arrive = () => (failure ? reject(failure) : resolve(value as T));
          return false;
        },
        lose: () => reject(unreachable()),
      });
    });
    return programRun.unlessKilled(answer);
  }
}
