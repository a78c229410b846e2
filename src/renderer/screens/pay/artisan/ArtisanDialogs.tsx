/*
 * Shows whichever pay dialog is open for an artisan: voiding a payout, withdrawing a correction,
 * or correcting the pay of a step. The open dialog is held in the `writes` object passed in; its
 * `kind` picks the component and `dialogProps` is spread into it. A confirm hands the entered
 * values back to a `writes` method, so no dialog saves anything by itself. The correction dialog
 * also needs the step's present worth, which is worked out here on each render and caps a
 * deduction.
 */
import { useState } from "react";
import { correctedStepAmount } from "#shared/business/pay/corrections.ts";
import type { DesignerPayCorrection } from "#shared/collections/designer-pay-correction/designer-pay-correction.schema.ts";
import { type CurrencyCode, SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { type Money, money } from "#shared/utils/money.ts";
import { hasVisibleText } from "#shared/utils/text-folding.ts";
import { cn } from "#ui/components/cn.ts";
import { Field } from "#ui/components/Field.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyInput } from "#ui/components/MoneyInput.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { Segmented } from "#ui/components/Segmented.tsx";
import { newClientId } from "#ui/db/ids.ts";
import type { PayCorrectionInput } from "#ui/db/pay/correct-pay.ts";
import { GarmentText } from "#ui/features/order-actions/order-pieces.tsx";
import { type ArtisanWrites, type CorrectionTarget, decisionReason } from "#ui/screens/pay/artisan/useArtisanWrites.ts";
import { AmountDialog, CancelDialog, ReasonBox, type WritingDialog } from "#ui/screens/pay/dialog-frames.tsx";
import { garmentNumberOf } from "#ui/screens/pay/pieces.tsx";
import { VoidPayoutDialog } from "#ui/screens/pay/VoidPayoutDialog.tsx";
import { fill, fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface ArtisanDialogsProps {
  readonly writes: ArtisanWrites;
  readonly correctionsOf: (spellId: string) => readonly DesignerPayCorrection[];
  readonly currencyCode: CurrencyCode;
}

export function ArtisanDialogs({ writes, correctionsOf, currencyCode }: ArtisanDialogsProps) {
  const { dialog, dialogProps } = writes;
  if (!dialog) return null;
  if (dialog.kind === "void") {
    const { payout } = dialog;
    return <VoidPayoutDialog {...dialogProps} payout={payout} onConfirm={(why) => writes.confirmVoid(payout, why)} />;
  }
  if (dialog.kind === "withdraw") {
    const { correction } = dialog;
    const confirm = (reason: string) => writes.confirmWithdraw(correction, reason);
    return <WithdrawCorrectionDialog {...dialogProps} correction={correction} onConfirm={confirm} />;
  }
  // With "void" and "withdraw" handled above, what remains is a correction, the kind that carries
  // a `target`. A new kind needs its own branch before this line.
  const { target } = dialog;
  // Worked out during render instead of being stored when the dialog opens, so a correction that
  // arrives meanwhile moves the deduction limit too.
  const worthNow = money(correctedStepAmount(target.spell, correctionsOf(target.spell.id)), currencyCode);
  return <CorrectPayDialog {...dialogProps} target={target} worthNow={worthNow} onConfirm={writes.confirmCorrection} />;
}

interface CorrectPayDialogProps extends WritingDialog<PayCorrectionInput> {
  readonly target: CorrectionTarget;
  /** Follows the step's corrections while the dialog is open. */
  readonly worthNow: Money;
}

function CorrectPayDialog({ target: { spell, subject, redo }, worthNow, onConfirm, ...dialog }: CorrectPayDialogProps) {
  const t = useStrings();
  const { currencyCode } = worthNow;
  // `newClientId` is passed as an initializer, so it runs on mount and the id then stays put.
  // Pressing confirm again after a failed save sends the same id, not a second correction with a
  // new one.
  const [clientDesignerPayCorrectionId] = useState(newClientId);
  // A redo opens the form as a deduction, but the user can still switch to a bonus.
  const [type, setType] = useState<"bonus" | "deduction">(redo ? "deduction" : "bonus");
  // With a redo, the field starts at all the step is still worth: a worth of 500 prefills 500.
  // Without one it starts empty. The value is read on mount only, so a later change of `worthNow`
  // leaves the typed amount alone and shows up through `isTooMuch`.
  const [amount, setAmount] = useState(redo && worthNow.amount);
  const [reason, setReason] = useState(redo ? decisionReason(spell, redo, t) : "");

  // An empty field counts as 0, which keeps the confirm button blocked.
  const asked = amount ?? 0;
  const isDeduction = type === "deduction";
  // A deduction may take the whole worth but no more: with 300 left, 300 passes and 301 is
  // blocked. A bonus has no upper limit here.
  const isTooMuch = isDeduction && asked > worthNow.amount;
  const worth = { amount: <MoneyText money={worthNow} /> };
  const amountLabel = fill(t.designCorrectAmount, { currency: SUPPORTED_CURRENCIES[currencyCode].symbol });
  // Rebuilt on each render, so confirm sends what the form shows. The redo's id goes along only
  // with a deduction; after a switch to bonus the correction is saved without it, and RedoStatus
  // will not take it as the decision on that redo.
  const input: PayCorrectionInput = {
    clientDesignerPayCorrectionId,
    spellId: spell.id,
    type,
    amount: asked,
    reason: reason.trim(),
    redoAssignmentId: isDeduction ? redo?.id : undefined,
  };

  return (
    <AmountDialog
      {...dialog}
      title={fillNodes(t.designCorrectTitle, {
        ticket: <Latin className="font-mono">{garmentNumberOf(subject)}</Latin>,
      })}
      description={t.designCorrectBody}
      action={t.designCorrectConfirm}
      isBlocked={asked <= 0 || isTooMuch || !hasVisibleText(reason)}
      onConfirm={() => onConfirm(input)}
    >
      <div>
        {subject && <GarmentText garment={subject.garment} />}
        <p>{fillNodes(t.designCorrectWorthNow, worth)}</p>
      </div>
      <div className="self-start">
        <Segmented
          label={t.designCorrectType}
          value={type}
          onChange={setType}
          disabled={dialog.saving}
          options={[
            { value: "bonus", label: t.designCorrectBonus },
            { value: "deduction", label: t.designCorrectDeduction, tone: "warning" },
          ]}
        />
      </div>
      <div className="grid gap-tight">
        <Field label={amountLabel} required>
          <MoneyInput
            label={amountLabel}
            currencyCode={currencyCode}
            value={amount}
            onChange={setAmount}
            invalid={isTooMuch}
            autoFocus
          />
        </Field>
        <p className={cn("min-h-5 text-xs", isTooMuch ? "text-warning" : "text-muted-foreground")}>
          {isDeduction && fillNodes(t.designCorrectMaxDeduction, worth)}
        </p>
      </div>
      <Field label={t.designCorrectReason} hint={t.designCorrectReasonHint} required>
        <ReasonBox id="correct-pay-reason" value={reason} onChange={setReason} disabled={dialog.saving} />
      </Field>
    </AmountDialog>
  );
}

/**
 * `onConfirm` stays inside `dialog` and reaches CancelDialog through the spread, which is how the
 * withdrawal reason gets back to the caller. The `reason` taken out here is the one stored on the
 * correction. Any type other than "bonus" is worded as a deduction, so pass only bonuses and
 * deductions.
 */
function WithdrawCorrectionDialog({
  correction: { type, amount, reason },
  ...dialog
}: WritingDialog<string> & { readonly correction: DesignerPayCorrection }) {
  const t = useStrings();
  return (
    <CancelDialog
      {...dialog}
      title={t.designCorrectionWithdrawTitle}
      body={t.designCorrectionWithdrawBody}
      reasonLabel={t.designCorrectionWithdrawReason}
      reasonId="withdraw-correction-reason"
      keepLabel={t.designCorrectionWithdrawKeep}
      action={t.designCorrectionWithdrawConfirm}
    >
      {type === "bonus" ? t.designCorrectBonus : t.designCorrectDeduction} — <MoneyText money={amount} /> —{" "}
      <bdi>{reason}</bdi>
    </CancelDialog>
  );
}
