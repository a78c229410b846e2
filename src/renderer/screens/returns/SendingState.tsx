import { Spinner } from "#ui/components/Spinner.tsx";
import { Notice } from "#ui/screens/returns/pieces.tsx";
import { useStrings } from "#ui/strings/language.tsx";

interface SendingStateProps {
  readonly isSaving: boolean;
  readonly isDropped: boolean;
  readonly refusal: string | undefined;
}

/**
 * The status of a request to head office. The live regions are always rendered, so that their changes are announced.
 */
export function SendingState({ isSaving, isDropped, refusal }: SendingStateProps) {
  const t = useStrings();
  return (
    <>
      <div role="status" className="flex items-center gap-near text-muted-foreground empty:hidden">
        {isSaving && <Spinner aria-hidden />}
        {isSaving && t.retSaving}
      </div>
      <div role="alert" className="empty:hidden">
        {isDropped && <Notice role="presentation">{t.retDropped}</Notice>}
        {refusal && (
          <Notice role="presentation" tone="destructive">
            <p className="font-title">{t.retRefusedLead}</p>
            {refusal}
          </Notice>
        )}
      </div>
    </>
  );
}
