import Check from "lucide-react/icons/check";
import ReceiptText from "lucide-react/icons/receipt-text";
import { type KeyboardEvent, type ReactNode, useEffect, useState } from "react";
import { money } from "#shared/utils/money.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Choice } from "#ui/components/Choice.tsx";
import {
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogMessage,
  DialogNotices,
  DialogScrollBody,
  DialogTitle,
} from "#ui/components/dialog-parts.tsx";
import { Dialog } from "#ui/components/Dialog.tsx";
import type { FinalFocus } from "#ui/components/focus/modal-focus.tsx";
import { MoneyRefusalScope } from "#ui/components/money-refusals.tsx";
import { RadioGroup } from "#ui/components/RadioGroup.tsx";
import { scrollStop } from "#ui/components/scroll-stop.ts";
import { hideChangeDue } from "#ui/features/payments/change-due.tsx";
import { PartialSaveNotice } from "#ui/features/payments/PartialSaveNotice.tsx";
import { PaymentBill, type PaymentSummary } from "#ui/features/payments/PaymentBill.tsx";
import { confirmLabel } from "#ui/features/payments/tender-rows.ts";
import { Tenders, TenderTotals } from "#ui/features/payments/Tenders.tsx";
import { type PaymentFormInputs, type PaymentFormModel, usePaymentForm } from "#ui/features/payments/usePaymentForm.ts";
import { useUnusedScans } from "#ui/shortcuts/unused-scans.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { formatMoney } from "#ui/utils/amounts.ts";

export interface PaymentDialogProps extends Omit<PaymentFormInputs, "canTakePayment"> {
  /** From `useMoneyRefusal`. A new order can still be taken unpaid. */
  readonly refusal: string | undefined;
  readonly onOpenChange: (open: boolean) => void;
  readonly summary: PaymentSummary;
  readonly confirmText?: string | undefined;
  readonly error?: string | undefined;
  /** What the cashier should know first. It stops nothing. */
  readonly warning?: string | undefined;
  readonly finalFocus?: FinalFocus;
}

/** Collects the tenders of one visit. The caller records them and closes the dialog. */
export function PaymentDialog(props: PaymentDialogProps) {
  const { open, onOpenChange, saving } = props;
  // Counted, because a dialog that is opened again while it fades out would keep its form.
  const [opening, setOpening] = useState({ open, count: 0 });
  useEffect(() => {
    if (open) hideChangeDue();
  }, [open]);
  if (opening.open !== open) setOpening({ open, count: opening.count + Number(open) });
  return (
    <Dialog open={open} isBusy={saving} onOpenChange={(next) => onOpenChange(next)} disablePointerDismissal>
      <DialogContent
        className="top-[8dvh] mt-0 max-h-[88dvh] sm:max-w-220"
        showCloseButton={false}
        finalFocus={props.finalFocus}
      >
        <PaymentForm key={opening.count} {...props} />
        <DialogClose disabled={saving} />
      </DialogContent>
    </Dialog>
  );
}

function PaymentForm(props: PaymentDialogProps) {
  const t = useStrings();
  const { mode, saving, balanceDue, currencyCode, refusal } = props;
  const terms = { ...props, canTakePayment: !refusal };
  const form = usePaymentForm(terms);
  const { state, change, figures, isFree, confirm } = form;

  function onKeyDown(event: KeyboardEvent) {
    const control = event.target as Element;
    const isRadio = control.matches("[role=radio]");
    // The second Enter of a double press that has removed a tender pays nothing. A radio button prevents every Enter.
    if (event.key !== "Enter" || (event.defaultPrevented && !isRadio)) return;
    const isOnField = isRadio || control.matches("input");
    // The Enter that opened the dialog may still be held down.
    if (isOnField || event.repeat) event.preventDefault();
    if (isOnField && !event.repeat) void confirm();
  }

  return (
    <div role="presentation" data-takes-payment className="flex min-h-0 flex-col" onKeyDown={onKeyDown}>
      {/* Scrolls as a whole where its two columns cannot get any lower, as above a keyboard on the screen. */}
      <div ref={scrollStop} className="flex min-h-0 flex-col overflow-y-auto overscroll-contain">
        {/* As high as with cash and all that is said of it, so that the buttons stay where they are. */}
        <div className="flex h-137 min-h-60">
          <section
            ref={scrollStop}
            className="flex w-84 shrink-0 flex-col overflow-y-auto border-e bg-background px-screen py-5"
          >
            <DialogTitle className="flex flex-wrap items-center gap-near pe-0 text-xl">
              <ReceiptText className="size-5" />
              {mode === "checkout" ? t.paymentTitle : t.paymentCollectTitle}
              {props.fbrTier3 && <Badge variant="info">{t.fbrTier3Badge}</Badge>}
            </DialogTitle>
            <DialogDescription className="mt-tight text-xs">
              {mode === "checkout" ? t.paymentDescription : t.paymentCollectDescription}
            </DialogDescription>
            <PaymentBill summary={props.summary} balanceDue={balanceDue} currencyCode={currencyCode} />
          </section>
          <div className="flex min-w-0 flex-1 flex-col">
            <h3 className="px-group pt-group font-title">{t.paymentSection}</h3>
            <DialogScrollBody className="grid content-start gap-field overscroll-auto">
              {isFree && <Alert role="status">{t.paymentNothingOwed}</Alert>}
              {mode === "checkout" && !isFree && (
                <PayWhen {...terms} payNow={state.payNow} onChange={(payNow) => change({ ...state, payNow })} />
              )}
              {refusal && !isFree && <Alert role="status">{refusal}</Alert>}
              {state.payNow && (
                <MoneyRefusalScope refusals={form.refusals}>
                  <Tenders {...{ state, change, figures, currencyCode }} terms={terms} disabled={saving} />
                </MoneyRefusalScope>
              )}
            </DialogScrollBody>
            <DialogNotices>
              {/* Has the room for what remains, or for a message. */}
              <div className="grid min-h-25 content-start gap-near">
                {state.payNow && <TenderTotals {...{ figures, currencyCode }} isDeclared={props.fbrTier3} />}
                <DialogMessage className="grid gap-near px-0">
                  <PaymentMessages {...props} form={form} />
                </DialogMessage>
              </div>
            </DialogNotices>
          </div>
        </div>
      </div>
      <DialogFooter>
        <Button variant="outline" disabled={saving} onClick={() => props.onOpenChange(false)}>
          {t.paymentCancel}
        </Button>
        {/* Otherwise Cancel would be the first control, and get the Enter that follows F10. */}
        <Button
          autoFocus={isFree}
          // As wide with each of its texts, or Cancel would move.
          className="min-w-60"
          disabled={saving || figures.isBlocked}
          onClick={() => void confirm()}
        >
          <Check />
          {saving
            ? t.paymentWorking
            : (props.confirmText ?? (isFree ? t.orderTake : confirmLabel(mode, state.payNow, t)))}
        </Button>
      </DialogFooter>
    </div>
  );
}

