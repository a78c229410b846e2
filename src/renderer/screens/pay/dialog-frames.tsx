/*
 * Provides the shared frames for pay dialogs that write: one for entering an amount, one for
 * cancelling something with a reason. The caller mounts a dialog to open it, owns the saving flag
 * and the error, and does the write in its confirm callback. The frames block the button while
 * input is missing or blocked, and swap its label while saving.
 */
import { type ReactNode, useState } from "react";
import { MAX_REASON_LENGTH } from "#shared/constants/field-limits.ts";
import { hasVisibleText } from "#shared/utils/text-folding.ts";
import { Caption } from "#ui/components/Caption.tsx";
import { cn } from "#ui/components/cn.ts";
import { ConfirmDialog } from "#ui/components/ConfirmDialog.tsx";
import { Field } from "#ui/components/Field.tsx";
import { Textarea } from "#ui/components/Input.tsx";
import { WriteDialog } from "#ui/components/WriteDialog.tsx";
import { useStrings } from "#ui/strings/language.tsx";

/** What a screen gives to a dialog that writes. Render the dialog to open it. */
export interface WritingDialog<Input> {
  readonly saving: boolean;
  readonly error: string | undefined;
  /** Resolves to whether it was written. The dialog then closes, or stays open with what was typed. */
  readonly onConfirm: (input: Input) => Promise<boolean>;
  readonly onClose: () => void;
}

/**
 * Its confirm takes no argument, since the fields are passed as children and the caller holds
 * their values.
 */
interface AmountDialogProps extends WritingDialog<void> {
  readonly title: ReactNode;
  readonly description: string;
  readonly action: string;
  /**
   * Decided by the caller, because the frame does not look into its children.
   */
  readonly isBlocked: boolean;
  readonly notices?: ReactNode;
  readonly className?: string;
  readonly children: ReactNode;
}

export function AmountDialog({ action, isBlocked, saving, onConfirm, className, ...frame }: AmountDialogProps) {
  const t = useStrings();

  // The dialog closes only when the confirm resolves to true; on false it stays mounted, so the
  // typed values survive for another try. The maximum height subtracts the same top margin plus
  // 1rem: in a viewport 60rem high the margin is 30 - 23 = 7rem and the height at most 52rem,
  // which leaves 1rem free below.
  return (
    <WriteDialog
      {...frame}
      className={cn(
        "mt-[max(1rem,50dvh-23rem)] max-h-[calc(100dvh-1rem-max(1rem,50dvh-23rem))] sm:max-w-lg",
        className,
      )}
      action={saving ? t.paymentWorking : action}
      canSubmit={!isBlocked}
      isBusy={saving}
      onSubmit={async () => (await onConfirm()) && frame.onClose()}
    />
  );
}

interface CancelDialogProps extends WritingDialog<string> {
  readonly title: string;
  readonly body: string;
  readonly reasonLabel: string;
  readonly reasonId: string;
  /**
   * Labels the button that backs out. A plain "cancel" would be ambiguous in a dialog that itself
   * cancels something.
   */
  readonly keepLabel: string;
  readonly action: string;
  /** What is cancelled, in one line. */
  readonly children: ReactNode;
}

/** Asks for the reason why a payout or a correction is cancelled. */
export function CancelDialog({
  reasonLabel,
  reasonId,
  keepLabel,
  action,
  saving,
  children,
  ...props
}: CancelDialogProps) {
  const t = useStrings();
  const [reason, setReason] = useState("");
  // A reason of nothing but blanks does not count, so the button stays blocked and the hint stays
  // visible. The text is trimmed only on confirming, which leaves spaces alone while somebody
  // types.
  const hasReason = hasVisibleText(reason);
  return (
    <ConfirmDialog
      {...props}
      variant="destructive"
      action={saving ? t.paymentWorking : action}
      cancelLabel={keepLabel}
      canConfirm={hasReason}
      isBusy={saving}
      onConfirm={() => props.onConfirm(reason.trim())}
    >
      <p className="rounded-control bg-muted px-field py-near wrap-anywhere">{children}</p>
      <div className="grid gap-tight">
        <Field label={reasonLabel} required>
          <ReasonBox id={reasonId} value={reason} onChange={setReason} disabled={saving} />
        </Field>
        <div className="min-h-5">{!hasReason && <Caption>{t.payoutVoidReasonRequired}</Caption>}</div>
      </div>
    </ConfirmDialog>
  );
}

interface ReasonBoxProps {
  readonly id: string;
  readonly value: string;
  readonly onChange: (reason: string) => void;
  readonly disabled: boolean;
}

/**
 * The direction follows the text once there is some; while empty it is left unset, so the box
 * keeps the direction of the page around it. The length limit is the same one that cuts composed
 * reasons.
 */
export const ReasonBox = ({ onChange, ...props }: ReasonBoxProps) => (
  <Textarea
    {...props}
    rows={2}
    dir={props.value ? "auto" : undefined}
    maxLength={MAX_REASON_LENGTH}
    onChange={(event) => onChange(event.target.value)}
  />
);
