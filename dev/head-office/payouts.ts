import type { Archive } from "#dev/head-office/archive.ts";
import { earnedAtBranch, EarningsTally } from "#shared/business/pay/earnings-tally.ts";
import { composeLedger, isLivePayout } from "#shared/business/pay/payout-ledger.ts";
import { payoutRosterFor } from "#shared/business/pay/payout-roster.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { DesignerPayment } from "#shared/collections/designer-payment/designer-payment.schema.ts";
import { businessDateInZone } from "#shared/utils/business-date.ts";
import { storeTradingZone } from "#shared/utils/trading-zone.ts";

/** Whether the person would have been paid more than they earned at the branch, as far as head office knows. */
export function exceedsEarnings(archive: Archive, brand: Brand, payout: DesignerPayment): boolean {
  if (!isLivePayout(payout)) return false;
  const { storeId, designerId, createdAt } = payout;
  const { calendarSystem, currencyCode } = brand;
  const isOfPerson = (row: { readonly designerId: string }) => row.designerId === designerId;
  const isPaidHere = (row: { readonly designerId: string; readonly storeId: string }) =>
    isOfPerson(row) && row.storeId === storeId;

  const earnings = new EarningsTally();
  for (const spell of archive.all("designer_assignments").filter(isOfPerson)) {
    earnings.set(spell.id, earnedAtBranch(spell, storeId));
  }
  const today = businessDateInZone(createdAt, storeTradingZone(brand, archive.get("stores", storeId) ?? {}));
  const { balances } = composeLedger({
    roster: payoutRosterFor(
      archive.all("users").filter(({ id }) => id === designerId),
      archive.all("salary_adjustments").filter(isOfPerson),
      archive.all("wage_places").filter(({ brandId }) => brandId === brand.id),
      { storeId, today, calendarSystem, currencyCode },
    ),
    earnings,
    payouts: [...archive.all("designer_payments").filter(isPaidHere), payout],
    corrections: archive.all("designer_pay_corrections").filter(isPaidHere),
    currencyCode,
  });
  return !balances.some(({ owed }) => owed.amount >= 0);
}
