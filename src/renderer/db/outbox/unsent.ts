import type { CollectionName } from "#shared/constants/collections.ts";
import { devicePushable } from "#shared/registry/device-pushable.ts";
import { isLocalCollection, type AnyCollectionName } from "#shared/registry/schemas.ts";
import { instantAfter, versionOf } from "#ui/db/merge/merge.ts";
import type { State } from "#ui/db/merge/state.ts";
import type { StoredRecord } from "#ui/db/store/port.ts";
import { notesOf } from "#ui/db/store/record.ts";

/**
 * The notes stored with an outbox row: everything needed to send and merge the document. A document without a row is
 * the same as at head office, so it needs no second copy.
 */
export interface Unsent {
  /**
   * The number of local writes since the row was created. 0 for an unchanged document that is sent because head office
   * lacks it.
   */
  readonly edits: number;
  /** Head office's state before the first of those writes. Absent for a new document. */
  readonly base?: State | undefined;
  /** `base` is only the local state before the first write; head office's state is unknown. */
  readonly isGuess?: boolean | undefined;
  /** The number of the write that was sent and not answered yet. Head office may or may not have it. */
  readonly sentEdit?: number | undefined;
  /** The state that was sent, kept only when the document has been edited since. */
  readonly sent?: State | undefined;
  /** The last state of a document that was removed here. */
  readonly removed?: State | undefined;
  /** The garment of a design or spell that was withdrawn here when head office refused it, so that it can be named. */
  readonly withdrawnFrom?: string | undefined;
  /** A merge had to choose between two amendments. Once the result is at head office, the row is listed for a person. */
  readonly isContested?: boolean | undefined;
}

/** The notes stored with a document. All but `attachments` are removed when head office's state arrives. */
export interface DocumentNotes {
  /** Set when the local document differs from head office's: head office's version, or 0 if it has none. */
  readonly known?: number;
  /** Set on a restored document that had unsent writes at the time of the backup: head office's state before them. */
  readonly heldBefore?: State;
  /** Set likewise, if an earlier one of those writes had been sent without an answer: head office may have this state. */
  readonly sentBefore?: State;
  /** The metadata of the document's attached files. */
  readonly attachments?: Readonly<Record<string, unknown>>;
}

/** What is stored about a document besides its content. Without `unsent` it has no outbox row. */
interface StoredNotes {
  readonly notes?: DocumentNotes | undefined;
  readonly unsent?: Unsent | undefined;
}

export const unsentOf = (row: StoredRecord | undefined) => notesOf(row) as Unsent | undefined;
export const documentNotesOf = (record: StoredRecord | undefined): DocumentNotes | undefined => notesOf(record);

/** Whether the till pushes its writes of this collection. Only these collections have outbox rows. */
export const isPushed = (collection: AnyCollectionName): collection is CollectionName =>
  !isLocalCollection(collection) && devicePushable(collection);

/**
 * Does head office have this document, in whatever state? Whoever needs to know asks here, and reads no notes.
 * - "yes": also while a change of it waits, or was refused.
 * - "no": it has never been sent, or was refused as a whole. Dismissing the refusal or editing it again changes nothing.
 * - "maybe": it was sent and not answered yet, or only with a timeout, or edited right after a restore. The next answer
 *   tells.
 *
 * What a restore brings back counts as "yes" until the first pull has found what head office lacks.
 */
export function headOfficeHas({ notes = {}, unsent }: StoredNotes): "yes" | "no" | "maybe" {
  if (!unsent) return notes.known === 0 ? "no" : "yes";
  if (notes.known || (unsent.base && !unsent.isGuess)) return "yes";
  const signs = [unsent.base, unsent.sentEdit, notes.heldBefore, notes.sentBefore];
  return signs.some((sign) => sign !== undefined) ? "maybe" : "no";
}

/** The state that was sent and not answered yet, if any. */
export const sentState = ({ edits, sentEdit, sent }: Unsent, current: State | undefined): State | undefined =>
  sentEdit === undefined ? undefined : sentEdit === edits ? current : sent;

/** Returns the notes after one more write, or `undefined` if nothing is left to send. */
export function afterEdit(
  unsent: Unsent | undefined,
  before: State | undefined,
  after: State | undefined,
  notes: DocumentNotes = {},
): Unsent | undefined {
  // Only this till has the document, so it is sent like a new one.
  if (!unsent && headOfficeHas({ notes }) === "no") return after && { edits: 1 };
  const { known, heldBefore, sentBefore } = notes;
  const isInDoubt = unsent !== undefined || known !== undefined || heldBefore !== undefined || sentBefore !== undefined;
  const previous = unsent?.edits ? unsent : { ...unsent, edits: 0, base: before, isGuess: isInDoubt };
  const current = before ?? previous.removed;
  const sent = sentState(previous, current);
  const { edits, base, isGuess, sentEdit, isContested } = previous;
  if (!after && !base && !sent) return undefined;
  return {
    edits: edits + 1,
    base,
    isGuess,
    sentEdit,
    sent,
    isContested,
    removed: after ? undefined : before && removalOf(before),
  };
}

const removalOf = (state: State): State => ({
  ...state,
  _deleted: true,
  updatedAt: instantAfter(state.updatedAt ?? ""),
  version: versionOf(state) + 1,
});
