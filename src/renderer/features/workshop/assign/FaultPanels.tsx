/*
 * Renders the questions of a redo: why the work is done again the way it is, and whether the
 * artisan of the faulty step loses some of the pay for it. No component here holds state: an edit
 * hands a new copy of the whole form to `onChange`, and the parent must pass that copy back before
 * the controls change. PayQuestion works out what the step was worth and either explains why
 * nothing is asked or offers the choice. Only a "yes" brings up Deduction, which takes the amount
 * and previews the net pay.
 */
import type { ReactNode } from "react";
import { REDO_REASONS, type RedoReason } from "#shared/constants/catalogue.ts";
import { type CurrencyCode, SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { money } from "#shared/utils/money.ts";
import { Caption } from "#ui/components/Caption.tsx";
import { Field } from "#ui/components/Field.tsx";
import { Textarea } from "#ui/components/Input.tsx";
import { MoneyInput } from "#ui/components/MoneyInput.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { RadioGroup, RadioGroupItem } from "#ui/components/RadioGroup.tsx";
import { Row, Rows } from "#ui/components/Row.tsx";
import type { FaultyStep } from "#ui/db/workshop/previews.ts";
import { Panel } from "#ui/features/workshop/assign/Panel.tsx";
import { deductionOf, type RedoForm, worthOf } from "#ui/features/workshop/assign/redo-form.ts";
import { redoReasonText } from "#ui/features/workshop/redo-reason.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { formatMoney } from "#ui/utils/amounts.ts";

/**
 * The browser counts this in UTF-16 units and applies it to what the user types, not to text set
 * from code.
 */
const MAX_REDO_NOTE_LENGTH = 300;

interface FormProps {
  readonly form: RedoForm;
  readonly onChange: (form: RedoForm) => void;
  readonly disabled: boolean;
}

/**
 * Picking another reason replaces only `reason`, so a note typed under "other" stays in the form
 * after its box has gone. A filled note therefore does not prove that the reason is "other". Until
 * a reason is chosen the group gets null, not undefined, so that it stays a controlled input.
 */
export function RedoReasonFields({ makerName, form, onChange, disabled }: FormProps & { readonly makerName: string }) {
  const t = useStrings();
  return (
    <Panel required heading={t.faultWhyHeading}>
      <RadioGroup
        aria-label={t.faultWhyHeading}
        className="gap-tight"
        disabled={disabled}
        value={form.reason ?? null}
        onValueChange={(reason) => onChange({ ...form, reason: reason as RedoReason })}
      >
        {REDO_REASONS.map((reason) => (
          <Option key={reason} value={reason}>
            {redoReasonText(reason, "", makerName, t)}
          </Option>
        ))}
      </RadioGroup>
      {form.reason === "other" && (
        <Field label={t.faultNoteLabel} required>
          <Textarea
            rows={2}
            maxLength={MAX_REDO_NOTE_LENGTH}
            disabled={disabled}
            value={form.note}
            onChange={(event) => onChange({ ...form, note: event.currentTarget.value })}
          />
        </Field>
      )}
    </Panel>
  );
}

interface PayProps extends FormProps {
  readonly step: FaultyStep;
  readonly currencyCode: CurrencyCode;
  readonly mayCorrect: boolean;
}

export function FirstArtisanPay(props: PayProps) {
  const t = useStrings();
  return (
    <Panel isBoxed heading={fill(t.faultPayHeading, { name: props.step.designerName })}>
      <PayQuestion {...props} />
    </Panel>
  );
}

function PayQuestion(props: PayProps) {
  const t = useStrings();
  const { step, currencyCode, mayCorrect, form, onChange, disabled } = props;
  const worth = worthOf(step);
  // There is nothing to take away, so no question is put. A salaried artisan gets a different
  // sentence from one whose step earned nothing.
  if (worth <= 0)
    return <p>{fill(step.salaried ? t.faultSalaried : t.faultNothingToDeduct, { name: step.designerName })}</p>;

  const values = { name: step.designerName, amount: formatMoney(money(worth, currencyCode)) };
  // Whoever may not correct pay reads that the decision is pending and gets no radio group, so
  // `form.deduct` keeps the value it came with.
  if (!mayCorrect) {
    return (
      <>
        <p>{fill(t.faultPendingLine, values)}</p>
        <Caption>{fill(t.faultPendingHelp, values)}</Caption>
      </>
    );
  }
  // Serves both as the visible text and as the group's accessible name.
  const question = fill(t.faultDeductQuestion, values);
  return (
    <>
      <p>{question}</p>
      <RadioGroup
        aria-label={question}
        className="gap-tight"
        disabled={disabled}
        value={form.deduct ? "yes" : "no"}
        onValueChange={(answer) => onChange({ ...form, deduct: answer === "yes" })}
      >
        <Option value="yes">{fill(t.faultDeductYes, values)}</Option>
        <Option value="no">{fill(t.faultDeductNo, values)}</Option>
      </RadioGroup>
      {form.deduct && <Deduction {...props} />}
      <Caption>{fill(form.deduct ? t.faultDeductHelp : t.faultKeepHelp, values)}</Caption>
    </>
  );
}

function Deduction({ step, currencyCode, form, onChange, disabled }: PayProps) {
  const t = useStrings();
  const name = step.designerName;
  const worth = money(worthOf(step), currencyCode);
  // May be undefined when there is no figure, hence the fallbacks to 0 in the next two lines.
  const deduction = deductionOf(form, worth.amount);
  const isTooHigh = (deduction ?? 0) > worth.amount;
  // Capped so that the net row cannot fall below zero while the error is showing. With a worth of
  // 500, typing 501 gives the error, a deduction of 500 and a net of 0; typing 300 leaves 200. No
  // figure counts as 0 and leaves the full 500.
  const taken = Math.min(deduction ?? 0, worth.amount);
  const label = fill(t.faultDeductAmount, { currency: SUPPORTED_CURRENCIES[currencyCode].symbol });
  return (
    <>
      <Field
        label={label}
        required
        error={isTooHigh ? fill(t.faultTooHigh, { name, amount: formatMoney(worth) }) : undefined}
      >
        <MoneyInput
          label={label}
          currencyCode={currencyCode}
          invalid={isTooHigh}
          disabled={disabled}
          value={deduction}
          onChange={(amount) => onChange({ ...form, typed: { amount } })}
        />
      </Field>
      <Rows>
        <Row label={fill(t.faultEarnedRow, { name })} value={<MoneyText money={worth} />} />
        <Row label={t.faultDeductionRow} value={<MoneyText sign="−" money={money(taken, currencyCode)} />} />
        <Row
          strong
          label={fill(t.faultNetRow, { name })}
          value={<MoneyText money={money(worth.amount - taken, currencyCode)} />}
        />
      </Rows>
    </>
  );
}

/**
 * The label wraps the radio, so a click anywhere in the box selects it, and the has-data-checked
 * classes colour the box by the state of the radio inside.
 */
const Option = ({ value, children }: { readonly value: string; readonly children: ReactNode }) => (
  <label className="flex min-h-11 items-center gap-near rounded-control border px-field has-data-checked:border-primary has-data-checked:bg-selected">
    <RadioGroupItem value={value} />
    {children}
  </label>
);