interface PayWhenProps extends Pick<PaymentFormInputs, "saving" | "canTakePayment"> {
  readonly payNow: boolean;
  readonly onChange: (payNow: boolean) => void;
}

function PayWhen({ payNow, onChange, saving, canTakePayment }: PayWhenProps) {
  const t = useStrings();
  return (
    <RadioGroup
      aria-label={t.paymentWhen}
      className="grid-cols-2"
      value={payNow ? "now" : "later"}
      onValueChange={(value) => onChange(value === "now")}
    >
      <Choice
        kind="radio"
        value="later"
        checked={!payNow}
        disabled={saving}
        label={t.paymentPayLater}
        detail={t.paymentPayLaterHint}
      />
      <Choice
        kind="radio"
        value="now"
        checked={payNow}
        disabled={saving || !canTakePayment}
        label={t.paymentPayNow}
        detail={t.paymentPayNowHint}
      />
    </RadioGroup>
  );
}

function PaymentMessages(props: PaymentDialogProps & { readonly form: PaymentFormModel }) {
  const t = useStrings();
  const { open, saving, balanceDue, currencyCode } = props;
  const { state, figures, dueAtFirst } = props.form;
  const amount = (minorUnits: number) => formatMoney(money(minorUnits, currencyCode));
  // Once the payment is written the balance drops, and the tenders would read as too much.
  const isOpen = open && !saving;
  // By a new price, or by a payment at another till. What was saved here is listed below.
  const hasDueChanged = isOpen && !state.partial && balanceDue !== dueAtFirst;
  const [scanned, setScanned] = useState<readonly string[]>([]);
  useUnusedScans((code) => setScanned((earlier) => [...earlier, code]), isOpen);
  return (
    <>
      {isOpen && figures.isAmountMissing && <Message tone="warning">{t.paymentNeedsAmount}</Message>}
      {isOpen && figures.isOverBalance && <Message tone="destructive">{t.paymentTooMuch}</Message>}
      {isOpen && figures.isTooLarge && <Message tone="destructive">{t.paymentTooLarge}</Message>}
      {isOpen && figures.isCashShort && <Message tone="warning">{t.paymentCashShort}</Message>}
      {hasDueChanged && (
        <Message tone="warning">
          {fill(t.paymentDueChanged, { before: amount(dueAtFirst), now: amount(balanceDue) })}
        </Message>
      )}
      {scanned.length > 0 && <Message tone="warning">{fill(t.paymentScanned, { codes: scanned.join(" · ") })}</Message>}
      {state.partial && <PartialSaveNotice partial={state.partial} currencyCode={currencyCode} />}
      {props.isRevoked && <Message tone="destructive">{t.syncDeviceRevoked}</Message>}
      {props.warning && <Message tone="warning">{props.warning}</Message>}
      {props.error && <Message tone="destructive">{props.error}</Message>}
    </>
  );
}

const Message = ({ tone, children }: { readonly tone: "warning" | "destructive"; readonly children: ReactNode }) => (
  <Alert variant={tone} role="presentation">
    {children}
  </Alert>
);
