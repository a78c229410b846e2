import { invoke } from "#bridge/page/client.ts";
import type { PullPage, PushAnswer, SyncCheckpoint, WireDocument } from "#bridge/sync.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import type { State } from "#ui/db/merge/state.ts";
import type { DocumentNotes } from "#ui/db/outbox/unsent.ts";

export interface PushRow {
  readonly newDocumentState: WireDocument;
  /** Absent for a document that head office has never had. */
  readonly assumedMasterState?: WireDocument;
}

/** Sends requests to head office through the host. */
export interface SyncClient {
  pull(request: {
    readonly collection: CollectionName;
    readonly checkpoint: SyncCheckpoint | null;
    readonly limit: number;
  }): Promise<PullPage>;
  push(request: { readonly collection: CollectionName; readonly rows: PushRow[] }): Promise<PushAnswer>;
}

export const HOST_SYNC_CLIENT: SyncClient = {
  pull: (request) => invoke("sync:pull", request),
  push: (request) => invoke("sync:push", request),
};

/** A file attached to a document, as it is replicated. */
export interface WireFile {
  readonly digest: string;
  readonly length: number;
  readonly type: string;
  /** The content in base64, if it is sent with the document. */
  readonly data?: string;
}

export const toWire = (state: State, { attachments }: DocumentNotes = {}): WireDocument => ({
  ...state,
  _deleted: state._deleted ?? false,
  ...(attachments && { _attachments: attachments }),
});

/** Separates a document from the fields that replication adds to it. */
export function fromWire(document: WireDocument) {
  const { _deleted, _attachments, _id, _meta, _rev, ...content } = document;
  const state = (_deleted === true ? { ...content, _deleted } : content) as State;
  return { state, files: _attachments as Readonly<Record<string, WireFile>> | undefined };
}
