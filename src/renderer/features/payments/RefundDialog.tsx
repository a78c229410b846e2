import Undo2 from "lucide-react/icons/undo-2";
import { type FormEvent, type ReactNode, useRef, useState } from "react";
import { log } from "#bridge/page/client.ts";
import { type RefundTarget, refundTargets } from "#shared/business/payments/refund-split.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import type { PaymentMethod } from "#shared/constants/payments.ts";
import { money } from "#shared/utils/money.ts";
import { shortReason } from "#shared/utils/unknown-values.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import {
  CappedDialogContent,
  CappedDialogHeader,
  Dialog,
  DialogDescription,
  DialogMessage,
  DialogScrollBody,
  DialogTitle,
  FlushDialogFooter,
} from "#ui/components/Dialog.tsx";
import { Field } from "#ui/components/Field.tsx";
import { FormSelect } from "#ui/components/FormSelect.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { useMoneyRefusals } from "#ui/components/money-refusals.tsx";
import { MoneyInput } from "#ui/components/MoneyInput.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { Separator } from "#ui/components/Separator.tsx";
import { newClientId } from "#ui/db/ids.ts";
import { lacksEntries$, type OrderView } from "#ui/db/orders/order-view.ts";
import type { PartialSave, RefundRow } from "#ui/db/payments/outcome.ts";
import { Notice } from "#ui/features/order-actions/order-pieces.tsx";
import { PartialSaveNotice } from "#ui/features/payments/PartialSaveNotice.tsx";
import { ReasonBox } from "#ui/features/payments/ReasonBox.tsx";
import {
  mostToRefund,
  type RefundAmounts,
  refundFigures,
  refundReasonSuggestion,
  spreadTotal,
  withShares,
} from "#ui/features/payments/refund-form.ts";
import { Row, Rows } from "#ui/features/payments/Row.tsx";
import { METHOD_ORDER } from "#ui/features/payments/tender-rows.ts";
import { useStoreZone } from "#ui/hooks/frame.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";
import { fill } from "#ui/strings/fill.ts";
import { paymentMethodLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { formatAmount, formatMoney } from "#ui/utils/amounts.ts";
import { dayIn } from "#ui/utils/brand-dates.ts";

interface RefundDialogProps {
  readonly view: OrderView;
  readonly brand: Brand;
  readonly saving: boolean;
  readonly error: string | undefined;
  /** Never rejects. Resolves to a `PartialSave` when only some rows were written. */
  readonly onConfirm: (rows: readonly RefundRow[]) => Promise<PartialSave | undefined>;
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
    <Dialog open onOpenChange={() => saving || onClose()} disablePointerDismissal>
      <CappedDialogContent className="top-[4dvh] mt-0 max-h-[92dvh] sm:max-w-140" showCloseButton={false}>
        <CappedDialogHeader>
          <DialogTitle className="flex items-center gap-near">
            <Undo2 className="mirrored size-5" />
            {t.paymentRefundTitle}
          </DialogTitle>
          <DialogDescription>{targets.length > 0 ? description : t.paymentRefundNothingToRefund}</DialogDescription>
        </CappedDialogHeader>
        {targets.length > 0 ? (
          <RefundForm {...props} view={view} targets={targets} />
        ) : (
          <FlushDialogFooter className="mt-group">
            <Button variant="outline" onClick={onClose}>
              {t.paymentCancel}
            </Button>
          </FlushDialogFooter>
        )}
      </CappedDialogContent>
    </Dialog>
  );
}

