import type { ErrorCode } from "#shared/errors.ts";

/** The till's connection to head office. */
export interface SyncStatus {
  readonly state: "offline" | "connecting" | "online";
  /** When this state, with this failure, began. */
  readonly since: string;
  /** Why the terminal is offline. */
  readonly failureCode?: ErrorCode;
}

/** A document as it travels: one of its collection, and whether it is gone from the replication (no soft delete). */
export type WireDocument = Readonly<Record<string, unknown>>;

/** The server's own mark of how far a collection was read: stored and handed back unchanged. */
export interface SyncCheckpoint {
  readonly updatedAt: string;
  readonly id: string;
}

export interface PullPage {
  readonly documents: readonly WireDocument[];
  /** Null when the server does not recognise the cursor it was given. Do not fall back to an older one. */
  readonly checkpoint: SyncCheckpoint | null;
}

export interface PushAnswer {
  /** The server's documents where the pushed rows assumed another state. */
  readonly conflicts: readonly WireDocument[];
  readonly rejected: readonly { readonly id: string; readonly code: string; readonly reason: string }[];
}

/** What head office announces by itself. Told apart by `type`, which a page of changed documents does not have. */
export type ChangeStreamEvent =
  | { readonly type: "resync"; readonly reason: string }
  | { readonly type: "print" }
  | { readonly type: "alerts" }
  | (PullPage & { readonly type?: undefined; readonly collection: string });

export type ProbeAnswer =
  | { readonly reachable: true; readonly roundTripMs: number }
  | { readonly reachable: false; readonly failureCode: ErrorCode };
