import { CONTESTED, failureRecord, wasDeadLettered } from "#shared/collections/sync-state/dead-letters.ts";
import type { SyncState } from "#shared/collections/sync-state/sync-state.schema.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { type AppError, isKnownErrorCode, retryabilityOf } from "#shared/errors.ts";
import { currentInstant } from "#shared/utils/current-time.ts";
import { type ClothChanges, clothChanges } from "#ui/db/merge/amendments.ts";
import { versionOf } from "#ui/db/merge/merge.ts";
import { isTheSameState, sameDocumentContent, type State } from "#ui/db/merge/state.ts";
import { mergeOnGuessedBase, mergeUnsent } from "#ui/db/merge/unanswered.ts";
import { waitingRow } from "#ui/db/outbox/outbox-hook.ts";
import { type DocumentNotes, sentState, type Unsent } from "#ui/db/outbox/unsent.ts";
import { plainCopy, sameJson } from "#ui/db/store/plain.ts";

/** Everything that the till stores about one document. */
export interface LocalRecord {
  readonly document?: State | undefined;
  readonly notes?: DocumentNotes | undefined;
  readonly row?: SyncState | undefined;
  readonly unsent?: Unsent | undefined;
}

interface UnsentRecord extends LocalRecord {
  readonly row: SyncState;
  readonly unsent: Unsent;
}

export interface ReceiveResult extends LocalRecord {
  /** The caller writes them to the stock. */
  readonly cloth?: ClothChanges;
}

interface Rules {
  readonly collection: CollectionName;
  readonly validate: (document: State) => AppError | undefined;
}

/** Whether the state has a lower version than the one that the till last had from head office. */
export function isOlder({ document, notes, row, unsent }: LocalRecord, master: State): boolean {
  const known = row && unsent ? !unsent.isGuess && unsent.base : document;
  const version = notes?.known ?? (known ? versionOf(known) : undefined);
  return version !== undefined && versionOf(master) < version;
}

/**
 * Returns the local record after head office's state of the document has arrived, or `undefined` if nothing changes. Head
 * office's state replaces the local one, whatever its version, unless there is an unsent write: then the two are merged.
 */
export function receive(local: LocalRecord, master: State, rules: Rules): ReceiveResult | undefined {
  const { document, row, unsent } = local;
  if (document && isUnchangedSinceBackup(local, master)) {
    // So the last write in the backup was never sent.
    const edits = (unsent?.edits ?? 0) + 1;
    return { document, row: row ?? waitingRow(rules.collection, document.id), unsent: { edits, base: master } };
  }
  return row && unsent ? mergeWithUnsent({ ...local, row, unsent }, master, rules) : replaceSynced(local, master);
}

/** Whether a restored document is at head office still as it was before the backup's unsent writes. */
function isUnchangedSinceBackup({ notes, unsent }: LocalRecord, master: State): boolean {
  const isBaseKnown = unsent?.edits && !unsent.isGuess;
  return !isBaseKnown && [notes?.heldBefore, notes?.sentBefore].some((state) => isTheSameState(master, state));
}

/** For a document without an unsent write. */
function replaceSynced({ document, notes }: LocalRecord, master: State): LocalRecord | undefined {
  if (!document && master._deleted) return undefined;
  const isInDoubt = [notes?.known, notes?.heldBefore, notes?.sentBefore].some((note) => note !== undefined);
  return document && !isInDoubt && sameJson(document, master) ? undefined : settled(master, notes);
}

