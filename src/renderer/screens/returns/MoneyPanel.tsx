/*
 * Draws the money side of a return visit from figures the cart has already worked out: the pieces
 * going out, the totals, the refund rows and the footer with the finishing button. The totals
 * arrive as bare minor units and gain the shop's currency as they are shown. MoneyPanel lays out
 * the scrolling part and hands the same props to Finish, which picks its words by whether money
 * goes out, comes in or neither. MoneyRows takes plain rows and payments instead of the cart, so
 * the confirmation dialog can list the same movements.
 */
import ArrowRight from "lucide-react/icons/arrow-right";
import { useId } from "react";
import { formatReceiptNumber } from "#shared/business/orders/order-number.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import { money } from "#shared/utils/money.ts";
import { Button } from "#ui/components/Button.tsx";
import { Kbd } from "#ui/components/Kbd.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { type AmountSign, MoneyText } from "#ui/components/MoneyText.tsx";
import { Row, Rows } from "#ui/components/Row.tsx";
import { scrollStop } from "#ui/components/scroll-stop.ts";
import type { MoneyRow } from "#ui/db/returns/return-body.ts";
import { taxWordsFor } from "#ui/features/payments/tax-words.ts";
import { MethodChoice } from "#ui/screens/returns/choices.tsx";
import { Notice } from "#ui/screens/returns/pieces.tsx";
import type { ReturnsShop } from "#ui/screens/returns/shop.ts";
import type { Cart } from "#ui/screens/returns/useReturnCart.ts";
import { SHORTCUTS } from "#ui/shortcuts/shortcuts.ts";
import { fill } from "#ui/strings/fill.ts";
import { paymentMethodLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";
import { formatAmount } from "#ui/utils/amounts.ts";

interface PanelProps {
  readonly shop: ReturnsShop;
  readonly cart: Cart;
}

/** The exchange pieces, the visit's total, and the button that finishes it. */
export function MoneyPanel(props: PanelProps) {
  const t = useStrings();
  const { shop, cart } = props;
  const { currencyCode } = shop.brand;
  const { preview, exchanges } = cart;
  // Minor units, tested against 0 further down: a refund above 0 brings up the list of payments it
  // goes back to, and an old debt is mentioned when nothing is collected but something stays
  // unpaid.
  const { refund, collect, stillToPay } = cart.money;
  // Gives a bare number the shop's currency. The direction isn't taken from the number: the
  // discount share is a positive value shown with a minus passed as sign, and a tax change loses
  // its sign through Math.abs while its label tells the direction. A taxChange of -150 reads as
  // tax back with 150 beside it.
  const amount = (minorUnits: number, sign?: AmountSign) => (
    <MoneyText money={money(minorUnits, currencyCode)} sign={sign} />
  );
  const hasLines = cart.lines.length > 0;
  return (
    <section aria-label={t.retGoingOut} className="flex min-h-0 flex-col overflow-hidden rounded-card border bg-card">
      <div ref={scrollStop} className="grid min-h-0 flex-1 content-start gap-field overflow-y-auto p-group">
        {/* May arrive long after the answer was lost. Here it moves none of the pieces' buttons. */}
        {cart.finishUnanswered && !cart.confirmation && (
          <Notice>
            <p>{t.retUnfinished}</p>
            <Button variant="outline" className="mt-near" disabled={!shop.online} onClick={cart.finishUnanswered}>
              {t.retFinishIt}
            </Button>
          </Notice>
        )}
        <GoingOut cart={cart} />
        <Rows className="border-t pt-field">
          <Row label={t.retBackTotal} value={amount(preview.returnedValue)} />
          {preview.orderDiscountShare > 0 && (
            <Row label={t.retDiscShare} value={amount(preview.orderDiscountShare, "−")} />
          )}
          {exchanges.length > 0 && <Row label={t.retOutTotal} value={amount(preview.exchangeValue)} />}
          {preview.taxChange !== 0 && (
            <Row
              label={fill(preview.taxChange < 0 ? t.retTaxBack : t.retTaxMore, {
                tax: taxWordsFor(t, currencyCode).salesTax,
              })}
              value={amount(Math.abs(preview.taxChange))}
            />
          )}
        </Rows>
        {exchanges.length > 0 && preview.orderDiscountBefore > 0 && (
          <p className="text-xs text-muted-foreground">{t.retDiscKept}</p>
        )}
        {refund > 0 && (
          <div className="grid gap-tight">
            <h3 className="text-xs font-label text-muted-foreground">{t.retToOriginal}</h3>
            <MoneyRows rows={cart.money.rows} payments={cart.view.payments} />
          </div>
        )}
        {hasLines && collect === 0 && stillToPay > 0 && (
          <p>{fill(t.retOldDebtStays, { amt: formatAmount(stillToPay, currencyCode) })}</p>
        )}
        {hasLines && (
          // Each amount is a box of its own: a Latin currency sign would otherwise join the next amount.
          <p className="text-xs text-muted-foreground *:inline-block">
            {t.retTicketTotal} {amount(preview.oldTotal)} <ArrowRight className="mirrored inline size-3.5" />{" "}
            {amount(preview.newTotal)} ·{" "}
            <span className="whitespace-nowrap">
              {t.retStillToPay} {amount(stillToPay)}
            </span>
          </p>
        )}
      </div>
      <Finish {...props} />
    </section>
  );
}

/** Each payment by its method, and a refund also by the receipt that it comes off. */
export function MoneyRows({
  rows,
  payments,
}: {
  readonly rows: readonly MoneyRow[];
  readonly payments: readonly Payment[];
}) {
  const t = useStrings();
  return (
    <Rows>
      {rows.map(({ method, amount, refundsPaymentId }) => {
        // A row that refunds no payment, or one whose payment isn't in the list, finds no receipt
        // here and shows its method alone.
        const receipt = payments.find(({ id }) => id === refundsPaymentId);
        const label = (
          <span className="text-foreground">
            {paymentMethodLabel(method, t)}
            {receipt && " · "}
            {receipt && <Latin className="text-xs">{formatReceiptNumber(receipt)}</Latin>}
          </span>
        );
        // Two refunds may share a method, such as two cash payments, so the payment's id has to
        // come first as the key. Rows without that id are told apart by method, which holds as
        // long as no two of them use the same one.
        return <Row key={refundsPaymentId ?? method} label={label} value={<MoneyText money={amount} />} />;
      })}
    </Rows>
  );
}

function GoingOut({ cart }: { readonly cart: Cart }) {
  const t = useStrings();
  return (
    <>
      <h2 className="font-title">{t.retGoingOut}</h2>
      {cart.exchanges.length === 0 && <p className="text-muted-foreground">{t.retNoOut}</p>}
      {cart.returnable.map(({ orderDetailId, title }) => {
        const swap = cart.swaps.get(orderDetailId);
        // A swap can exist without its piece, and then there is no price to show; it is skipped
        // here, and PickDetails shows the warning for it.
        return (
          swap?.piece && (
            <div key={orderDetailId} className="flex items-baseline justify-between gap-field">
              <div className="min-w-0">
                <bdi className="font-title">{swap.label}</bdi>
                <p className="text-xs text-muted-foreground">{fill(t.retForPiece, { piece: title })}</p>
              </div>
              <MoneyText money={swap.piece.unitAmount} />
            </div>
          )
        );
      })}
    </>
  );
}

function Finish({ shop, cart }: PanelProps) {
  const t = useStrings();
  // Ties the status text below to the button, so that assistive technology can read out what
  // blocks it.
  const blockId = useId();
  const { currencyCode } = shop.brand;
  // The refund wins when it isn't 0, otherwise the amount to collect: a refund of 0 and 2500 to
  // collect give 2500. With both at 0 the result is 0, which finishWords covers with its last
  // case.
  const amount = cart.money.refund || cart.money.collect;
  const { kicker, action, headline } = finishWords(cart, formatAmount(amount, currencyCode), t);
  return (
    <footer className="grid gap-near border-t p-group">
      <div>
        <p className="text-muted-foreground">{kicker}</p>
        <p data-slot="headline" className="text-3xl font-figure">
          {headline ?? (
            <MoneyText money={money(amount, currencyCode)} className="*:first:font-figure *:nth-2:text-lg" />
          )}
        </p>
      </div>
      {/* It begins with the usual method, so it has to be seen before the button is pressed. */}
      {cart.money.collect > 0 && (
        <MethodChoice
          label={t.retPayBy}
          value={cart.money.method}
          disabled={cart.confirmation !== undefined}
          onChange={cart.money.setMethod}
        />
      )}
      <Button size="lg" disabled={!cart.canSettle} aria-describedby={blockId} onClick={cart.askConfirm}>
        {shop.online ? action : t.retNeedsConnection}
        <Kbd>{SHORTCUTS.finish.label}</Kbd>
      </Button>
      <p id={blockId} role="status" className="min-h-6 text-xs font-label text-warning">
        {cart.isMissing ? (
          <Button variant="link" size="xs" className="px-0 text-warning" onClick={cart.askConfirm}>
            {cart.blockText}
          </Button>
        ) : (
          cart.blockText
        )}
      </p>
      <p className="text-2xs text-muted-foreground">{t.retKeys}</p>
    </footer>
  );
}

/** Without a `headline` the amount is shown. */
function finishWords(cart: Cart, amt: string, t: Strings): { kicker: string; action: string; headline?: string } {
  // Has to be tested first: an empty cart with no money to move would otherwise fall through to
  // the wording for an even visit.
  if (cart.lines.length === 0) return { kicker: t.retNeedPieces, action: t.retNeedPieces };
  // Refund before collect, the same order in which Finish picks its amount, so that the words and
  // the figure beside them agree.
  if (cart.money.refund > 0) return { kicker: t.retKickerRefund, action: fill(t.retRefundX, { amt }) };
  if (cart.money.collect > 0) return { kicker: t.retKickerCollect, action: fill(t.retTakePaymentX, { amt }) };
  // No money moves in either case. An even settlement replaces the figure with a headline; any
  // other kind leaves the headline out, so the zero amount is shown.
  return cart.preview.settlement.kind === "even"
    ? { kicker: t.retKickerEven, action: t.retRecordEven, headline: t.retEven }
    : { kicker: t.retKickerEven, action: t.retRecordNoMoney };
}
