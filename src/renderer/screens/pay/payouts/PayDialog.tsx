/*
 * Takes the amount, method, day and note for one payout, checks them against what the person is
 * owed, and hands the result to the caller's onConfirm. The balance follows the ledger while the
 * dialog is open, so the limit on the amount moves with it, except while a payout is under way.
 * The checks, the notices and the input are worked out afresh on each render from that balance and
 * the fields. People paid as counter staff get other wording and no link to a record.
 */
import TriangleAlert from "lucide-react/icons/triangle-alert";
import { useState } from "react";
import { Link } from "react-router";
import { isOwed, type PayoutBalance } from "#shared/business/pay/payout-ledger.ts";
import { resolveDefaultPaymentMethod } from "#shared/business/payments/payment-method.ts";
import { SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { MAX_REASON_LENGTH } from "#shared/constants/field-limits.ts";
import { isSalariedStaffRole } from "#shared/constants/roles.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Caption } from "#ui/components/Caption.tsx";
import { DatePicker } from "#ui/components/DatePicker.tsx";
import { Field } from "#ui/components/Field.tsx";
import { FiguresAndFields } from "#ui/components/FiguresAndFields.tsx";
import { FormSelect } from "#ui/components/FormSelect.tsx";
import { Input } from "#ui/components/Input.tsx";
import { MoneyInput } from "#ui/components/MoneyInput.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { Row, Rows } from "#ui/components/Row.tsx";
import { Separator } from "#ui/components/Separator.tsx";
import { newClientId } from "#ui/db/ids.ts";
import type { PayoutInput } from "#ui/db/pay/pay-out.ts";
import { METHOD_ORDER } from "#ui/features/payments/tender-rows.ts";
import { METHOD_ICON } from "#ui/features/payments/Tenders.tsx";
import { GarmentCountText } from "#ui/features/workshop/lane-pieces.tsx";
import { isOpenTo, useRouteAccess } from "#ui/routes/navigation.ts";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { AmountDialog, type WritingDialog } from "#ui/screens/pay/dialog-frames.tsx";
import { Problem } from "#ui/screens/pay/pieces.tsx";
import { type PayDesk, usePayoutLedger } from "#ui/screens/pay/usePayDesk.ts";
import { WageByMonth } from "#ui/screens/pay/WageMonths.tsx";
import { paymentMethodLabel, roleLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface PayDialogProps extends WritingDialog<PayoutInput> {
  readonly desk: PayDesk;
  /** The balance when the dialog opened. */
  readonly opened: PayoutBalance;
}

export function PayDialog({ desk, opened, onConfirm, ...dialog }: PayDialogProps) {
  const t = useStrings();
  const mayOpenRecord = isOpenTo(ROUTES.artisan, useRouteAccess());
  const { brand, context, zone, today } = desk;
  const { currencyCode, storeId } = context;
  // A ledger for this one person, which is why the first balance in it is the one to use.
  const ledger = usePayoutLedger(desk, { designerId: opened.user.id });
  // Kept while it is being paid, or the dialog would call this payout too much before it closes.
  const [paying, setPaying] = useState<PayoutBalance>();
  // Three sources in order: the balance frozen by pay(), the live one, and the one from opening
  // for as long as the ledger has none. Say 500 is owed and 500 is paid: the live balance drops to
  // 0 while the field still says 500, which would count as too much. After an error the frozen one
  // is passed over, so the next attempt is checked against live figures.
  const balance = (dialog.error === undefined && paying) || (ledger?.balances[0] ?? opened);
  const { user, owed } = balance;
  // Made once when the dialog mounts, so another attempt after an error carries the same id and
  // can be recognised as the same payout. Creating it in pay() would give each attempt its own.
  const [clientDesignerPaymentId] = useState(newClientId);
  // Filled in from the first balance only. If the ledger changes later, the typed amount stays and
  // isTooMuch judges it anew. When nothing is owed the field starts empty.
  const [amount, setAmount] = useState(isOwed(balance) ? owed.amount : undefined);
  const [method, setMethod] = useState(resolveDefaultPaymentMethod(brand));
  // Until another day is picked it is today, also when the dialog stays open past midnight.
  const [pickedDay, setPickedDay] = useState<BusinessDate>();
  const [note, setNote] = useState("");

  const asked = amount ?? 0;
  // Paying the full amount is allowed: with 500 owed, 500 passes and 501 doesn't.
  const isTooMuch = asked > owed.amount;
  // The picker is already bound to the past, and this check also stops a future day that reaches
  // the state some other way.
  const isInFuture = pickedDay !== undefined && pickedDay > today;
  // When nothing is owed no amount gets through: 0 fails the first test and anything above it the
  // second.
  const isBlocked = asked <= 0 || isTooMuch || isInFuture;
  const isCounterStaff = isPaidAsCounterStaff(balance);
  const MethodIcon = METHOD_ICON[method];
  // The day is left undefined unless another one was picked, so this component doesn't send a date
  // of its own for today. A note of nothing but spaces is sent as undefined.
  const input: PayoutInput = {
    clientDesignerPaymentId,
    designerId: user.id,
    amount: asked,
    method,
    paidOn: pickedDay,
    notes: note.trim() || undefined,
  };

  // Freezes the balance before the write starts, so that the ledger can't already show the payout
  // while the dialog still checks against it. The result of onConfirm is returned for the dialog
  // frame to use.
  function pay() {
    setPaying(balance);
    return onConfirm(input);
  }

  // An empty field counts as 0 and gets the milder warning, while an amount or a day that can't be
  // accepted is shown as a problem. An amount can't be both missing and too much unless the
  // balance is negative.
  const notices = (
    <>
      {asked <= 0 && (
        <Alert variant="warning">
          <TriangleAlert />
          {t.payoutDialogNeedsAmount}
        </Alert>
      )}
      {isTooMuch && <Problem text={t.payoutDialogTooMuch} />}
      {isInFuture && <Problem text={t.payoutDialogFutureDate} />}
    </>
  );

  // The frame gets pay in place of the caller's onConfirm, which was taken out of dialog above.
  // Picking today in the calendar clears pickedDay, so the day goes back to following the clock.
  // The select returns a plain string, so it is looked up in METHOD_ORDER, and an unknown value
  // leaves the method as it was.
  return (
    <AmountDialog
      {...dialog}
      title={isCounterStaff ? t.staffPayWageTitle : t.payoutDialogTitle}
      description={isCounterStaff ? t.staffPayWageDescription : t.payoutDialogDescription}
      action={t.payoutDialogConfirm}
      isBlocked={isBlocked}
      notices={notices}
      className="sm:max-w-200"
      onConfirm={pay}
    >
      <FiguresAndFields
        figures={
          <>
            <Summary balance={balance} />
            {balance.salaried && (
              <WageByMonth shares={balance.wageShares} storeId={storeId} calendarSystem={brand.calendarSystem} />
            )}
            {!isCounterStaff && balance.setByHand > 0 && (
              <Caption>
                <GarmentCountText count={balance.setByHand} /> {t.payoutDialogSetByHand}{" "}
                {mayOpenRecord && <RecordLink designerId={user.id} label={t.payoutDialogSeeRecord} />}
              </Caption>
            )}
          </>
        }
      >
        <div className="grid grid-cols-[auto_10rem_1fr] items-start gap-near">
          <MethodIcon aria-hidden className="h-control w-5 text-muted-foreground" />
          <FormSelect
            id="payout-method"
            aria-label={t.payoutDialogMethod}
            options={METHOD_ORDER.map((value) => ({ value, label: paymentMethodLabel(value, t) }))}
            value={method}
            onValueChange={(chosen) => setMethod(METHOD_ORDER.find((code) => code === chosen) ?? method)}
            disabled={dialog.saving}
          />
          <MoneyInput
            id="payout-amount"
            label={`${paymentMethodLabel(method, t)} — ${t.payoutDialogAmount} (${SUPPORTED_CURRENCIES[currencyCode].symbol})`}
            currencyCode={currencyCode}
            value={amount}
            onChange={setAmount}
            invalid={isBlocked}
            autoFocus
          />
        </div>
        <div className="grid grid-cols-[11.75rem_1fr] items-start gap-near">
          <Field label={t.payoutDialogDate}>
            <DatePicker
              label={t.payoutDialogDate}
              value={pickedDay ?? today}
              onChange={(day) => setPickedDay(day === today ? undefined : day)}
              calendarSystem={brand.calendarSystem}
              countryCode={brand.countryCode}
              zone={zone}
              bound="past"
              disabled={dialog.saving}
            />
          </Field>
          <Field label={t.payoutDialogNote}>
            <Input
              id="payout-note"
              dir={note ? "auto" : undefined}
              maxLength={MAX_REASON_LENGTH}
              value={note}
              onChange={(event) => setNote(event.target.value)}
            />
          </Field>
        </div>
        {!isCounterStaff && mayOpenRecord && (
          <Caption>
            <RecordLink designerId={user.id} label={t.payoutDialogSeeWork} />
          </Caption>
        )}
        <Caption>{t.staffDrawerNote}</Caption>
      </FiguresAndFields>
    </AmountDialog>
  );
}

/**
 * Gets the same balance the checks use, so the amount owed that is shown here is also the limit
 * for the field. The wage has its own row only for salaried balances.
 */
function Summary({ balance }: { readonly balance: PayoutBalance }) {
  const t = useStrings();
  const { name, role } = balance.user;
  return (
    // Above the months, which scroll: it says whom the money goes to.
    <div className="sticky top-0 flex flex-col gap-near bg-popover pb-near">
      <p className="flex justify-between gap-group">
        <span className="shrink-0 text-muted-foreground">
          {isPaidAsCounterStaff(balance) ? t.staffDialogPerson : t.payoutDialogArtisan}
        </span>
        {/* Whole, because two names may differ only at their ends. */}
        <span className="min-w-0 text-end font-label wrap-anywhere">
          <bdi>{name}</bdi> · {roleLabel(role, t)}
        </span>
      </p>
      <Separator />
      <Rows>
        <Row label={t.payoutDialogEarned} value={<MoneyText money={balance.earned} />} />
        {balance.salaried && <Row label={t.payoutsColumnWage} value={<MoneyText money={balance.salaryAccrued} />} />}
        <Row label={t.payoutDialogAlreadyPaid} value={<MoneyText money={balance.paidOut} />} />
        <Row strong className="border-t pt-1.5" label={t.payoutDialogOwed} value={<MoneyText money={balance.owed} />} />
      </Rows>
    </div>
  );
}

/** False for what a cashier earned per garment before they became one. */
const isPaidAsCounterStaff = ({ salaried, user }: PayoutBalance): boolean => salaried && isSalariedStaffRole(user.role);

/**
 * Doesn't check access itself: both places that use it test mayOpenRecord first, and a new one has
 * to do the same.
 */
const RecordLink = ({ designerId, label }: { readonly designerId: string; readonly label: string }) => (
  <Link to={pathTo(ROUTES.artisan, { designerId })} className="text-primary underline underline-offset-4">
    {label}
  </Link>
);
