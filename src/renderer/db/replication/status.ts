import type { SyncStatus } from "#bridge/sync.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import type { ErrorCode } from "#shared/errors.ts";
import { watchedValue } from "#shared/utils/watched-value.ts";

/** The status of replication. Every change publishes a new object. */
export interface ReplicationStatus {
  /** The connection to head office. It is "online" also without a stream, once head office answers requests. */
  readonly connection: SyncStatus;
  /** The collections pulled to their end since the start. */
  readonly ready: ReadonlySet<CollectionName>;
  /** How many are being replicated: none while replication is stopped. */
  readonly total: number;
  readonly active: boolean;
  /** Documents since the start. */
  readonly received: number;
  readonly sent: number;
  /** When a collection last finished pulling or pushing. */
  readonly lastActivityAt?: string;
  readonly errorCount: number;
  /** Absent while replication isn't running. */
  readonly startedAt?: string;
  /** Why the last start or stop failed. */
  readonly lifecycleFailure?: ErrorCode;
  /** The latest failure of one collection. */
  readonly failure?: { readonly collection: CollectionName; readonly code: ErrorCode };
}

export const IDLE: ReplicationStatus = {
  connection: { state: "offline", since: new Date(0).toISOString() },
  ready: new Set(),
  total: 0,
  active: false,
  received: 0,
  sent: 0,
  errorCount: 0,
};

/** Counters are published together, at most this often. */
const PUBLISH_COALESCE_MS = 250;

/** Holds the current status and notifies its subscribers. */
export class StatusBoard {
  readonly #status = watchedValue(IDLE);
  #counters: Partial<ReplicationStatus> = {};
  #timer: ReturnType<typeof setTimeout> | undefined;

  get current(): ReplicationStatus {
    return this.#status.get();
  }

  /** Includes the counters that are not published yet. */
  get latest(): ReplicationStatus {
    return { ...this.current, ...this.#counters };
  }

  subscribe(listener: () => void): () => void {
    return this.#status.subscribe(listener);
  }

  publish(fields: Partial<ReplicationStatus>): void {
    this.#status.set({ ...this.current, ...fields });
  }

  count(counters: Partial<ReplicationStatus>): void {
    this.#counters = { ...this.#counters, ...counters };
    this.#timer ??= setTimeout(() => {
      const counted = this.#counters;
      this.#forgetCounters();
      this.publish(counted);
    }, PUBLISH_COALESCE_MS);
  }

  reset(): void {
    this.#forgetCounters();
    this.#status.set(IDLE);
  }

  #forgetCounters(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#counters = {};
  }
}
