import Pencil from "lucide-react/icons/pencil";
import { useState } from "react";
import { calculateVariance, deriveDayClosingFigures } from "#shared/business/day-closing/closing-figures.ts";
import type { DayClosing } from "#shared/collections/day-closing/day-closing.schema.ts";
import { MAX_REASON_LENGTH } from "#shared/constants/field-limits.ts";
import { money } from "#shared/utils/money.ts";
import { hasVisibleText } from "#shared/utils/text-folding.ts";
import { Field } from "#ui/components/Field.tsx";
import { Textarea } from "#ui/components/Input.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { Row, Rows } from "#ui/components/Row.tsx";
import type { AmendmentInput } from "#ui/db/day-closing/writes.ts";
import { CashField, CountDialog } from "#ui/screens/day-closing/CountDialog.tsx";
import { VarianceLine } from "#ui/screens/day-closing/Figures.tsx";
import { OtherCash, type CountedDay } from "#ui/screens/day-closing/OtherCash.tsx";
import { useStrings } from "#ui/strings/language.tsx";
import { type BrandDateSettings, dayText } from "#ui/utils/brand-dates.ts";

interface AmendDialogProps extends Pick<CountedDay, "scope" | "today"> {
  readonly closing: DayClosing;
  /** By how much the expected cash has changed since the close, in minor units. */
  readonly cashChange: number;
  readonly brand: BrandDateSettings;
  readonly onAmend: (input: AmendmentInput) => Promise<void>;
  readonly onClose: () => void;
}

export function AmendDialog(props: AmendDialogProps) {
  const { scope, today, closing, cashChange, brand, onAmend, onClose } = props;
  const { currencyCode } = scope;
  const t = useStrings();
  const { computedExpectedCash, computedEffectiveCountedCash } = deriveDayClosingFigures(closing, currencyCode);
  const [countedCash, setCountedCash] = useState(computedEffectiveCountedCash?.amount);
  const [reason, setReason] = useState("");

  const hasReason = hasVisibleText(reason);
  const expectedNow = computedExpectedCash.amount + cashChange;
  const variance = countedCash === undefined ? undefined : calculateVariance(countedCash, expectedNow);
  const asFiled = closing.countedCash ? (
    <MoneyText money={closing.countedCash} />
  ) : (
    <span className="text-muted-foreground">{t.dayClosingNotCounted}</span>
  );

  async function confirm() {
    if (countedCash !== undefined) await onAmend({ closingId: closing.id, countedCash, reason });
  }

  return (
    <CountDialog
      icon={<Pencil />}
      title={t.dayClosingAmendTitle}
      intro={t.dayClosingAmendIntro}
      action={t.dayClosingAmendConfirm}
      canConfirm={countedCash !== undefined && hasReason}
      failureLog="could not correct the count"
      onConfirm={confirm}
      onClose={onClose}
      figures={
        <>
          <Rows>
            <Row label={t.dayClosingDate} value={dayText(closing.businessDate, brand)} numeric />
            <Row label={t.dayClosingExpectedCash} value={<MoneyText money={computedExpectedCash} />} />
            {cashChange !== 0 && (
              <>
                <Row
                  label={t.dayClosingCashSince}
                  value={<MoneyText money={money(cashChange, currencyCode)} sign={cashChange > 0 ? "+" : undefined} />}
                />
                <Row
                  label={t.dayClosingExpectedNow}
                  value={<MoneyText money={money(expectedNow, currencyCode)} />}
                  strong
                />
              </>
            )}
            <Row label={t.dayClosingAsFiled} value={asFiled} />
          </Rows>
          <OtherCash {...{ scope, today }} businessDate={closing.businessDate} />
        </>
      }
      outcome={<VarianceLine variance={variance} currencyCode={currencyCode} />}
    >
      <CashField
        required
        label={t.dayClosingCountedCash}
        currencyCode={currencyCode}
        value={countedCash}
        onChange={setCountedCash}
        autoFocus
      />
      <div className="grid gap-tight">
        <Field label={t.dayClosingAmendReason} required>
          <Textarea
            rows={2}
            value={reason}
            onChange={(event) => setReason(event.target.value)}
            maxLength={MAX_REASON_LENGTH}
          />
        </Field>
        <p className="min-h-5 text-xs leading-5 text-muted-foreground">
          {!hasReason && t.dayClosingAmendReasonRequired}
        </p>
      </div>
    </CountDialog>
  );
}
