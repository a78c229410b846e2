import CircleCheck from "lucide-react/icons/circle-check";
import Wallet from "lucide-react/icons/wallet";
import { garmentsAsCounted } from "#shared/business/orders/order-totals.ts";
import { money } from "#shared/utils/money.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import { Button } from "#ui/components/Button.tsx";
import { Card, CardContent } from "#ui/components/Card.tsx";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import { CancelButton } from "#ui/features/order-actions/CancelButton.tsx";
import { Row, Rows } from "#ui/features/payments/Row.tsx";
import { taxWordsFor } from "#ui/features/payments/tax-words.ts";
import { HandOverButton } from "#ui/features/shelves/HandOverButton.tsx";
import { includedTaxRowsFor, onTopTaxRowsFor } from "#ui/papers/tax-rows.ts";
import { salesTaxRateText } from "#ui/papers/wording.ts";
import type { SummaryModel } from "#ui/screens/orders/useOrderSummary.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { fitsLargeType } from "#ui/utils/amounts.ts";

export function TotalsCard({ model }: { readonly model: SummaryModel }) {
  const t = useStrings();
  const { view, offers } = model;
  const { computedBalanceDue: due, computedOverpaidAmount: overpaid, computedAmountPaid: paid } = view.totals;
  return (
    <Card>
      <CardContent className="grid grid-cols-1 gap-field">
        <Rows>
          <BillRows view={view} />
          <PaidRows view={view} />
        </Rows>
        {due.amount === 0 && overpaid.amount === 0 && paid.amount > 0 && (
          <p className="flex items-center gap-near font-label text-success">
            <CircleCheck className="size-4" />
            {t.orderSettled}
          </p>
        )}
        {offers.takePayment && (
          <Button size="lg" onClick={() => model.open("payment")}>
            <Wallet />
            {t.paymentTakeAction}
          </Button>
        )}
        {offers.handOver && (
          <HandOverButton
            size="lg"
            variant={offers.takePayment ? "secondary" : "default"}
            onClick={() => model.open("handOver")}
          />
        )}
        <CancelButton
          offer={offers.cancel}
          label={t.orderCancelOrderAction}
          onClick={() => model.open({ cancel: "order" })}
        />
      </CardContent>
    </Card>
  );
}

const atRate = (words: string, rate: string) => (
  <>
    {words} <Latin>{rate}</Latin>
  </>
);

function BillRows({ view: { order, garments, totals } }: { readonly view: OrderView }) {
  const t = useStrings();
  const { amount: gross, currencyCode } = totals.computedGrossTotal;
  const words = taxWordsFor(t, currencyCode);
  const counted = garmentsAsCounted(order, garments);
  const onTop = onTopTaxRowsFor(counted, currencyCode, order.discount);
  const discount = totals.computedDiscountTotal;
  return (
    <>
      <Row
        label={t.orderSubtotal}
        value={<MoneyText money={money(gross - (onTop?.onTop.amount ?? 0), currencyCode)} />}
      />
      {discount.amount > 0 && (
        <Row label={t.orderDiscount} value={<MoneyText money={discount} sign="− " className="text-destructive" />} />
      )}
      {onTop?.excl && <Row label={words.valueExcl} value={<MoneyText money={onTop.excl} />} />}
      {onTop?.byRate?.map(({ ratePercent, tax }) => (
        <Row
          key={ratePercent}
          label={atRate(words.salesTax, salesTaxRateText(ratePercent))}
          value={<MoneyText money={tax} />}
        />
      ))}
      {onTop && !onTop.byRate && <Row label={words.salesTax} value={<MoneyText money={onTop.tax} />} />}
      <Row
        label={t.orderPayable}
        value={<MoneyText money={totals.computedTotal} />}
        strong
        className="border-t pt-1.5"
      />
      {includedTaxRowsFor(counted, currencyCode, order.discount).map(({ rate, tax }) => (
        <Row key={rate} label={atRate(words.includes, rate)} value={<MoneyText money={tax} />} />
      ))}
    </>
  );
}

function PaidRows({ view: { payments, totals } }: { readonly view: OrderView }) {
  const t = useStrings();
  const { computedCashRounding: rounding, computedOverpaidAmount: overpaid, computedBalanceDue: due } = totals;
  const refunded = sumOf(
    payments.filter(({ type, cancelledAt }) => type === "refund" && !cancelledAt).map(({ amount }) => amount.amount),
  );
  return (
    <>
      {rounding.amount > 0 && <Row label={t.orderCashRounding} value={<MoneyText money={rounding} sign="−" />} />}
      <Row label={t.orderAmountPaid} value={<MoneyText money={totals.computedMoneyReceived} />} />
      {refunded > 0 && <Row label={t.orderRefunded} value={<MoneyText money={money(refunded, due.currencyCode)} />} />}
      <Row
        label={t.orderBalanceDue}
        value={
          <MoneyText
            money={due}
            className={cn(due.amount > 0 && fitsLargeType(due.amount) && "text-2xl *:first:font-figure")}
          />
        }
        strong
      />
      {overpaid.amount > 0 && (
        <Row label={t.orderOverpaid} value={<MoneyText money={overpaid} />} strong tone="warning" />
      )}
    </>
  );
}
