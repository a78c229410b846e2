/*
 * Lists the receipts and refunds of an order, newest first, and offers two ways to act on them: a
 * refund for the order and a void for a single payment. The card decides for each payment whether
 * it can be voided and hands its row a callback, a refusal text or neither, so the rows hold no
 * rules of their own. The parent holds whether the refund dialog is open, while the payment being
 * voided is local state. Both actions report success through `onDone`.
 */
import Undo2 from "lucide-react/icons/undo-2";
import { useState } from "react";
import { formatReceiptNumber } from "#shared/business/orders/order-number.ts";
import { isReturnPayment, refundTargets, returnVisitInstants } from "#shared/business/payments/refund-split.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import { compareInstants } from "#shared/utils/instants.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { ConfirmDialog } from "#ui/components/ConfirmDialog.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import { voidPayment } from "#ui/db/payments/void-payment.ts";
import { OrderRefund } from "#ui/features/payments/OrderRefund.tsx";
import { ReasonBox } from "#ui/features/payments/ReasonBox.tsx";
import { mostToRefund } from "#ui/features/payments/refund-form.ts";
import { METHOD_ICON } from "#ui/features/payments/Tenders.tsx";
import { useMoneyRefusal, useOwedRefusal } from "#ui/features/payments/useMoneyRefusal.ts";
import { useStoreZone } from "#ui/hooks/frame.ts";
import { useActing } from "#ui/hooks/useActing.ts";
import { useWrite, type Write } from "#ui/hooks/useWrite.ts";
import { SummaryCard } from "#ui/screens/orders/SummaryCard.tsx";
import { paymentMethodLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { dayIn } from "#ui/utils/brand-dates.ts";

interface PaymentHistoryCardProps {
  readonly view: OrderView;
  readonly brand: Brand;
  /**
   * Held by the parent; the card only asks for a change through `onRefundOpenChange`.
   */
  readonly refundOpen: boolean;
  readonly onRefundOpenChange: (open: boolean) => void;
  /**
   * Passed on to `OrderRefund` as it is. It may be undefined but not left out, so each caller has
   * to decide.
   */
  readonly onDiscountFirst: (() => void) | undefined;
  /** Gets what to say about the last refund or void, and nothing once the next one begins. */
  readonly onDone: (message?: string) => void;
}

/** Every receipt and refund of an order, and the way that money goes back. */
export function PaymentHistoryCard(props: PaymentHistoryCardProps) {
  const { view, brand, refundOpen, onRefundOpenChange, onDiscountFirst, onDone } = props;
  const t = useStrings();
  const { garments, payments } = view;
  const { database } = useBoot();
  // A refusal is the text that says why the action is barred; when there is none, the action may
  // be offered.
  const refundRefusal = useMoneyRefusal("payment.refund");
  // Shown once below the list and not on each row. It is left out when the same text already
  // stands under the balance, or when no payment would have had a void button anyway.
  const voidRefusal = useMoneyRefusal("payment.void");
  // Stands under the balance.
  const owedRefusal = useOwedRefusal(view);
  // Can be missing, in which case `confirmVoid` gives up before it writes.
  const context = useActing();
  // Its error and busy flag are shown in the void dialog. It outlives that dialog, so the error
  // has to be dropped by hand between one void and the next.
  const write = useWrite("payments");
  // The payment that the void dialog is asking about; undefined keeps the dialog closed.
  const [voiding, setVoiding] = useState<Payment>();

  // The button needs all three: no refusal, an amount above zero that can go back, and at least
  // one payment for the refund to come off.
  const mayRefund = !refundRefusal && mostToRefund(view).amount > 0 && refundTargets(payments).length > 0;
  // Worked out once for all rows. Payments that match a return visit belong to that return, so
  // they get an explanation in place of a void button.
  const returnInstants = returnVisitInstants(garments);
  const isFromReturn = (payment: Payment) => isReturnPayment(payment, returnInstants);
  // A payment that is already voided can't be voided again, and a receipt is locked while a live
  // refund comes off it, because that refund would lose the receipt it points to. If receipt 7 has
  // refund 8 against it, only 8 can be voided; once 8 is voided, 7 can be too.
  const isVoidable = ({ id, cancelledAt }: Payment) =>
    !cancelledAt && !payments.some((other) => other.refundsPaymentId === id && !other.cancelledAt);

  // Runs before either dialog opens, so that an old error or success message does not stand beside
  // a new attempt. Calling `onDone` without a message is what clears the parent's text.
  function clearBanners() {
    write.forgetError();
    onDone();
  }

  // Resolves to whether the payment was voided, and to false without writing when there is no
  // acting context. The parent hears of a success only. `voiding` is not cleared here but in the
  // dialog's `onClose`.
  async function confirmVoid({ id }: Payment, reason: string): Promise<boolean> {
    if (!context) return false;
    const isVoided = await write.run("could not void the payment", () => voidPayment(database, id, reason, context));
    if (isVoided) onDone(t.paymentVoidDone);
    return isVoided;
  }

  const refundButton = mayRefund && (
    <Button
      variant="outline"
      size="sm"
      onClick={() => {
        clearBanners();
        onRefundOpenChange(true);
      }}
    >
      <Undo2 className="mirrored" />
      {t.paymentRefundAction}
    </Button>
  );

  return (
    <SummaryCard title={t.paymentsHistoryTitle} action={refundButton}>
      {payments.length === 0 && <p className="text-muted-foreground">{t.paymentsHistoryEmpty}</p>}
      <ul className="divide-y empty:hidden">
        {payments.toSorted(newestFirst).map((payment) => {
          // An offered payment gets the void button, or the refusal text if it came from a return.
          // One that is not offered gets neither, since its own badge or the text below the list
          // has to explain it.
          const isOffered = !voidRefusal && isVoidable(payment);
          const askToVoid = () => {
            clearBanners();
            setVoiding(payment);
          };
          // `reverses` is looked up among all payments of the order. A payment that refunds
          // nothing has no matching id, so its row leaves out the line naming a receipt.
          return (
            <PaymentRow
              key={payment.id}
              {...{ payment, brand }}
              reverses={payments.find(({ id }) => id === payment.refundsPaymentId)}
              refusal={isOffered && isFromReturn(payment) ? t.retPaymentFromReturn : undefined}
              onVoid={isOffered && !isFromReturn(payment) ? askToVoid : undefined}
            />
          );
        })}
      </ul>
      {voidRefusal && voidRefusal !== owedRefusal && payments.some((one) => isVoidable(one) && !isFromReturn(one)) && (
        <p className="text-xs text-muted-foreground">{voidRefusal}</p>
      )}
      {refundOpen && (
        <OrderRefund
          {...{ view, brand, onDiscountFirst }}
          onRefunded={() => {
            onRefundOpenChange(false);
            onDone(t.paymentRefundDone);
          }}
          onClose={() => onRefundOpenChange(false)}
        />
      )}
      {voiding && (
        <VoidConfirm
          payment={voiding}
          write={write}
          onConfirm={(reason) => confirmVoid(voiding, reason)}
          onClose={() => {
            // Without this, the error of a failed void would outlast the dialog it belongs to.
            write.forgetError();
            setVoiding(undefined);
          }}
        />
      )}
    </SummaryCard>
  );
}

/**
 * The arguments are swapped to sort in descending order. Payments of the same instant compare as
 * 0, so the payment number decides and 12 comes before 11. `toSorted` works on a copy, which
 * leaves the view's array as it was.
 */
const newestFirst = (a: Payment, b: Payment): number =>
  compareInstants(b.paidAt, a.paidAt) || b.paymentNumber - a.paymentNumber;

/**
 * Shared by the rows, the line naming the refunded receipt and the void dialog, so that a number
 * looks the same wherever staff compare it.
 */
const ReceiptNumber = ({ payment }: { readonly payment: Payment }) => (
  <Latin className="font-mono whitespace-nowrap">{formatReceiptNumber(payment)}</Latin>
);

interface PaymentRowProps {
  readonly payment: Payment;
  readonly brand: Brand;
  /** The receipt that a refund comes off. */
  readonly reverses: Payment | undefined;
  /**
   * Says why this payment can't be voided by itself. The card never sets it together with
   * `onVoid`.
   */
  readonly refusal: string | undefined;
  /**
   * The button is shown only when this is set.
   */
  readonly onVoid: (() => void) | undefined;
}

/**
 * A voided payment keeps its row, with a badge, a struck-through amount and the reason, so that
 * the history still accounts for its number.
 */
function PaymentRow({ payment, brand, reverses, refusal, onVoid }: PaymentRowProps) {
  const t = useStrings();
  const zone = useStoreZone();
  // The name, the reason and the notes are free text in any script, so each is put in a `bdi`
  // element to keep its direction from reordering the words around it.
  const { method, cancelledAt, cancellationReason, receivedByName, notes } = payment;
  const Icon = METHOD_ICON[method];
  // The minus sign before the amount comes from the payment's type and not from the amount itself.
  const isRefund = payment.type === "refund";
  return (
    <li className="py-near last:pb-0">
      <div className="flex min-h-control flex-wrap items-center gap-x-near">
        <Icon className="size-4 shrink-0 text-muted-foreground" />
        <Badge variant={isRefund ? "warning" : "secondary"}>
          {isRefund ? t.paymentKindRefund : t.paymentKindReceipt}
        </Badge>
        <ReceiptNumber payment={payment} />
        {cancelledAt && <Badge variant="destructive">{t.paymentVoidedBadge}</Badge>}
        <span className="ms-auto flex items-center gap-near">
          {onVoid && (
            <Button variant="ghost" size="sm" className="text-destructive" onClick={onVoid}>
              {t.paymentVoidAction}
            </Button>
          )}
          <MoneyText
            money={payment.amount}
            sign={isRefund ? "−" : undefined}
            className={cn("min-w-32 text-right", cancelledAt && "text-muted-foreground line-through")}
          />
        </span>
      </div>
      <div className="text-xs text-muted-foreground wrap-anywhere">
        <p>
          {paymentMethodLabel(method, t)} · <Latin>{dayIn(brand, zone, payment.paidAt)}</Latin>
          {receivedByName && (
            <>
              {` · ${t.paymentTakenBy} `}
              <bdi>{receivedByName}</bdi>
            </>
          )}
        </p>
        {reverses && (
          <p>
            {t.paymentRefundOfLabel} <ReceiptNumber payment={reverses} />
          </p>
        )}
        {refusal && <p>{refusal}</p>}
        {cancelledAt && cancellationReason && (
          <p>
            {t.paymentVoidedReasonLabel}: <bdi>{cancellationReason}</bdi>
          </p>
        )}
        {notes && <bdi>{notes}</bdi>}
      </div>
    </li>
  );
}

interface VoidConfirmProps {
  readonly payment: Payment;
  readonly write: Write;
  /**
   * Gets the reason already trimmed, and resolves to whether the void went through.
   */
  readonly onConfirm: (reason: string) => Promise<boolean>;
  readonly onClose: () => void;
}

/**
 * Asks for a reason before a payment is voided, and names the payment and its amount so that the
 * wrong one is noticed in time. The card removes the dialog on closing, so the reason starts out
 * blank the next time.
 */
function VoidConfirm({ payment, write, onConfirm, onClose }: VoidConfirmProps) {
  const t = useStrings();
  const [reason, setReason] = useState("");
  // A reason made of spaces alone counts as none and keeps the confirm button from being used.
  const hasReason = reason.trim() !== "";
  return (
    <ConfirmDialog
      title={t.paymentVoidTitle}
      body={t.paymentVoidDescription}
      action={write.isBusy ? t.paymentWorking : t.paymentVoidConfirm}
      cancelLabel={t.paymentVoidKeep}
      variant="destructive"
      isBusy={write.isBusy}
      canConfirm={hasReason}
      error={write.error}
      onConfirm={() => onConfirm(reason.trim())}
      onClose={onClose}
    >
      <p className="font-title">
        {payment.type === "refund" ? t.paymentKindRefund : t.paymentKindReceipt} <ReceiptNumber payment={payment} /> —{" "}
        <MoneyText money={payment.amount} />
      </p>
      <ReasonBox
        autoFocus
        label={t.paymentVoidReasonLabel}
        value={reason}
        onChange={setReason}
        disabled={write.isBusy}
      />
    </ConfirmDialog>
  );
}
