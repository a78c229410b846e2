import Undo2 from "lucide-react/icons/undo-2";
import { type FormEvent, type KeyboardEvent, useState } from "react";
import { type RefundTarget, refundTargets } from "#shared/business/payments/refund-split.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { money } from "#shared/utils/money.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import {
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogMessage,
  DialogNotices,
  DialogScrollBody,
  DialogTitle,
} from "#ui/components/dialog-parts.tsx";
import { Dialog } from "#ui/components/Dialog.tsx";
import { Field } from "#ui/components/Field.tsx";
import { FormSelect } from "#ui/components/FormSelect.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyInput } from "#ui/components/MoneyInput.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { Row, Rows } from "#ui/components/Row.tsx";
import { Separator } from "#ui/components/Separator.tsx";
import { lacksEntries$ } from "#ui/db/orders/order-view.ts";
import { Notice } from "#ui/features/order-actions/order-pieces.tsx";
import { PartialSaveNotice } from "#ui/features/payments/PartialSaveNotice.tsx";
import { ReasonBox } from "#ui/features/payments/ReasonBox.tsx";
import { mostToRefund, refundReasonSuggestion } from "#ui/features/payments/refund-form.ts";
import { METHOD_ORDER } from "#ui/features/payments/tender-rows.ts";
import { type RefundFormInputs, type RefundFormModel, useRefundForm } from "#ui/features/payments/useRefundForm.ts";
import { useStoreZone } from "#ui/hooks/frame.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";
import { fill } from "#ui/strings/fill.ts";
import { paymentMethodLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { formatAmount, formatMoney } from "#ui/utils/amounts.ts";
import { dayIn } from "#ui/utils/brand-dates.ts";

interface RefundDialogProps extends Omit<RefundFormInputs, "targets"> {
  readonly brand: Brand;
  readonly error: string | undefined;
  /** Leaves this dialog for the order's discount. Absent where it cannot be changed. */
  readonly onDiscountFirst?: (() => void) | undefined;
  readonly onClose: () => void;
}

/** Gives money back against the order's receipts. Open for as long as it is rendered. */
export function RefundDialog(props: RefundDialogProps) {
  const t = useStrings();
  const { saving, onClose } = props;
  // The refund itself must not empty the form, or make it read as too much, while it is being saved.
  const [view, setView] = useState(props.view);
  if (!saving && view !== props.view) setView(props.view);
  const targets = refundTargets(view.payments);
  const isOwed = view.totals.computedOverpaidAmount.amount > 0;
  const description = isOwed ? t.paymentRefundDescriptionOwed : t.paymentRefundDescription;
  return (
    <Dialog open isBusy={saving} onOpenChange={() => onClose()} disablePointerDismissal>
      {/* As high as with a warning, so that its buttons stay where they are when one comes. */}
      <DialogContent
        className={cn("top-[4dvh] mt-0 max-h-[92dvh] sm:max-w-200", targets.length > 0 && "h-158")}
        showCloseButton={false}
      >
        <DialogHeader>
          <DialogTitle className="flex items-center gap-near">
            <Undo2 className="mirrored size-5" />
            {t.paymentRefundTitle}
          </DialogTitle>
          <DialogDescription>{targets.length > 0 ? description : t.paymentRefundNothingToRefund}</DialogDescription>
        </DialogHeader>
        {targets.length > 0 ? (
          <RefundForm {...props} view={view} targets={targets} />
        ) : (
          <DialogFooter className="mt-group">
            <Button variant="outline" onClick={onClose}>
              {t.paymentCancel}
            </Button>
          </DialogFooter>
        )}
      </DialogContent>
    </Dialog>
  );
}

type RefundFormProps = RefundDialogProps & RefundFormInputs;
type RefundPartProps = RefundFormProps & { readonly form: RefundFormModel };

function RefundForm(props: RefundFormProps) {
  const t = useStrings();
  const { view, brand, targets, saving, onDiscountFirst, onClose } = props;
  const form = useRefundForm(props);
  const { refundTotal, owedAgain, isBlocked } = form.figures;

  function submit(event: FormEvent) {
    event.preventDefault();
    void form.confirm();
  }

  /** A disabled button gets no Enter, so it would seem to do nothing. */
  function leadToReason(event: KeyboardEvent<HTMLFormElement>) {
    const isAsked = event.key === "Enter" && !event.repeat && event.target instanceof HTMLInputElement;
    if (!isAsked || refundTotal === 0 || form.reason.trim() !== "") return;
    // Or the key would add a line to the reason.
    event.preventDefault();
    event.currentTarget.querySelector("textarea")?.focus();
  }

  return (
    <form noValidate className="contents" onSubmit={submit} onKeyDown={leadToReason}>
      <DialogScrollBody className="grid grid-cols-1 content-start gap-field">
        <Total {...props} form={form} />
        <Separator />
        <div>
          <h3 className="font-title">{t.paymentRefundComingOff}</h3>
          <p className="text-xs text-muted-foreground">{t.paymentRefundAdjustHint}</p>
        </div>
        <div className={cn("grid gap-field", targets.length > 1 && "grid-cols-2")}>
          {targets.map((target) => (
            <Receipt key={target.paymentId} {...{ target, brand, saving, form }} />
          ))}
        </div>
      </DialogScrollBody>
      <DialogNotices>
        <div className="grid grid-cols-2 items-start gap-group">
          <ReasonBox
            label={t.paymentRefundReasonLabel}
            placeholder={t.paymentRefundReasonPlaceholder}
            suggestion={refundReasonSuggestion(view, t)}
            value={form.reason}
            disabled={saving}
            onChange={form.changeReason}
          />
          <div className="grid gap-near">
            <RefundMessages {...props} form={form} />
          </div>
        </div>
      </DialogNotices>
      <DialogFooter>
        {owedAgain > 0 && onDiscountFirst && (
          <Button variant="outline" className="me-auto" disabled={saving} onClick={onDiscountFirst}>
            {t.paymentRefundDiscountFirst}
          </Button>
        )}
        <Button variant="outline" disabled={saving} onClick={onClose}>
          {t.paymentCancel}
        </Button>
        <Button type="submit" disabled={saving || isBlocked}>
          {saving ? t.paymentWorking : t.paymentRefundConfirm}
          {!saving && refundTotal > 0 && ` ${formatAmount(refundTotal, brand.currencyCode)}`}
        </Button>
      </DialogFooter>
    </form>
  );
}

function useAmountLabel({ currencyCode }: Brand): string {
  return `${useStrings().paymentRefundAmount} (${SUPPORTED_CURRENCIES[currencyCode].symbol})`;
}

/** What the order has received, and how much of it is given back. */
function Total({ view, brand, saving, form }: RefundPartProps) {
  const t = useStrings();
  const label = useAmountLabel(brand);
  const { computedTotal: total, computedMoneyReceived: held, computedOverpaidAmount: owed } = view.totals;
  return (
    <div className="grid grid-cols-2 items-start gap-group">
      <Rows className="rounded-card bg-muted p-field">
        <Row label={t.orderPayable} value={<MoneyText money={total} />} />
        <Row label={t.orderAmountPaid} value={<MoneyText money={held} />} />
        {owed.amount > 0 && <Row label={t.orderOverpaid} value={<MoneyText money={owed} />} strong tone="warning" />}
      </Rows>
      <div className="grid gap-tight">
        <Field label={label} required>
          <MoneyInput
            autoFocus
            label={label}
            currencyCode={brand.currencyCode}
            value={form.amounts.total}
            invalid={form.figures.isOverOrder}
            disabled={saving}
            onChange={form.changeTotal}
            onRefusal={form.refusals.track("amount")}
          />
        </Field>
        <p className="text-xs text-muted-foreground">
          {form.figures.refundTotal === 0
            ? t.paymentRefundNeedsAmount
            : `${t.paymentRefundMaxHint} ${formatMoney(mostToRefund(view))}`}
        </p>
      </div>
    </div>
  );
}

interface ReceiptProps extends Pick<RefundDialogProps, "brand" | "saving"> {
  readonly target: RefundTarget;
  readonly form: RefundFormModel;
}

function Receipt({ target, brand, saving, form }: ReceiptProps) {
  const t = useStrings();
  const zone = useStoreZone();
  const { paymentId, receiptNumber, remaining } = target;
  const share = form.amounts.shares[paymentId];
  const text = (amount: number) => formatAmount(amount, brand.currencyCode);
  return (
    <div className="grid gap-tight rounded-card border p-field">
      <p className="flex justify-between gap-near">
        <span>
          {t.paymentKindReceipt} <Latin className="font-mono font-title">{receiptNumber}</Latin>
        </span>
        <span>
          {t.paymentRefundMaxHint} {text(remaining)}
        </span>
      </p>
      <p className="text-xs text-muted-foreground">
        {paymentMethodLabel(target.method, t)} · <Latin>{dayIn(brand, zone, target.paidAt)}</Latin> ·{" "}
        {t.orderAmountPaid} {text(target.amount)}
        {target.refunded > 0 && ` · ${t.orderRefunded} ${text(target.refunded)}`}
      </p>
      <div className="grid grid-cols-2 items-start gap-group">
        <FormSelect
          aria-label={t.paymentRefundMethodLabel}
          options={METHOD_ORDER.map((value) => ({ value, label: paymentMethodLabel(value, t) }))}
          value={form.methodOf(target)}
          disabled={saving}
          onValueChange={(value) =>
            form.changeMethod(paymentId, METHOD_ORDER.find((one) => one === value) ?? target.method)
          }
        />
        <MoneyInput
          label={`${receiptNumber} — ${useAmountLabel(brand)}`}
          currencyCode={brand.currencyCode}
          value={share}
          invalid={(share ?? 0) > remaining}
          disabled={saving}
          onChange={(amount) => form.changeShare(paymentId, amount)}
          onRefusal={form.refusals.track(paymentId)}
        />
      </div>
    </div>
  );
}

function RefundMessages(props: RefundPartProps) {
  const t = useStrings();
  const { view, brand, error, form } = props;
  const { id, brandId, storeId } = view.order;
  const isArriving = useTolerantStream("whether an order has arrived", lacksEntries$, { id, brandId, storeId });
  const { currencyCode } = brand;
  const { owedAgain, isTooMuch } = form.figures;
  return (
    <>
      <DialogMessage tone="status" className="grid gap-near px-0">
        {isArriving && <Notice tone="warning">{t.paymentRefundArriving}</Notice>}
        {owedAgain > 0 && (
          <Notice tone="warning">
            {fill(t.paymentRefundGoodwill, { amount: formatMoney(money(owedAgain, currencyCode)) })}
          </Notice>
        )}
      </DialogMessage>
      <DialogMessage className="grid gap-near px-0">
        {isTooMuch && <Refusal>{t.paymentRefundTooMuch}</Refusal>}
        {form.partial && <PartialSaveNotice partial={form.partial} currencyCode={currencyCode} />}
        {error && <Refusal>{error}</Refusal>}
      </DialogMessage>
    </>
  );
}

const Refusal = ({ children }: { readonly children: string }) => (
  <Alert variant="destructive" role="presentation">
    {children}
  </Alert>
);