function RefundForm({
  view,
  brand,
  targets,
  saving,
  error,
  onConfirm,
  onDiscountFirst,
  onClose,
}: RefundDialogProps & { readonly targets: readonly RefundTarget[] }) {
  const t = useStrings();
  const { currencyCode } = brand;
  const { computedTotal: total, computedMoneyReceived: held, computedOverpaidAmount: owed } = view.totals;
  const { id, brandId, storeId } = view.order;
  const isArriving = useTolerantStream("whether an order has arrived", lacksEntries$, { id, brandId, storeId });
  const refusals = useMoneyRefusals();
  const [typed, setAmounts] = useState<RefundAmounts>();
  const [methods, setMethods] = useState<Readonly<Record<string, PaymentMethod>>>({});
  const [reason, setReason] = useState("");
  const [partial, setPartial] = useState<PartialSave>();
  /** By receipt. A row that is sent again keeps its id, so that it is never recorded twice. */
  const clientIds = useRef(new Map<string, string>());

  // Until something is typed the offer follows the order: the change that opened this dialog may arrive a moment later.
  const amounts = typed ?? spreadTotal(owed.amount || undefined, targets);
  const { lines, refundTotal, isOverOrder, isTooMuch, owedAgain } = refundFigures(amounts, targets, view);
  const isBlocked = refundTotal <= 0 || isTooMuch || reason.trim() === "" || refusals.anyRefused;
  const methodOf = ({ paymentId, method }: RefundTarget) => methods[paymentId] ?? method;

  async function submit(event: FormEvent) {
    event.preventDefault();
    if (saving || isBlocked) return;
    setPartial(undefined);
    const rows = lines.map(({ target, amount }) => {
      const clientPaymentId = clientIds.current.get(target.paymentId) ?? newClientId();
      clientIds.current.set(target.paymentId, clientPaymentId);
      return {
        clientPaymentId,
        refundsPaymentId: target.paymentId,
        method: methodOf(target),
        amount,
        notes: reason.trim(),
      };
    });
    const result = await onConfirm(rows).catch((error: unknown) => {
      log.warn("payments", "a refund confirm rejected", { reason: shortReason(error) });
    });
    if (!result) return;
    const saved = rows.filter((row) =>
      result.saved.some(({ clientPaymentId }) => clientPaymentId === row.clientPaymentId),
    );
    for (const { refundsPaymentId } of saved) clientIds.current.delete(refundsPaymentId);
    setAmounts(withShares(amounts, Object.fromEntries(saved.map((row) => [row.refundsPaymentId, undefined]))));
    setPartial(result);
  }

  const amountLabel = `${t.paymentRefundAmount} (${SUPPORTED_CURRENCIES[currencyCode].symbol})`;
  return (
    <form noValidate className="flex min-h-0 flex-col" onSubmit={(event) => void submit(event)}>
      <DialogScrollBody className="grid grid-cols-1 content-start gap-field">
        <div className="grid grid-cols-2 items-start gap-group">
          <Rows className="rounded-card bg-muted p-field">
            <Row label={t.orderPayable} value={<MoneyText money={total} />} />
            <Row label={t.orderAmountPaid} value={<MoneyText money={held} />} />
            {owed.amount > 0 && (
              <Row label={t.orderOverpaid} value={<MoneyText money={owed} />} strong tone="warning" />
            )}
          </Rows>
          <div className="grid gap-tight">
            <Field label={amountLabel}>
              <MoneyInput
                autoFocus
                label={amountLabel}
                currencyCode={currencyCode}
                value={amounts.total}
                invalid={isOverOrder}
                disabled={saving}
                onChange={(amount) => setAmounts(spreadTotal(amount, targets))}
                onRefusal={refusals.track("amount")}
              />
            </Field>
            <p className="text-xs text-muted-foreground">
              {refundTotal === 0
                ? t.paymentRefundNeedsAmount
                : `${t.paymentRefundMaxHint} ${formatMoney(mostToRefund(view))}`}
            </p>
          </div>
        </div>
        <Separator />
        <div>
          <h3 className="font-title">{t.paymentRefundComingOff}</h3>
          <p className="text-xs text-muted-foreground">{t.paymentRefundAdjustHint}</p>
        </div>
        {targets.map((target) => {
          const { paymentId, receiptNumber, remaining } = target;
          const share = amounts.shares[paymentId];
          return (
            <Receipt key={paymentId} target={target} brand={brand}>
              <FormSelect
                aria-label={t.paymentRefundMethodLabel}
                options={METHOD_ORDER.map((value) => ({ value, label: paymentMethodLabel(value, t) }))}
                value={methodOf(target)}
                disabled={saving}
                onValueChange={(value) =>
                  setMethods({ ...methods, [paymentId]: METHOD_ORDER.find((one) => one === value) ?? target.method })
                }
              />
              <MoneyInput
                label={`${receiptNumber} — ${amountLabel}`}
                currencyCode={currencyCode}
                value={share}
                invalid={(share ?? 0) > remaining}
                disabled={saving}
                onChange={(amount) => setAmounts(withShares(amounts, { [paymentId]: amount }))}
                onRefusal={refusals.track(paymentId)}
              />
            </Receipt>
          );
        })}
        <ReasonBox
          label={t.paymentRefundReasonLabel}
          placeholder={t.paymentRefundReasonPlaceholder}
          suggestion={refundReasonSuggestion(view, t)}
          value={reason}
          disabled={saving}
          onChange={(text) => {
            setAmounts(amounts);
            setReason(text);
          }}
        />
      </DialogScrollBody>
      <DialogMessage tone="status" className="grid gap-near pb-field">
        {isArriving && <Notice tone="warning">{t.paymentRefundArriving}</Notice>}
        {owedAgain > 0 && !isTooMuch && (
          <div className="grid gap-near">
            <Notice tone="warning">
              {fill(t.paymentRefundGoodwill, { amount: formatMoney(money(owedAgain, currencyCode)) })}
            </Notice>
            {onDiscountFirst && (
              <Button variant="outline" className="justify-self-start" disabled={saving} onClick={onDiscountFirst}>
                {t.paymentRefundDiscountFirst}
              </Button>
            )}
          </div>
        )}
      </DialogMessage>
      <DialogMessage className="grid gap-near pb-field">
        {isTooMuch && <Refusal>{t.paymentRefundTooMuch}</Refusal>}
        {partial && <PartialSaveNotice partial={partial} currencyCode={currencyCode} />}
        {error && <Refusal>{error}</Refusal>}
      </DialogMessage>
      <FlushDialogFooter>
        <Button variant="outline" disabled={saving} onClick={onClose}>
          {t.paymentCancel}
        </Button>
        <Button type="submit" disabled={saving || isBlocked}>
          {saving ? t.paymentWorking : t.paymentRefundConfirm}
          {!saving && refundTotal > 0 && ` ${formatAmount(refundTotal, currencyCode)}`}
        </Button>
      </FlushDialogFooter>
    </form>
  );
}

const Refusal = ({ children }: { readonly children: string }) => (
  <Alert variant="destructive" role="presentation">
    {children}
  </Alert>
);

function Receipt({
  target,
  brand,
  children,
}: {
  readonly target: RefundTarget;
  readonly brand: Brand;
  readonly children: ReactNode;
}) {
  const t = useStrings();
  const zone = useStoreZone();
  const text = (amount: number) => formatAmount(amount, brand.currencyCode);
  return (
    <div className="grid gap-tight rounded-card border p-field">
      <p className="flex justify-between gap-near">
        <span>
          {t.paymentKindReceipt} <Latin className="font-mono font-title">{target.receiptNumber}</Latin>
        </span>
        <span>
          {t.paymentRefundMaxHint} {text(target.remaining)}
        </span>
      </p>
      <p className="text-xs text-muted-foreground">
        {paymentMethodLabel(target.method, t)} · <Latin>{dayIn(brand, zone, target.paidAt)}</Latin> ·{" "}
        {t.orderAmountPaid} {text(target.amount)}
        {target.refunded > 0 && ` · ${t.orderRefunded} ${text(target.refunded)}`}
      </p>
      <div className="grid grid-cols-2 items-start gap-group">{children}</div>
    </div>
  );
}
