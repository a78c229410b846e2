import type { ClosingStanding, HeldClosing } from "#shared/business/day-closing/closing-rules.ts";
import type { DayClosing } from "#shared/collections/day-closing/day-closing.schema.ts";
import { wasDeadLettered } from "#shared/collections/sync-state/dead-letters.ts";
import { type SyncState, syncStateId } from "#shared/collections/sync-state/sync-state.schema.ts";
import { documentNotesOf, unsentOf } from "#ui/db/outbox/unsent.ts";
import type { Steps, StoredRecord } from "#ui/db/store/port.ts";
import { documentOf } from "#ui/db/store/record.ts";
import { getRecords } from "#ui/db/store/requests.ts";

/** A step for a transaction over `day_closings` and `sync_state`. */
export function* withStandings(closings: readonly DayClosing[]): Steps<HeldClosing[]> {
  const ids = closings.map(({ id }) => id);
  const rowIds = ids.map((id) => syncStateId("day_closings", id));
  const records = yield* getRecords("day_closings", ids);
  const rows = yield* getRecords("sync_state", rowIds);
  return closings.map((closing, index) => ({ closing, standing: standingOf(records[index], rows[index]) }));
}

function standingOf(record: StoredRecord | undefined, row: StoredRecord | undefined): ClosingStanding {
  // Dismissing a refusal removes its row, and notes on the document that head office has no version of it.
  if (!row) return documentNotesOf(record)?.known === 0 ? "refused" : "accepted";
  // With a base, the row is about a correction of a close that head office has.
  if (unsentOf(row)?.base) return "accepted";
  const { failureCode } = documentOf(row) as unknown as SyncState;
  if (!wasDeadLettered(failureCode)) return "waiting";
  return failureCode === "DUPLICATE" ? "duplicate" : "refused";
}
