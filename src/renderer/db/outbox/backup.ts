import type { AnyCollectionName } from "#shared/registry/schemas.ts";
import type { State } from "#ui/db/merge/state.ts";
import { type DocumentNotes, documentNotesOf, isPushed, unsentOf } from "#ui/db/outbox/unsent.ts";
import { rowRange } from "#ui/db/replication/holdings.ts";
import type { Steps } from "#ui/db/store/port.ts";
import { documentOf, type PlainDocument } from "#ui/db/store/record.ts";
import { readRecords } from "#ui/db/store/requests.ts";

/** A document as a backup keeps it, and as `restore` takes it back. */
export type BackedUp = PlainDocument & { readonly _meta?: DocumentNotes };

/**
 * All documents of a collection, for a backup. Beside one with an unsent write stands what head office held before it:
 * without that, the first pull after a restore would take the write for an old state. Also reads `sync_state`.
 */
export function* readForBackup(collection: AnyCollectionName): Steps<readonly BackedUp[]> {
  const rows = isPushed(collection) ? yield* readRecords("sync_state", { range: rowRange(collection) }) : [];
  const bases = new Map<unknown, State | undefined>(rows.map((row) => [row["documentId"], unsentOf(row)?.base]));
  return (yield* readRecords(collection)).map((record) => {
    const heldBefore = bases.get(record.id) ?? documentNotesOf(record)?.heldBefore;
    return heldBefore ? { ...documentOf(record), _meta: { heldBefore } } : documentOf(record);
  });
}
