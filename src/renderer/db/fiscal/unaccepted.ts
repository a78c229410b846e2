import { combineLatest, interval, map, type Observable, startWith } from "rxjs";
import { fiscalStatus, isFiscalAlarm } from "#shared/business/fiscal/fiscal-standing.ts";
import type { FiscalInvoice } from "#shared/collections/fiscal-invoice/fiscal-invoice.schema.ts";
import { compareInstants } from "#shared/utils/instants.ts";
import { type Branch, keptForSession } from "#ui/db/branch-reads.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import { projection } from "#ui/db/projection.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

const OVERDUE_TICK_MS = 60_000;

/** One till of one branch. */
export interface FiscalScope extends Branch {
  readonly deviceId: string;
  /** The ids that the till had before it was paired again. */
  readonly formerDeviceIds?: readonly string[] | undefined;
}

export const isOwnRecord = (scope: FiscalScope, { brandId, storeId, deviceId }: FiscalInvoice): boolean =>
  brandId === scope.brandId &&
  storeId === scope.storeId &&
  (deviceId === scope.deviceId || scope.formerDeviceIds?.includes(deviceId) === true);

/** The till's records that the FBR has not accepted, however old they are. The oldest come first. */
export const unacceptedRecords$ = (database: TillDatabase, scope: FiscalScope): Observable<readonly FiscalInvoice[]> =>
  unacceptedAtBranch$(database, scope).pipe(
    map((records) =>
      [...records.values()]
        .filter((record) => isOwnRecord(scope, record))
        .sort((a, b) => compareInstants(a.issuedAt, b.issuedAt)),
    ),
  );

/** No index tells these records from the others, so all are read once, and the change feed keeps the few that matter. */
const unacceptedAtBranch$ = keptForSession((database, { brandId, storeId }) =>
  projection(database, "fiscal_invoices", (record) =>
    record.brandId === brandId && record.storeId === storeId && fiscalStatus(record) !== "accepted"
      ? record
      : undefined,
  ),
);

export interface OverdueRecord extends Pick<FiscalInvoice, "id" | "invoiceNumber"> {
  readonly waitedMinutes: number;
}

/** Also emits every minute, because a record becomes overdue without any write. */
export const overdueRecords$ = (database: TillDatabase, scope: FiscalScope): Observable<readonly OverdueRecord[]> =>
  combineLatest([unacceptedRecords$(database, scope), interval(OVERDUE_TICK_MS).pipe(startWith(0))]).pipe(
    map(([records]) => {
      const now = nowAsDateString();
      return records
        .filter((record) => isFiscalAlarm(record, now))
        .map(({ id, invoiceNumber, issuedAt }) => ({
          id,
          invoiceNumber,
          waitedMinutes: Math.floor((Date.parse(now) - Date.parse(issuedAt)) / 60_000),
        }));
    }),
  );
