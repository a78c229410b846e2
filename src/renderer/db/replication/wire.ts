import { invoke } from "#bridge/page/client.ts";
import type { PullPage, PushAnswer, SyncCheckpoint, WireDocument } from "#bridge/sync.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { appError } from "#shared/errors.ts";
import { isRecord, textOf } from "#shared/utils/unknown-values.ts";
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
  const hasFiles = isRecord(_attachments) && Object.values(_attachments).every(isRecord);
  return { state, files: hasFiles ? (_attachments as Readonly<Record<string, WireFile>>) : undefined };
}

/**
 * Checks a page from head office before anything of it is stored. The host would refuse every later pull with a
 * checkpoint of another form.
 */
export function assertPullPage(collection: CollectionName, { documents, checkpoint }: PullPage): void {
  const isCheckpoint =
    checkpoint === null || (isRecord(checkpoint) && Boolean(textOf(checkpoint.updatedAt) && textOf(checkpoint.id)));
  if (Array.isArray(documents) && isCheckpoint) return;
  throw appError("INTERNAL_ERROR", `Head office sent a page of ${collection} without documents or checkpoint.`);
}
