/*
 * Lists one till's fiscal records of the last seven days and derives from them, live, those that
 * are overdue. The overdue list is worked out anew when the query emits and on a minute tick, and
 * both go through the same filter.
 */
import { combineLatest, interval, map, type Observable, startWith } from "rxjs";
import { isFiscalOverdue } from "#shared/business/fiscal/fiscal-standing.ts";
import type { FiscalInvoice } from "#shared/collections/fiscal-invoice/fiscal-invoice.schema.ts";
import { DAY_MS } from "#shared/constants/durations.ts";
import { currentTime } from "#shared/utils/current-time.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

const FISCAL_RECONCILE_LOOKBACK_DAYS = 7;
const OVERDUE_TICK_MS = 60_000;

/** One till of one branch. */
export interface FiscalScope extends Branch {
  readonly deviceId: string;
}

/** The till's records of the last days, the oldest first. Older ones are head office's to look into. */
export function recentRecords(database: TillDatabase, { brandId, storeId, deviceId }: FiscalScope) {
  // Fixed when the query is built. ISO strings in UTC sort like the times they stand for, so
  // `$gte` can compare them as text.
  const since = new Date(currentTime() - FISCAL_RECONCILE_LOOKBACK_DAYS * DAY_MS).toISOString();
  // The index covers branch and time; `deviceId` is not part of it and narrows the result further.
  return database.fiscal_invoices.find({
    selector: { brandId, storeId, deviceId, issuedAt: { $gte: since } },
    index: ["brandId", "storeId", "issuedAt"],
    sort: { issuedAt: "asc" },
  });
}

export interface OverdueRecord extends Pick<FiscalInvoice, "id" | "invoiceNumber"> {
  /**
   * Whole minutes since issue, rounded down: 90 seconds give 1.
   */
  readonly waitedMinutes: number;
}

/** Also emits every minute, because a record becomes overdue without any write. */
export const overdueRecords$ = (database: TillDatabase, scope: FiscalScope): Observable<readonly OverdueRecord[]> =>
  combineLatest([recentRecords(database, scope).$, interval(OVERDUE_TICK_MS).pipe(startWith(0))]).pipe(
    map(([records]) => {
      // One instant serves both the filter and the waiting time, so the two agree within an
      // emission.
      const now = nowAsDateString();
      return records
        .filter((record) => isFiscalOverdue(record, now))
        .map(({ id, invoiceNumber, issuedAt }) => ({
          id,
          invoiceNumber,
          waitedMinutes: Math.floor((Date.parse(now) - Date.parse(issuedAt)) / 60_000),
        }));
    }),
  );