function mergeWithUnsent(local: UnsentRecord, master: State, rules: Rules): ReceiveResult | undefined {
  const { document, notes, row, unsent } = local;
  const { base, isGuess } = unsent;
  if (!isGuess && isTheSameState(master, base)) return undefined;

  const current = document ?? unsent.removed;
  if (!current || master._deleted || unsent.edits === 0) return withoutWrite(local, master);
  const sent = sentState(unsent, current);
  if (isTheSameState(master, sent)) return accepted(local);

  const merge = (isGuess ? mergeOnGuessedBase : mergeUnsent)(rules.collection, { master, current, base, sent });
  const { merged, ancestor } = merge;
  const isRefused = wasDeadLettered(row.failureCode);
  const isContested = unsent.isContested || merge.isContested || undefined;
  const dropped = rules.collection === "order_details" &&
    ancestor &&
    !isRefused && { cloth: clothChanges(master, current, ancestor, merged) };
  if (sameDocumentContent(merged, master)) {
    return {
      ...(isContested && !isRefused ? contested(master, notes, row, unsent) : withoutWrite(local, master)),
      ...dropped,
    };
  }
  const next = { edits: unsent.edits + 1, base: master, isContested };
  if (merged._deleted) return { row, notes, unsent: { ...next, removed: merged } };
  const refusal = rules.validate(merged);
  if (refusal) {
    // The document stays unmerged. With `master` as its base, the next write would replace the other side's changes.
    const unmerged = { ...next, base: ancestor, isGuess };
    const known = { ...lasting(notes), known: versionOf(master) };
    return {
      document,
      notes: known,
      row: failedRow(row, failureRecord(refusal.code, refusal.message, true)),
      unsent: unmerged,
    };
  }
  return { document: merged, notes: lasting(notes), row, unsent: next, ...dropped };
}

/** Nothing is left of the local write. A refused one stays listed until a person dismisses it. */
function withoutWrite({ notes, row, unsent }: UnsentRecord, master: State): LocalRecord {
  if (!wasDeadLettered(row.failureCode)) return settled(master, notes);
  const { edits, isContested } = unsent;
  return { ...settled(master, notes), row, unsent: { edits, base: master, isContested } };
}

/** Returns the local record after head office has accepted the state that was sent. Clears any earlier failure. */
export function accepted({ document, notes, row, unsent }: LocalRecord): LocalRecord {
  if (!row || !unsent) return { document, notes, row, unsent };
  if (unsent.sentEdit === unsent.edits) {
    const master = (document ?? unsent.removed) as State;
    return unsent.isContested ? contested(master, notes, row, unsent) : settled(master, notes);
  }
  const { failureCode: _code, failureReason: _reason, ...waiting } = row;
  const { edits, removed, isContested } = unsent;
  const base = sentState(unsent, document ?? removed);
  return {
    document,
    notes: lasting(notes),
    row: { ...waiting, status: "pending" },
    unsent: { edits, removed, isContested, base: base?._deleted ? undefined : base },
  };
}

/**
 * Returns the local record after head office has refused the state that was sent, for good or for now. A later local write
 * is still sent.
 */
export function refused(local: LocalRecord, code: string, reason: string, isFinal: boolean): LocalRecord {
  const { row, unsent } = local;
  if (!row || !unsent) return local;
  // After a timeout, head office may have the write all the same.
  const mayHaveIt = isKnownErrorCode(code) && retryabilityOf(code) === "indeterminate";
  const next = mayHaveIt ? unsent : { ...unsent, sentEdit: undefined, sent: undefined };
  return unsent.sentEdit === unsent.edits
    ? { ...local, row: failedRow(row, failureRecord(code, reason, isFinal)), unsent: next }
    : { ...local, unsent: next };
}

/** Returns the outbox row after one more push has failed. */
export const failedRow = (row: SyncState, failure: ReturnType<typeof failureRecord>): SyncState =>
  plainCopy({
    ...row,
    ...failure,
    status: "failed",
    attempts: row.attempts + 1,
    updatedAt: currentInstant(),
  }) as SyncState;

/** The local record of a document that is the same here and at head office. */
const settled = (master: State, notes: DocumentNotes | undefined): LocalRecord => ({
  document: master._deleted ? undefined : master,
  notes: lasting(notes),
});

/** All other notes only matter until the next state from head office. */
const lasting = (notes: DocumentNotes | undefined): DocumentNotes | undefined =>
  notes?.attachments && { attachments: notes.attachments };

/** Synced, but the merge lost one of two amendments. It is listed like a refusal until a person dismisses it. */
const contested = (
  master: State,
  notes: DocumentNotes | undefined,
  row: SyncState,
  { edits }: Unsent,
): LocalRecord => ({
  ...settled(master, notes),
  row: failedRow(row, CONTESTED),
  unsent: { edits, base: master, isContested: true },
});
