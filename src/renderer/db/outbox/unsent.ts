import type { CollectionName } from "#shared/constants/collections.ts";
import { devicePushable } from "#shared/registry/device-pushable.ts";
import { isLocalCollection, type AnyCollectionName } from "#shared/registry/schemas.ts";
import { instantAfter, versionOf } from "#ui/db/merge/merge.ts";
import type { State } from "#ui/db/merge/state.ts";
import type { StoredRecord } from "#ui/db/store/port.ts";
import { notesOf } from "#ui/db/store/record.ts";

/**
 * What the store notes beside an outbox row: all that is needed to send the document and to merge it. A document without
 * a row is itself the state that head office holds, so nothing is kept twice.
 */
export interface Unsent {
  /** Counts the writes since the row was made; 0 for a document that is offered again though nobody wrote it. */
  readonly edits: number;
  /** What head office held before the first of them. Absent: it has never had the document. */
  readonly base?: State | undefined;
  /** `base` is only where the writes of this terminal began: what head office holds isn't known. */
  readonly isGuess?: boolean | undefined;
  /** The write that was last sent and isn't answered. Head office may have it or not. */
  readonly sentEdit?: number | undefined;
  /** The state of that write, once the document has moved on. */
  readonly sent?: State | undefined;
  /** The last state of a document that was removed here. */
  readonly removed?: State | undefined;
}

/** What the store notes beside a document. */
export interface DocumentNotes {
  /** The document isn't what head office holds: the version that it has, 0 where it has none. */
  readonly known?: number;
  /** Put back from a backup that was made before the last writes were sent: what head office held before them. */
  readonly heldBefore?: State;
  /** What the wire says of the files that belong to the document. */
  readonly attachments?: Readonly<Record<string, unknown>>;
}

export const unsentOf = (row: StoredRecord | undefined) => notesOf(row) as Unsent | undefined;
export const documentNotesOf = (record: StoredRecord | undefined): DocumentNotes | undefined => notesOf(record);

/** Whether the terminal sends its own writes of a collection. Only these have outbox rows. */
export const isPushed = (collection: AnyCollectionName): collection is CollectionName =>
  !isLocalCollection(collection) && devicePushable(collection);

/** The state that is sent next or was sent last. */
export const sentState = ({ edits, sentEdit, sent }: Unsent, current: State | undefined): State | undefined =>
  sentEdit === undefined ? undefined : sentEdit === edits ? current : sent;

/** The notes after one more write; none when head office needs to hear nothing of the document. */
export function afterEdit(
  unsent: Unsent | undefined,
  before: State | undefined,
  after: State | undefined,
  { known, heldBefore }: DocumentNotes = {},
): Unsent | undefined {
  const previous = unsent?.edits
    ? unsent
    : { ...unsent, edits: 0, base: heldBefore ?? before, isGuess: !!(unsent || heldBefore) || known !== undefined };
  const current = before ?? previous.removed;
  const sent = sentState(previous, current);
  const { edits, base, isGuess, sentEdit } = previous;
  if (!after && !base && !sent) return undefined;
  return { edits: edits + 1, base, isGuess, sentEdit, sent, removed: after ? undefined : before && removalOf(before) };
}

const removalOf = (state: State): State => ({
  ...state,
  _deleted: true,
  updatedAt: instantAfter(state.updatedAt ?? ""),
  version: versionOf(state) + 1,
});
