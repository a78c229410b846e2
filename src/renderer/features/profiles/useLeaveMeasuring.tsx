import { useState } from "react";
import { ConfirmDialog } from "#ui/components/ConfirmDialog.tsx";
import { useStrings } from "#ui/strings/language.tsx";

/**
 * Closes a dialog in which a customer is measured, and asks first if that throws typed measurements away. Render
 * `question` inside the dialog.
 */
export function useLeaveMeasuring(hasTyped: boolean, onClose: () => void) {
  const t = useStrings();
  const [isAsking, setAsking] = useState(false);
  return {
    leave: () => (hasTyped ? setAsking(true) : onClose()),
    question: isAsking && (
      <ConfirmDialog
        title={t.profileDiscardTitle}
        body={t.profileDiscardBody}
        action={t.orderDiscardChanges}
        variant="destructive"
        onConfirm={onClose}
        onClose={() => setAsking(false)}
      />
    ),
  };
}
