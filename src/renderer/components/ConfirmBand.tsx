import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { useStrings } from "#ui/strings/language.tsx";

/** Asks once more before something is taken away. The keyboard starts on the way out. */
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
