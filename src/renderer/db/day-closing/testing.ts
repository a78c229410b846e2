/*
 * Gives tests a close whose sending has failed, by rewriting its sync row in one transaction.
 */
import { syncStateId } from "#shared/collections/sync-state/sync-state.schema.ts";
import type { ErrorCode } from "#shared/errors.ts";
import { putRow } from "#ui/db/outbox/outbox-hook.ts";
import { unsentOf } from "#ui/db/outbox/unsent.ts";
import { documentOf } from "#ui/db/store/record.ts";
import { getRecord } from "#ui/db/store/requests.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Marks the close's waiting write as refused by head office. */
export const refuseClosing = (database: TillDatabase, { id }: { readonly id: string }, failureCode: ErrorCode) =>
  database.change(["sync_state"], function* (scope) {
    const record = yield* getRecord("sync_state", syncStateId("day_closings", id));
    if (!record) throw new Error("Nothing waits to be sent.");
    const row = documentOf(record);
    // Spreading the row first keeps its other fields, so a test differs from the waiting state in
    // status and failure code only. The close must have been filed beforehand.
    yield* putRow(scope, row, { ...row, status: "failed", failureCode } as never, unsentOf(record));
  });
