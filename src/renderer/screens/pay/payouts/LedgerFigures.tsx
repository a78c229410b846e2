/*
 * Shows the totals of the ledger as a grid of figures, with captions below that explain how they
 * add up. Everything is derived from the one ledger prop, and the wage parts appear only where
 * somebody has a wage.
 */
import { type PayoutLedger, unpaidByKind } from "#shared/business/pay/payout-ledger.ts";
import { Caption } from "#ui/components/Caption.tsx";
import { cn } from "#ui/components/cn.ts";
import { Figure } from "#ui/components/FilterBar.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { Amount, Count, Problem, StillReceiving } from "#ui/screens/pay/pieces.tsx";
import { useStrings } from "#ui/strings/language.tsx";

/**
 * The two empty values differ. Undefined hides the figures but keeps their space; null shows them
 * without amounts, together with the notice that data is still arriving.
 */
export function LedgerFigures({ ledger }: { readonly ledger: PayoutLedger | null | undefined }) {
  const t = useStrings();
  // Asks whether anybody is salaried, not whether a wage is unpaid, so the wage figure and the sum
  // below don't vanish with the last wage payment.
  const hasWages = ledger?.balances.some(({ salaried }) => salaried) ?? false;
  const unpaid = ledger && unpaidByKind(ledger);
  // The total wage is left out when it is exactly zero, whereas the unpaid wage stays at zero.
  // Once no wage is unpaid, the sum turns invisible and moves to the end, still taking up its
  // height.
  return (
    <div className="flex flex-col gap-tight">
      {/*
        In columns, because on one line a payout could make them wrap anew, and the people below would move from under the
        hand. Invisible before there are any figures.
      */}
      <dl
        data-slot="figures"
        aria-live="polite"
        aria-busy={!ledger}
        className={cn(
          "grid items-baseline grid-cols-[repeat(auto-fill,minmax(15rem,1fr))] gap-x-near",
          ledger === undefined && "invisible",
        )}
      >
        <Figure label={t.payoutsEarnedTotal} value={<Amount money={ledger?.totalEarned} />} />
        {ledger && ledger.totalSalaryAccrued.amount !== 0 && (
          <Figure label={t.payoutsWageTotal} value={<Amount money={ledger.totalSalaryAccrued} />} />
        )}
        <Figure label={t.payoutsPaidTotal} value={<Amount money={ledger?.totalPaidOut} />} />
        <Figure label={t.payoutsOwedNow} value={<Amount money={ledger?.totalOwed} />} emphasis />
        {unpaid && hasWages && <Figure label={t.staffUnpaidWage} value={<Amount money={unpaid.wage} />} />}
        <Figure label={t.payoutsArtisansOwed} value={<Count value={ledger?.artisansOwed} />} />
        <Figure label={t.payoutsArtisansHere} value={<Count value={ledger?.artisansHere} />} />
      </dl>
      {ledger && unpaid && hasWages && (
        // Keeps its line once the last wage is paid, for the same reason.
        <div className={cn(unpaid.wage.amount <= 0 && "invisible order-last")}>
          <Caption>
            <MoneyText money={unpaid.perGarment} /> {t.staffPerGarment} + <MoneyText money={unpaid.wage} />{" "}
            {t.staffWages} = <MoneyText money={ledger.totalOwed} />
          </Caption>
        </div>
      )}
      <div className="flex flex-wrap gap-x-group">
        <Caption>{t.payoutsBranchOnly}</Caption>
        {hasWages && <Caption>{t.payoutsWageCaption}</Caption>}
      </div>
      {ledger === null && <StillReceiving />}
      {ledger?.lacksPeople && <Problem text={t.payLedgerLacksPeople} />}
    </div>
  );
}
