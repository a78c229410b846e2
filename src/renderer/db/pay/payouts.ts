import { map, type Observable } from "rxjs";
import { isLivePayout } from "#shared/business/pay/payout-ledger.ts";
import type { DesignerPayment } from "#shared/collections/designer-payment/designer-payment.schema.ts";
import { type BusinessDate, businessDateInZone } from "#shared/utils/business-date.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { type Branch, keptForSession } from "#ui/db/branch-reads.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { type DayRange, instantBounds, isWithinBounds } from "#ui/db/workshop/garment-rows.ts";

export interface PayoutEntry {
  /** The payout's id, by which a screen recognises the entries that have not changed. */
  readonly id: string;
  readonly payout: DesignerPayment;
  readonly voided: boolean;
  /** The day on which it was written, when that is not the day on which it was paid. */
  readonly recordedOn?: BusinessDate;
}

/** Oldest first, voided ones included. */
export const branchPayoutDocuments$ = keptForSession(
  (database, { brandId, storeId }) =>
    database.designer_payments.find({
      selector: { brandId, storeId },
      index: ["brandId", "storeId", "paidAt"],
      sort: { paidAt: "asc" },
    }).$,
);

interface HistoryInput extends Branch {
  readonly zone: TradingZone;
  readonly range?: DayRange | undefined;
  readonly designerId?: string | undefined;
}

/** Newest first, voided ones included. */
export function branchPayouts$(
  database: TillDatabase,
  { zone, range, designerId, ...branch }: HistoryInput,
): Observable<PayoutEntry[]> {
  const bounds = range && instantBounds(range, zone);
  const isWanted = (payout: DesignerPayment) =>
    (!designerId || payout.designerId === designerId) && (!bounds || isWithinBounds(payout.paidAt, bounds));
  return branchPayoutDocuments$(database, branch).pipe(
    map((payouts) =>
      payouts
        .filter(isWanted)
        .reverse()
        .map((payout) => entryOf(payout, zone)),
    ),
  );
}

function entryOf(payout: DesignerPayment, zone: TradingZone): PayoutEntry {
  const entry = { id: payout.id, payout, voided: !isLivePayout(payout) };
  // Saves most rows two time zone conversions, which are slow.
  if (payout.createdAt === payout.paidAt) return entry;
  const recordedOn = businessDateInZone(payout.createdAt, zone);
  return recordedOn === businessDateInZone(payout.paidAt, zone) ? entry : { ...entry, recordedOn };
}
