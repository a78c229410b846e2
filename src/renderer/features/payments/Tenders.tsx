import Banknote from "lucide-react/icons/banknote";
import CreditCard from "lucide-react/icons/credit-card";
import Landmark from "lucide-react/icons/landmark";
import Plus from "lucide-react/icons/plus";
import X from "lucide-react/icons/x";
import { useId, useRef } from "react";
import { type CurrencyCode, SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import type { PaymentMethod } from "#shared/constants/payments.ts";
import { money } from "#shared/utils/money.ts";
import { Button } from "#ui/components/Button.tsx";
import { Choice } from "#ui/components/Choice.tsx";
import { Field, FieldGroup } from "#ui/components/Field.tsx";
import { FormSelect } from "#ui/components/FormSelect.tsx";
import { MoneyInput } from "#ui/components/MoneyInput.tsx";
import { type AmountSign, MoneyText } from "#ui/components/MoneyText.tsx";
import { RadioGroup } from "#ui/components/RadioGroup.tsx";
import { Row, Rows } from "#ui/components/Row.tsx";
import {
  addRow,
  hasAmount,
  methodChoices,
  type PaymentFigures,
  type PaymentFormState,
  type PaymentTerms,
  removeRow,
  setAmount,
  setMethod,
} from "#ui/features/payments/payment-form.ts";
import type { TenderDraft } from "#ui/features/payments/tender-rows.ts";
import { paymentMethodLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { formatMoney } from "#ui/utils/amounts.ts";

export const METHOD_ICON = { cash: Banknote, card: CreditCard, bank_transfer: Landmark } satisfies Record<
  PaymentMethod,
  unknown
>;

interface TendersProps {
  readonly state: PaymentFormState;
  readonly change: (next: (state: PaymentFormState) => PaymentFormState) => void;
  readonly terms: PaymentTerms;
  readonly figures: PaymentFigures;
  readonly currencyCode: CurrencyCode;
  readonly disabled: boolean;
}

/** The part of the payment form that shows while the customer pays now. */
export function Tenders(props: TendersProps) {
  const t = useStrings();
  const { state, change, terms, figures, disabled } = props;
  const list = useRef<HTMLDivElement>(null);

  function remove(row: TenderDraft) {
    // The pressed button is removed with its row, so the focus moves to a remaining row.
    const amounts = list.current?.querySelectorAll<HTMLInputElement>("input[inputmode]");
    amounts?.[row === state.rows[0] ? 1 : 0]?.focus();
    change((current) => removeRow(current, row.clientPaymentId));
  }

  return (
    <>
      <div ref={list} className="grid gap-near">
        {state.rows.map((row) => (
          <Tender key={row.clientPaymentId} {...props} row={row} onRemove={() => remove(row)} />
        ))}
        {methodChoices(state.rows).length > 0 && (
          <Button
            variant="ghost"
            size="sm"
            className="justify-self-start"
            disabled={disabled}
            onClick={() => change((current) => addRow(current, terms))}
          >
            <Plus />
            {t.paymentAddMethod}
          </Button>
        )}
      </div>
      {figures.cashRow && figures.offeredRounding > 0 && <CashChoice {...props} row={figures.cashRow} />}
      {figures.cashRow && <CashReceived {...props} />}
    </>
  );
}

function Tender({
  row,
  onRemove,
  ...form
}: TendersProps & { readonly row: TenderDraft; readonly onRemove: () => void }) {
  const t = useStrings();
  const { state, change, terms, currencyCode, disabled } = form;
  const Icon = METHOD_ICON[row.method];
  const methodLabel = paymentMethodLabel(row.method, t);
  const choices = methodChoices(state.rows, row);

  function chooseMethod(value: string) {
    const method = choices.find((choice) => choice === value);
    if (method) change((current) => setMethod(current, row.clientPaymentId, method, terms));
  }

  return (
    <div data-row-actions className="flex items-start gap-2.5">
      <Icon className="mt-1.5 size-5 shrink-0 text-muted-foreground" />
      <FormSelect
        aria-label={t.paymentMethod}
        className="w-38 shrink-0"
        value={row.method}
        options={choices.map((value) => ({ value, label: paymentMethodLabel(value, t) }))}
        disabled={disabled}
        onValueChange={chooseMethod}
      />
      <MoneyInput
        autoFocus
        label={`${methodLabel} — ${t.orderAmountLabel} (${SUPPORTED_CURRENCIES[currencyCode].symbol})`}
        currencyCode={currencyCode}
        value={row.amount}
        invalid={!hasAmount(row)}
        disabled={disabled}
        onChange={(amount) => change((current) => setAmount(current, row.clientPaymentId, amount))}
      />
      {state.rows.length > 1 && (
        <Button
          variant="ghost"
          size="icon-sm"
          aria-label={`${t.paymentRemoveMethod} — ${methodLabel}`}
          disabled={disabled}
          onClick={onRemove}
        >
          <X />
        </Button>
      )}
    </div>
  );
}

function CashChoice({ row, change, figures, currencyCode, disabled }: TendersProps & { readonly row: TenderDraft }) {
  const t = useStrings();
  const options = [
    { amount: figures.owedForCash, title: t.paymentCashExact, hint: t.paymentCashExactHint },
    { amount: figures.roundedCash, title: t.paymentCashRoundedDown, hint: t.paymentCashRoundedHint },
  ];
  return (
    <FieldGroup label={t.paymentCashAmount}>
      <RadioGroup
        aria-label={t.paymentCashAmount}
        className="grid-cols-2"
        value={String(row.amount)}
        disabled={disabled}
        onValueChange={(value) => change((current) => setAmount(current, row.clientPaymentId, Number(value)))}
      >
        {options.map(({ amount, title, hint }) => (
          <Choice
            key={title}
            kind="radio"
            value={String(amount)}
            checked={row.amount === amount}
            disabled={disabled}
            label={`${title}: ${formatMoney(money(amount, currencyCode))}`}
            detail={hint}
          />
        ))}
      </RadioGroup>
    </FieldGroup>
  );
}

function CashReceived({ state, change, figures, currencyCode, disabled }: TendersProps) {
  const t = useStrings();
  const hintId = useId();
  return (
    <div className="grid grid-cols-2 gap-x-group gap-y-tight rounded-card bg-background px-3.5 py-field">
      <Field label={t.paymentCashReceived}>
        <MoneyInput
          label={`${t.paymentCashReceived} (${SUPPORTED_CURRENCIES[currencyCode].symbol})`}
          aria-describedby={hintId}
          currencyCode={currencyCode}
          value={state.cashReceived}
          invalid={figures.isCashShort}
          disabled={disabled}
          onChange={(cashReceived) => change((current) => ({ ...current, cashReceived }))}
        />
      </Field>
      <output className="grid content-start gap-tight">
        {figures.changeDue !== undefined && (
          <>
            <span className="text-xs leading-5 font-label text-muted-foreground">{t.paymentChangeDue}</span>
            <MoneyText money={money(figures.changeDue, currencyCode)} className="text-xl leading-8" />
          </>
        )}
      </output>
      <p id={hintId} className="col-span-2 text-xs text-muted-foreground">
        {t.paymentCashReceivedHint}
      </p>
    </div>
  );
}

interface TenderTotalsProps extends Pick<TendersProps, "figures" | "currencyCode"> {
  readonly isDeclared: boolean | undefined;
}

/** What the tenders come to. Belongs in `DialogNotices`: an amount that lacks a digit is noticed by what remains. */
export function TenderTotals({ figures, currencyCode, isDeclared }: TenderTotalsProps) {
  const t = useStrings();
  const { totalTaken, roundingTaken, feesTaken, remaining } = figures;
  const figure = (amount: number, sign?: AmountSign) => <MoneyText money={money(amount, currencyCode)} sign={sign} />;
  return (
    <div className="grid gap-near">
      <Rows>
        <Row label={t.paymentTotalTaken} value={figure(totalTaken)} />
        {roundingTaken > 0 && <Row label={t.orderCashRounding} value={figure(roundingTaken, "−")} />}
        {figures.hasFee && (
          <>
            <Row label={`${t.fbrFee} ${t.fbrFeeHint}`} value={figure(feesTaken, feesTaken > 0 ? "+" : undefined)} />
            <Row label={t.fbrCustomerPaysNow} value={figure(totalTaken + feesTaken)} strong />
          </>
        )}
        {remaining > 0 && <Row label={t.paymentRemaining} value={figure(remaining)} tone="warning" />}
      </Rows>
      {remaining > 0 && !figures.isBlocked && <p className="text-xs text-muted-foreground">{t.paymentPartialHint}</p>}
      {isDeclared && <p className="text-xs text-muted-foreground">{t.fbrOfflineHint}</p>}
    </div>
  );
}
