import type { FbrVerdict } from "#bridge/contract.ts";
import { nextFiscalAction } from "#shared/business/fiscal/fiscal-standing.ts";
import type { FiscalAttempt } from "#shared/collections/fiscal-invoice/fiscal-invoice.blocks.ts";
import type { FiscalInvoice } from "#shared/collections/fiscal-invoice/fiscal-invoice.schema.ts";
import { patchWithAudit } from "#ui/db/audit.ts";
import { asUserId } from "#ui/db/ids.ts";
import { instantOfNewest } from "#ui/db/newest-entry.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/**
 * Marks a record as "may have arrived", before it is posted. Returns `undefined` when its newest state is not due, so of
 * two senders only one gets it.
 */
export const claimRecord = (database: TillDatabase, recordId: string): Promise<FiscalInvoice | undefined> =>
  appendFiscalAttempt(database, recordId, { outcome: "unknown" }, (record) => nextFiscalAction(record) === "send");

export const storeVerdict = (database: TillDatabase, recordId: string, verdict: FbrVerdict): Promise<unknown> =>
  appendFiscalAttempt(database, recordId, verdict);

function appendFiscalAttempt(
  database: TillDatabase,
  recordId: string,
  attempt: Omit<FiscalAttempt, "at" | "channel">,
  applies: (record: FiscalInvoice) => boolean = () => true,
): Promise<FiscalInvoice | undefined> {
  return database.write(["fiscal_invoices"], function* ({ fiscal_invoices }) {
    const record = yield* fiscal_invoices.get(recordId);
    if (!record || !applies(record)) return undefined;
    const attempts = [...record.attempts, { ...attempt, at: nextInstant(record), channel: "ims_local" as const }];
    // The queue runs with nobody signed in.
    const creator = { userId: asUserId(record.createdById ?? ""), name: record.createdByName ?? "" };
    return yield* patchWithAudit(fiscal_invoices, recordId, { attempts }, creator);
  });
}

/** The latest attempt decides a record's status, so a new one must be the latest also when the clock was set back. */
const nextInstant = ({ attempts }: FiscalInvoice): string => instantOfNewest(attempts.map(({ at }) => at));
