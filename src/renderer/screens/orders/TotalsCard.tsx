/*
 * Shows what an order costs, what has been received and what is still due, followed by the buttons
 * for payment, handing over and cancelling. The amounts come from the model's `view` and the
 * choice of buttons mainly from its `offers`; a press only tells the model which dialog to open.
 * Where payment or cancelling is barred, a short text can say why.
 */
import CircleCheck from "lucide-react/icons/circle-check";
import Wallet from "lucide-react/icons/wallet";
import { isCancellable } from "#shared/business/orders/cancelling.ts";
import { orderBill } from "#shared/business/orders/order-bill.ts";
import { money } from "#shared/utils/money.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import { Button } from "#ui/components/Button.tsx";
import { Card, CardContent } from "#ui/components/Card.tsx";
import { cn } from "#ui/components/cn.ts";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { Row, Rows } from "#ui/components/Row.tsx";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import { CancelButton } from "#ui/features/order-actions/CancelButton.tsx";
import { hasSomethingToCancel } from "#ui/features/order-actions/offers.ts";
import { BillRows, IncludedTaxRows } from "#ui/features/payments/BillRows.tsx";
import { useOwedRefusal } from "#ui/features/payments/useMoneyRefusal.ts";
import { HandOverButton } from "#ui/features/shelves/HandOverButton.tsx";
import type { SummaryModel } from "#ui/screens/orders/useOrderSummary.ts";
import { useSession } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { fitsLargeType } from "#ui/utils/amounts.ts";

export function TotalsCard({ model }: { readonly model: SummaryModel }) {
  const t = useStrings();
  const { can } = useSession();
  const { view, offers } = model;
  // Hides the payment button and is also the text shown in its place.
  const owedRefusal = useOwedRefusal(view);
  // The settled line needs nothing due, nothing overpaid and something paid. An order discounted
  // down to 0 with no payment has nothing due either, but it does not get the line, because no
  // money was taken.
  const { computedBalanceDue: due, computedOverpaidAmount: overpaid, computedAmountPaid: paid } = view.totals;
  // A cancelled order can hold a garment that another till has added.
  const isAnythingLeft = hasSomethingToCancel(view) || view.garments.some(isCancellable);
  // Also sets the look of the hand-over button: secondary beside the payment button, and the
  // default style when it is the main step left.
  const mayCollect = offers.takePayment && !owedRefusal;
  return (
    <Card>
      <CardContent className="grid grid-cols-1 gap-field">
        <Rows>
          <BilledRows view={view} />
          <PaidRows view={view} />
        </Rows>
        {/* As high as the button for the payment, whose place it takes: "Hand over" stays under the hand. */}
        {due.amount === 0 && overpaid.amount === 0 && paid.amount > 0 && (
          <p className="flex h-button-lg items-center gap-near font-label text-success">
            <CircleCheck className="size-4" />
            {t.orderSettled}
          </p>
        )}
        {mayCollect && (
          <Button size="lg" onClick={() => model.open("payment")}>
            <Wallet />
            {t.paymentTakeAction}
          </Button>
        )}
        <Refusal text={owedRefusal} />
        {offers.handOver && (
          <HandOverButton
            size="lg"
            variant={mayCollect ? "secondary" : "default"}
            onClick={() => model.open({ handOver: {} })}
          />
        )}
        <CancelButton
          offer={offers.cancel}
          label={t.orderCancelOrderAction}
          onClick={() => model.open({ cancel: "order" })}
        />
        <Refusal text={!can("order.cancel") && isAnythingLeft && t.orderCancelNoCapability} />
      </CardContent>
    </Card>
  );
}

/**
 * Takes false as well as undefined, so that callers can pass a chain of `&&` directly; React
 * renders nothing for either.
 */
const Refusal = ({ text }: { readonly text: string | false | undefined }) =>
  text && <p className="text-xs text-muted-foreground">{text}</p>;

/**
 * One bill feeds all the rows, so the parts and the payable total agree. The included tax comes
 * after the total, where it does not read as one more amount to add.
 */
function BilledRows({ view }: { readonly view: OrderView }) {
  const t = useStrings();
  const bill = orderBill(view);
  return (
    <>
      <BillRows bill={bill} />
      <Row label={t.orderPayable} value={<MoneyText money={bill.total} />} strong className="border-t pt-1.5" />
      <IncludedTaxRows bill={bill} />
    </>
  );
}

/**
 * Sets the money received against what is due. The balance row stays even at 0, and an overpaid
 * row is added below it when there is something to give back, unlike the preview in the terms
 * dialog, which shows one or the other.
 */
function PaidRows({ view: { payments, totals } }: { readonly view: OrderView }) {
  const t = useStrings();
  // Cash rounding is shown with a minus, as an amount taken off. The balance is set in large type
  // only when it is above 0 and `fitsLargeType` accepts it.
  const { computedCashRounding: rounding, computedOverpaidAmount: overpaid, computedBalanceDue: due } = totals;
  // Voided refunds are left out, because they no longer count as money given back: refunds of 2000
  // and 500 beside a voided one of 300 make 2500. The sum is a bare number, so it takes its
  // currency from the balance due when it is shown.
  const refunded = sumOf(
    payments.filter(({ type, cancelledAt }) => type === "refund" && !cancelledAt).map(({ amount }) => amount.amount),
  );
  return (
    <>
      {rounding.amount > 0 && <Row label={t.orderCashRounding} value={<MoneyText money={rounding} sign="−" />} />}
      <Row
        label={
          <>
            {t.orderAmountPaid}
            {/* Among the amounts it would be taken off a second time. */}
            {refunded > 0 && (
              <span className="block text-xs">
                {t.orderRefunded} <MoneyText money={money(refunded, due.currencyCode)} />
              </span>
            )}
          </>
        }
        value={<MoneyText money={totals.computedMoneyReceived} />}
      />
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
