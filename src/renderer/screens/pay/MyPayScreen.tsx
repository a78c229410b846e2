import Wallet from "lucide-react/icons/wallet";
import type { PayoutBalance } from "#shared/business/pay/payout-ledger.ts";
import type { PaidElsewhereRow } from "#shared/business/pay/payout-roster.ts";
import type { AccruedMonth } from "#shared/business/pay/salary-accrual.ts";
import { shareAt } from "#shared/business/pay/wage-shares.ts";
import { compareInstants } from "#shared/utils/instants.ts";
import { sumMoney } from "#shared/utils/money.ts";
import { Caption } from "#ui/components/Caption.tsx";
import { EmptyNotice } from "#ui/components/Empty.tsx";
import { Fact } from "#ui/components/Fact.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { Screen, ScreenBody, ScreenHeader, ScreenLoading } from "#ui/components/Screen.tsx";
import { TableCell, TableHead, TableRow } from "#ui/components/Table.tsx";
import { branchPayouts$ } from "#ui/db/pay/payouts.ts";
import { useFreshStream } from "#ui/hooks/streams.ts";
import { PayoutNumber } from "#ui/screens/pay/PayoutTable.tsx";
import { PayTable } from "#ui/screens/pay/PayTable.tsx";
import { Block, LoadingScreen, Problem, StillReceiving, Tiles } from "#ui/screens/pay/pieces.tsx";
import { type PayDesk, usePayDesk, usePayoutLedger } from "#ui/screens/pay/usePayDesk.ts";
import { PayByMonth } from "#ui/screens/pay/WageMonths.tsx";
import { paymentMethodLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { dayIn } from "#ui/utils/brand-dates.ts";

const PAYMENTS_SHOWN = 6;

export function MyPayScreen() {
  const t = useStrings();
  const desk = usePayDesk();
  if (!desk) return <LoadingScreen title={t.myPayTitle} />;
  return (
    <Screen>
      <ScreenHeader title={t.myPayTitle} />
      <ScreenBody>
        <div className="mx-auto flex max-w-3xl flex-col gap-group">
          {/* After a switch of staff, nothing of the previous person may stay on the screen. */}
          <MyPay key={desk.context.actor.userId} desk={desk} />
        </div>
      </ScreenBody>
    </Screen>
  );
}

function MyPay({ desk }: { readonly desk: PayDesk }) {
  const t = useStrings();
  const ledger = usePayoutLedger(desk, { designerId: desk.context.actor.userId });
  if (!ledger) {
    return (
      <>
        {ledger === null && <StillReceiving />}
        <ScreenLoading />
      </>
    );
  }
  if (ledger.lacksPeople) return <Problem text={t.payPersonNeedsUpdate} />;
  const here = ledger.balances.find(({ salaried }) => salaried);
  const [elsewhere] = ledger.paidElsewhere;
  const row = here ?? elsewhere;
  if (!row) return <EmptyNotice icon={Wallet} title={t.myPayNoSalary} />;

  const months = here ? (shareAt(here.wageShares, desk.context.storeId)?.months ?? []) : monthsOfAllPlaces(row);
  return (
    <>
      <section className="flex flex-col gap-near">
        <h2 className="text-sm font-title">{t.myPayYourWage}</h2>
        {here ? <WageHere balance={here} /> : <WageElsewhere row={row} desk={desk} />}
      </section>
      {here && (
        <Block heading={t.myPayPayments}>
          <Payments desk={desk} />
        </Block>
      )}
      {months.length > 0 && (
        <Block heading={t.myPayByMonth}>
          <PayByMonth months={months} calendarSystem={desk.brand.calendarSystem} />
        </Block>
      )}
      <Caption>{t.myPayOwnOnly}</Caption>
    </>
  );
}

const monthsOfAllPlaces = ({ wageShares }: PaidElsewhereRow): AccruedMonth[] =>
  wageShares.flatMap(({ months }) => months).sort((a, b) => compareInstants(a.from, b.from));

function WageHere({ balance }: { readonly balance: PayoutBalance }) {
  const t = useStrings();
  return (
    <>
      <Tiles>
        <Fact label={t.myPayAccrued} value={<MoneyText money={balance.salaryAccrued} />} />
        <Fact label={t.myPayPaid} value={<MoneyText money={balance.paidOut} />} />
        <Fact label={t.myPayUnpaid} value={<MoneyText money={balance.owed} />} />
      </Tiles>
      {balance.wageShares.length > 1 && <Caption>{t.myPayHereOnly}</Caption>}
    </>
  );
}

function WageElsewhere({ row, desk }: { readonly row: PaidElsewhereRow; readonly desk: PayDesk }) {
  const t = useStrings();
  const totals = row.wageShares.map(({ total }) => total);
  return (
    <>
      <Tiles>
        <Fact label={t.myPayAccrued} value={<MoneyText money={sumMoney(totals, desk.context.currencyCode)} />} />
      </Tiles>
      <Caption>{t.myPayHeadOffice}</Caption>
    </>
  );
}

function Payments({ desk: { brand, context, zone } }: { readonly desk: PayDesk }) {
  const t = useStrings();
  const { brandId, storeId, actor } = context;
  const entries = useFreshStream(branchPayouts$, { brandId, storeId, zone, designerId: actor.userId });
  if (!entries) return <ScreenLoading />;
  const payments = entries.filter(({ voided }) => !voided).slice(0, PAYMENTS_SHOWN);
  if (payments.length === 0) return <p className="text-muted-foreground">{t.myPayNoPayments}</p>;
  const heads = (
    <>
      <TableHead>{t.payoutsColumnDate}</TableHead>
      <TableHead className="text-right">{t.payoutsColumnAmount}</TableHead>
      <TableHead>{t.payoutsColumnMethod}</TableHead>
      <TableHead>{t.payoutsColumnPayout}</TableHead>
    </>
  );
  return (
    <>
      <PayTable heads={heads}>
        {payments.map(({ payout }) => (
          <TableRow key={payout.id}>
            <TableCell>
              <Latin>{dayIn(brand, zone, payout.paidAt)}</Latin>
            </TableCell>
            <TableCell className="text-right">
              <MoneyText money={payout.amount} />
            </TableCell>
            <TableCell>{paymentMethodLabel(payout.method, t)}</TableCell>
            <TableCell>
              <PayoutNumber payout={payout} />
            </TableCell>
          </TableRow>
        ))}
      </PayTable>
      <Caption>{t.myPayLastSix}</Caption>
    </>
  );
}
