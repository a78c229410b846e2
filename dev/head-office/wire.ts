import type { CollectionName } from "#shared/constants/collections.ts";

/** A replicated document of any collection. */
export type WireDocument = Readonly<Record<string, unknown>> & { readonly id: string };

/** Opaque to terminals: they send back the last one they received. */
export interface Checkpoint {
  readonly updatedAt: string;
  readonly id: string;
}

export interface PullPage {
  readonly documents: readonly WireDocument[];
  readonly checkpoint: Checkpoint | null;
}

export interface PushRow {
  readonly newDocumentState: WireDocument;
  /** Absent for a document that the terminal created and has never seen on the server. */
  readonly assumedMasterState?: WireDocument;
}

export interface Rejection {
  readonly id: string;
  readonly code: string;
  readonly reason: string;
}

export interface PushAnswer {
  readonly conflicts: readonly WireDocument[];
  readonly rejected: readonly Rejection[];
}

export type StreamEvent =
  | { readonly type: "heartbeat" | "print" | "alerts" }
  | { readonly type: "resync"; readonly reason: string }
  | (PullPage & { readonly collection: CollectionName });
