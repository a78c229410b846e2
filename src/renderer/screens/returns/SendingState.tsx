import { useLayoutEffect } from "react";
import { Spinner } from "#ui/components/Spinner.tsx";
import { addTypedPlace, type TypedPlace } from "#ui/components/typed-work.ts";
import { Notice } from "#ui/screens/returns/pieces.tsx";
import { useStrings } from "#ui/strings/language.tsx";

interface SendingStateProps {
  readonly isSaving: boolean;
  readonly isDropped: boolean;
  readonly refusal: string | undefined;
}

/** What is on its way can no longer be discarded, and the answer says what to hand over: nobody leaves before it comes. */
const ON_ITS_WAY: TypedPlace = { kind: "confirmation", hasTyped: () => true, ask: () => {} };

/**
 * The status of a request to head office. The live regions are always rendered, so that their changes are announced.
 */
export function SendingState({ isSaving, isDropped, refusal }: SendingStateProps) {
  const t = useStrings();
  useLayoutEffect(() => (isSaving ? addTypedPlace(ON_ITS_WAY) : undefined), [isSaving]);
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
