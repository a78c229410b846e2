import { type PayoutLedger, unpaidByKind } from "#shared/business/pay/payout-ledger.ts";
import { Caption } from "#ui/components/Caption.tsx";
import { Fact } from "#ui/components/Fact.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { Amount, Count, Problem, StillReceiving, Tiles } from "#ui/screens/pay/pieces.tsx";
import { useStrings } from "#ui/strings/language.tsx";

export function LedgerFigures({ ledger }: { readonly ledger: PayoutLedger | null | undefined }) {
  const t = useStrings();
  const hasWages = ledger?.balances.some(({ salaried }) => salaried) ?? false;
  const unpaid = ledger && unpaidByKind(ledger);
  return (
    <div className="flex flex-col gap-near">
      <Tiles busy={!ledger}>
        <Fact label={t.payoutsEarnedTotal} value={<Amount money={ledger?.totalEarned} />} />
        {ledger && ledger.totalSalaryAccrued.amount !== 0 && (
          <Fact label={t.payoutsWageTotal} value={<Amount money={ledger.totalSalaryAccrued} />} />
        )}
        <Fact label={t.payoutsPaidTotal} value={<Amount money={ledger?.totalPaidOut} />} />
        <Fact label={t.payoutsOwedNow} value={<Amount money={ledger?.totalOwed} />} />
        {unpaid && hasWages && <Fact label={t.staffUnpaidWage} value={<Amount money={unpaid.wage} />} />}
        <Fact label={t.payoutsArtisansOwed} value={<Count value={ledger?.artisansOwed} />} />
        <Fact label={t.payoutsArtisansHere} value={<Count value={ledger?.artisansHere} />} />
      </Tiles>
      <div className="flex flex-wrap gap-x-group">
        {ledger && unpaid && unpaid.wage.amount > 0 && (
          <Caption>
            <MoneyText money={unpaid.perGarment} /> {t.staffPerGarment} + <MoneyText money={unpaid.wage} />{" "}
            {t.staffWages} = <MoneyText money={ledger.totalOwed} />
          </Caption>
        )}
        <Caption>{t.payoutsBranchOnly}</Caption>
        {hasWages && <Caption>{t.payoutsWageCaption}</Caption>}
      </div>
      {ledger === null && <StillReceiving />}
      {ledger?.lacksPeople && <Problem text={t.payLedgerLacksPeople} />}
    </div>
  );
}
