import type { ErrorCode } from "#shared/errors.ts";

/** The till's connection to head office. */
export interface SyncStatus {
  readonly state: "offline" | "connecting" | "online";
  /** When this state, with this failure, began. */
  readonly since: string;
  /** Why the terminal is offline. */
  readonly failureCode?: ErrorCode;
}

/**
 * A document as it is replicated. `_deleted` means removed from replication, which is not the same as a soft delete.
 */
export type WireDocument = Readonly<Record<string, unknown>>;

/** The server's cursor into a collection. The till stores it and sends it back unchanged. */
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
  /** The server's versions of the documents whose pushed rows were based on a different state. */
  readonly conflicts: readonly WireDocument[];
  readonly rejected: readonly { readonly id: string; readonly code: string; readonly reason: string }[];
}

/** An event that head office sends on the change stream. Unlike a page of changed documents, it has a `type`. */
export type ChangeStreamEvent =
  | { readonly type: "resync"; readonly reason: string }
  | { readonly type: "print" }
  | { readonly type: "alerts" }
  | (PullPage & { readonly type?: undefined; readonly collection: string });

export type ProbeAnswer =
  | { readonly reachable: true; readonly roundTripMs: number }
  | { readonly reachable: false; readonly failureCode: ErrorCode };
