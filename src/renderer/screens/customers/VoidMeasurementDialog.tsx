/*
 * Adds a required reason to a ConfirmDialog and passes it on trimmed, once it has visible text.
 */
import { useState } from "react";
import { MAX_REASON_LENGTH } from "#shared/constants/field-limits.ts";
import { hasVisibleText } from "#shared/utils/text-folding.ts";
import { ConfirmDialog } from "#ui/components/ConfirmDialog.tsx";
import { Field } from "#ui/components/Field.tsx";
import { Input } from "#ui/components/Input.tsx";
import { useStrings } from "#ui/strings/language.tsx";

/** Asks why a measurement is voided. After a failed write the dialog stays open, with the reason as typed. */
export function VoidMeasurementDialog({
  onVoid,
  ...dialog
}: {
  readonly isBusy: boolean;
  readonly error: string | undefined;
  readonly onVoid: (reason: string) => Promise<boolean>;
  readonly onClose: () => void;
}) {
  const t = useStrings();
  const [reason, setReason] = useState("");
  // Keeps the error away until the first attempt to confirm, so an untouched box is not marked as
  // wrong.
  const [wasSubmitted, setSubmitted] = useState(false);
  // Worked out on each render, so the error goes as soon as visible text is typed and returns if
  // it is removed.
  const isMissing = wasSubmitted && !hasVisibleText(reason);
  const confirm = () => {
    setSubmitted(true);
    // A blank reason gives false and onVoid is not called. For "  torn " it is called with "torn",
    // and its promise goes back to ConfirmDialog.
    return hasVisibleText(reason) && onVoid(reason.trim());
  };
  return (
    <ConfirmDialog
      {...dialog}
      title={t.profileVoid}
      body={t.profileVoidConfirm}
      action={t.profileVoid}
      variant="destructive"
      onConfirm={confirm}
    >
      <Field
        label={t.profileVoidReason}
        required
        error={isMissing ? t.profileVoidReasonRequired : undefined}
        reserveError
      >
        <Input
          value={reason}
          onValueChange={setReason}
          maxLength={MAX_REASON_LENGTH}
          disabled={dialog.isBusy}
          aria-invalid={isMissing}
        />
      </Field>
    </ConfirmDialog>
  );
}
