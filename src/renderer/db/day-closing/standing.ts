import type { FiledClosing } from "#shared/business/day-closing/closing-rules.ts";
import type { DayClosing } from "#shared/collections/day-closing/day-closing.schema.ts";
import { wasDeadLettered } from "#shared/collections/sync-state/dead-letters.ts";
import { type SyncState, syncStateId } from "#shared/collections/sync-state/sync-state.schema.ts";
import { documentNotesOf, headOfficeHas, unsentOf } from "#ui/db/outbox/unsent.ts";
import type { Steps, StoredRecord } from "#ui/db/store/port.ts";
import { documentOf } from "#ui/db/store/record.ts";
import { readRecords } from "#ui/db/store/requests.ts";

/** A step for a transaction over `day_closings` and `sync_state`. */
export function* withStandings(closings: readonly DayClosing[]): Steps<FiledClosing[]> {
  const ids = closings.map(({ id }) => id).sort();
  const rowIdOf = (id: string) => syncStateId("day_closings", id);
  const records = yield* readBetween("day_closings", ids);
  const rows = yield* readBetween("sync_state", ids.map(rowIdOf));
  return closings.map((closing) => ({
    closing,
    ...standingOf(records.get(closing.id), rows.get(rowIdOf(closing.id))),
  }));
}

/** By id, from the first to the last: one request for every day since the shop opened, instead of thousands. */
function* readBetween(table: string, sortedIds: readonly string[]): Steps<ReadonlyMap<string, StoredRecord>> {
  const [lower, upper] = [sortedIds[0], sortedIds.at(-1)];
  if (lower === undefined || upper === undefined) return new Map();
  const records = yield* readRecords(table, { range: { lower, upper } });
  return new Map(records.map((record) => [record.id, record]));
}

function standingOf(record: StoredRecord | undefined, row: StoredRecord | undefined): Omit<FiledClosing, "closing"> {
  const notes = documentNotesOf(record);
  const failureCode = row && (documentOf(row) as unknown as SyncState).failureCode;
  // Dismissing a refusal removes its row, and notes on the document that it differs from head office's.
  const isRefused = row ? wasDeadLettered(failureCode) : notes?.known !== undefined;
  if (headOfficeHas({ notes, unsent: unsentOf(row) }) === "yes") {
    return { standing: "accepted", correctionRefused: isRefused };
  }
  const refusal = failureCode === "DUPLICATE" ? "duplicate" : "refused";
  return { standing: isRefused ? refusal : "waiting", correctionRefused: false };
}
