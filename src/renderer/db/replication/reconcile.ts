import { refusalRecord, wasDeadLettered } from "#shared/collections/sync-state/dead-letters.ts";
import type { SyncState } from "#shared/collections/sync-state/sync-state.schema.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import type { AppError } from "#shared/errors.ts";
import { mergeConflictingDocuments, versionOf } from "#ui/db/merge/merge.ts";
import { isTheSameState, sameDocumentContent, type State } from "#ui/db/merge/state.ts";
import { waitingRow } from "#ui/db/outbox/outbox-hook.ts";
import { type DocumentNotes, sentState, type Unsent } from "#ui/db/outbox/unsent.ts";
import { sameJson } from "#ui/db/store/plain.ts";

/** All that this terminal holds of one document. */
export interface Holding {
  readonly document?: State | undefined;
  readonly notes?: DocumentNotes | undefined;
  readonly row?: SyncState | undefined;
  readonly unsent?: Unsent | undefined;
}

interface Rules {
  readonly collection: CollectionName;
  /** Whatever version is held may be wrong: head office is asked for everything anew. */
  readonly isAnew?: boolean;
  readonly validate: (document: State) => AppError | undefined;
}

/**
 * What is held after head office has shown its state of the document, or nothing when that changes nothing. Without an
 * unsent write head office's state is taken whole; only with one are the two merged.
 */
export function receive(held: Holding, master: State, rules: Rules): Holding | undefined {
  const { document, notes, row, unsent } = held;
  if (!row || !unsent) {
    if (!document && master._deleted) return undefined;
    if (document && isTheSameState(master, notes?.heldBefore)) {
      // Nothing has happened to it at head office since the backup, so the write in it was never sent.
      return { document, row: waitingRow(rules.collection, document.id), unsent: { edits: 1, base: master } };
    }
    const known = notes?.known ?? (document && versionOf(document));
    if (!rules.isAnew && known !== undefined && versionOf(master) < known) return undefined;
    const isInDoubt = notes?.known !== undefined || notes?.heldBefore !== undefined;
    return document && !isInDoubt && sameJson(document, master) ? undefined : settled(master, notes);
  }

  const { base, isGuess } = unsent;
  if (base && !isGuess) {
    const isOlder = !rules.isAnew && versionOf(master) < versionOf(base);
    if (isOlder || isTheSameState(master, base)) return undefined;
  }

  const isRefused = wasDeadLettered(row.failureCode);
  const current = document ?? unsent.removed;
  // A refused write stays listed until a person has seen it, whatever becomes of the document.
  const resolved = () =>
    isRefused
      ? { ...settled(master, notes), row, unsent: { edits: unsent.edits, base: master } }
      : settled(master, notes);
  if (!current || master._deleted || unsent.edits === 0) return resolved();

  const sent = sentState(unsent, current);
  if (isTheSameState(master, sent)) return accepted(held);

  // A guessed base, as after a restore, can be far behind head office. What differs there is then no sign of a later edit:
  // it may even be this till's own write from before the restore.
  const ancestor = ancestorOf(base, sent, master);
  const merged = mergeConflictingDocuments(rules.collection, master, current, ancestor, { forkWins: isGuess });
  if (sameDocumentContent(merged, master)) return resolved();
  const next = { edits: unsent.edits + 1, base: master };
  if (merged._deleted) return { row, notes, unsent: { ...next, removed: merged } };
  const refusal = rules.validate(merged);
  if (refusal) return { document, notes, row: refusedRow(row, refusal.code, refusal.message), unsent: next };
  return { document: merged, notes, row, unsent: next };
}

/** What is held once head office has taken the state that was last sent. An earlier mark of failure goes with it. */
export function accepted({ document, notes, row, unsent }: Holding): Holding {
  if (!row || !unsent) return { document, notes, row, unsent };
  if (unsent.sentEdit === unsent.edits) return settled(document ?? (unsent.removed as State), notes);
  const { failureCode: _code, failureReason: _reason, ...waiting } = row;
  const { edits, removed } = unsent;
  const base = sentState(unsent, document ?? removed);
  return {
    document,
    notes,
    row: { ...waiting, status: "pending" },
    unsent: { edits, removed, base: base?._deleted ? undefined : base },
  };
}

/** What is held once head office has refused the state that was last sent; a later write is still to be judged. */
export function refused(held: Holding, code: string, reason: string): Holding {
  const { row, unsent } = held;
  if (!row || !unsent) return held;
  const next = { ...unsent, sentEdit: undefined, sent: undefined };
  return unsent.sentEdit === unsent.edits
    ? { ...held, row: refusedRow(row, code, reason), unsent: next }
    : { ...held, unsent: next };
}

const refusedRow = (row: SyncState, code: string, reason: string): SyncState => ({
  ...row,
  status: "failed",
  attempts: row.attempts + 1,
  updatedAt: new Date().toISOString(),
  ...refusalRecord(code, reason),
});

/** Head office and this terminal agree. */
const settled = (master: State, notes: DocumentNotes | undefined): Holding => ({
  document: master._deleted ? undefined : master,
  notes: notes?.attachments && { attachments: notes.attachments },
});

/**
 * The state that both sides came from. Of a write whose answer was lost nobody can say whether head office had it; but
 * where its value shows there, the terminal's later value was written knowing it.
 */
function ancestorOf(base: State | undefined, sent: State | undefined, master: State): State | undefined {
  if (!sent || !base) return base ?? sent;
  const ancestor: Record<string, unknown> = { ...base };
  for (const field of Object.keys({ ...base, ...sent })) {
    if (sameJson(master[field], sent[field])) ancestor[field] = sent[field];
  }
  return ancestor as State;
}
