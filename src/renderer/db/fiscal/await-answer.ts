import { combineLatest, filter, firstValueFrom, of, timeout } from "rxjs";
import type { FiscalInvoice } from "#shared/collections/fiscal-invoice/fiscal-invoice.schema.ts";
import { currentTime } from "#shared/utils/current-time.ts";
import { compareInstants } from "#shared/utils/instants.ts";
import { imsDownSince$ } from "#ui/db/fiscal/health.ts";
import { logFiscalFailure } from "#ui/db/fiscal/log-failure.ts";
import { findOrderRecords } from "#ui/db/fiscal/records.ts";
import { surelyCurrent } from "#ui/db/replication/pull-state.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** How long after its issue a receipt waits for the FBR's number. */
export const FISCAL_ANSWER_WAIT_MS = 5000;

/**
 * Call it before reading an order for its receipt. Resolves when the fiscal program has responded to this till's newest
 * record of the order, is known to be down, or the wait has timed out. Resolves at once if there is no record, or
 * while the queue sends none. Never rejects.
 */
export async function awaitFiscalAnswer(
  database: TillDatabase,
  { brandId, orderId, deviceId }: { readonly brandId: string; readonly orderId: string; readonly deviceId?: string },
): Promise<void> {
  try {
    const newest = (await findOrderRecords(database, brandId, orderId))
      .filter((record) => record.deviceId === deviceId)
      .sort((a, b) => compareInstants(a.issuedAt, b.issuedAt))
      .at(-1);
    if (!newest) return;
    // Setting the clock back must not lengthen the wait.
    const waitMs = FISCAL_ANSWER_WAIT_MS - Math.max(0, currentTime() - Date.parse(newest.issuedAt));
    if (waitMs <= 0 || (await surelyCurrent(database, newest, "fiscal_invoices", [newest])).length === 0) return;
    const settled$ = combineLatest([database.fiscal_invoices.get$(newest.id), imsDownSince$]).pipe(
      filter(([record, downSince]) => !record || isAnswered(record) || downSince !== undefined),
      timeout({ first: waitMs, with: () => of(undefined) }),
    );
    await firstValueFrom(settled$, { defaultValue: undefined });
  } catch (error) {
    logFiscalFailure("could not wait for the fiscal answer", error, { orderId });
  }
}

/** A claim is an "unknown" attempt too, but unlike an answer it has no message. */
const isAnswered = ({ attempts }: FiscalInvoice): boolean =>
  attempts.some(({ outcome, message }) => outcome !== "unknown" || message !== undefined);
