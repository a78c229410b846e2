/*
 * Asks for the counted cash, the opening float and notes, and files the close of a day. The
 * expected cash and the difference are worked out anew on each render from the day's takings and
 * what is typed, so the user sees the outcome before confirming. CountDialog runs the write, and
 * it closes the dialog on success or keeps it open with the input on failure. If another close for
 * the day turns up meanwhile, confirming is blocked.
 */
import CalendarCheck from "lucide-react/icons/calendar-check";
import { useState } from "react";
import {
  calculateExpectedCash,
  calculateVariance,
  type DayTakings,
} from "#shared/business/day-closing/closing-figures.ts";
import type { DayClosing } from "#shared/collections/day-closing/day-closing.schema.ts";
import { MAX_LONG_TEXT_LENGTH } from "#shared/constants/field-limits.ts";
import { money } from "#shared/utils/money.ts";
import { Field } from "#ui/components/Field.tsx";
import { Input } from "#ui/components/Input.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { Row, Rows } from "#ui/components/Row.tsx";
import type { FilingInput } from "#ui/db/day-closing/writes.ts";
import { newClientId } from "#ui/db/ids.ts";
import { CashField, CountDialog } from "#ui/screens/day-closing/CountDialog.tsx";
import { VarianceLine, Warning } from "#ui/screens/day-closing/Figures.tsx";
import { OtherCash, type CountedDay } from "#ui/screens/day-closing/OtherCash.tsx";
import { useStrings } from "#ui/strings/language.tsx";
import { type BrandDateSettings, dayText } from "#ui/utils/brand-dates.ts";

interface FileDialogProps extends CountedDay {
  readonly figures: DayTakings;
  readonly brand: BrandDateSettings;
  /**
   * Null while the day has no close. It can become set while the dialog is open, by this filing or
   * by another one.
   */
  readonly closing: DayClosing | null;
  readonly onFile: (input: FilingInput) => Promise<void>;
  readonly onClose: () => void;
}

export function FileDialog(props: FileDialogProps) {
  const { scope, businessDate, today, figures, brand, closing, onFile, onClose } = props;
  const { currencyCode } = scope;
  const t = useStrings();
  // The function itself is passed, so React calls it once, on mount. The id must stay the same for
  // the life of the dialog: a second try after a failure sends the same id, and the check below
  // uses it to know its own close.
  const [clientDayClosingId] = useState(newClientId);
  // Undefined means not counted, and the close can be filed that way; the button's text then says
  // so. A typed 0 is a real count and gives a variance.
  const [countedCash, setCountedCash] = useState<number>();
  const [openingFloat, setOpeningFloat] = useState<number>();
  const [notes, setNotes] = useState("");

  // The dialog's own close can arrive in the books before the dialog is gone. It carries the same
  // client id and so does not count as closed elsewhere; without that comparison a successful
  // filing would briefly warn about itself.
  const isClosedElsewhere = closing !== null && closing.clientDayClosingId !== clientDayClosingId;
  const expectedCash = calculateExpectedCash(figures.lines, openingFloat);
  // Compared with undefined and not by truthiness, so an empty drawer with a count of 0 is still
  // measured against the expected cash.
  const variance = countedCash === undefined ? undefined : calculateVariance(countedCash, expectedCash);
  const amountOf = (amount: number) => <MoneyText money={money(amount, currencyCode)} />;

  return (
    <CountDialog
      icon={<CalendarCheck />}
      title={t.dayClosingFileTitle}
      intro={t.dayClosingFileIntro}
      action={countedCash === undefined ? t.dayClosingConfirmNoCount : t.dayClosingConfirm}
      canConfirm={!isClosedElsewhere}
      failureLog="could not file the close"
      onConfirm={() => onFile({ clientDayClosingId, businessDate, countedCash, openingFloat, notes })}
      onClose={onClose}
      figures={
        <>
          <Rows>
            <Row label={t.dayClosingDate} value={dayText(businessDate, brand)} numeric />
            <Row label={t.dayClosingReceipts} value={amountOf(figures.totalReceipts)} />
            <Row label={t.dayClosingRefunds} value={amountOf(figures.totalRefunds)} />
            <Row label={t.dayClosingExpectedCash} value={amountOf(expectedCash)} strong />
          </Rows>
          <OtherCash {...{ scope, businessDate, today }} notOver={t.dayClosingNotOver} />
        </>
      }
      outcome={
        <>
          <div aria-live="assertive" className="empty:hidden">
            {isClosedElsewhere ? (
              <Warning>{t.dayClosingClosedMeanwhile}</Warning>
            ) : (
              variance !== undefined && variance !== 0 && <Warning>{t.dayClosingVarianceWarning}</Warning>
            )}
          </div>
          {variance !== undefined && <VarianceLine variance={variance} currencyCode={currencyCode} />}
        </>
      }
    >
      <CashField
        label={t.dayClosingCountedCash}
        hint={t.dayClosingCountHint}
        currencyCode={currencyCode}
        value={countedCash}
        onChange={setCountedCash}
        autoFocus
      />
      <CashField
        label={t.dayClosingOpeningFloat}
        hint={t.dayClosingFloatHint}
        currencyCode={currencyCode}
        value={openingFloat}
        onChange={setOpeningFloat}
      />
      <Field label={t.dayClosingNotes}>
        <Input value={notes} onValueChange={setNotes} maxLength={MAX_LONG_TEXT_LENGTH} />
      </Field>
    </CountDialog>
  );
}
