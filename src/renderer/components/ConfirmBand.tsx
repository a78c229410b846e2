import { useEffect } from "react";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { useStrings } from "#ui/strings/language.tsx";

/** Asks "are you sure" inside a dialog that is already open; elsewhere use `ConfirmDialog`. Cancel has the focus. */
export function ConfirmBand({
  question,
  action,
  disabled,
  onCancel,
  onConfirm,
}: {
  readonly question: string;
  readonly action: string;
  readonly disabled: boolean;
  readonly onCancel: () => void;
  readonly onConfirm: () => void;
}) {
  const t = useStrings();
  useEffect(() => {
    function cancelOnEscape(event: KeyboardEvent) {
      if (event.key !== "Escape") return;
      // Otherwise the dialog around the band would close too.
      event.stopPropagation();
      if (!disabled) onCancel();
    }
    // On the window, because the focus may have moved to a field of the dialog since the question was asked.
    window.addEventListener("keydown", cancelOnEscape, true);
    return () => window.removeEventListener("keydown", cancelOnEscape, true);
  }, [disabled, onCancel]);
  return (
    <Alert variant="warning">
      <p>{question}</p>
      <div className="mt-near flex gap-near">
        <Button variant="outline" size="sm" autoFocus disabled={disabled} onClick={onCancel}>
          {t.cancel}
        </Button>
        <Button variant="destructive" size="sm" disabled={disabled} onClick={onConfirm}>
          {action}
        </Button>
      </div>
    </Alert>
  );
}
