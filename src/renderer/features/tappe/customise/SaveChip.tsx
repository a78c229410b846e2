import Check from "lucide-react/icons/check";
import CircleAlert from "lucide-react/icons/circle-alert";
import { Button } from "#ui/components/Button.tsx";
import { Spinner } from "#ui/components/Spinner.tsx";
import type { SaveStatus } from "#ui/features/tappe/customise/design-saver.ts";
import { tappeWriteErrorText } from "#ui/features/tappe/write-error-text.ts";
import { useStrings } from "#ui/strings/language.tsx";

const CHECK = <Check aria-hidden className="size-4 text-success" />;
const LOOKS = {
  saving: { text: "tdSaving", sign: <Spinner aria-hidden /> },
  dirty: { text: "tdUnsaved", sign: <span className="m-1 size-2 rounded-full bg-warning" /> },
  saved: { text: "tdSavedState", sign: CHECK },
  upToDate: { text: "tdUpToDate", sign: CHECK },
} as const;

export function SaveChip({ status, onRetry }: { readonly status: SaveStatus; readonly onRetry: () => void }) {
  const t = useStrings();
  return (
    <div role="status" className="flex min-w-40 shrink-0 items-center gap-near font-label">
      {status.kind === "error" ? (
        <>
          <CircleAlert aria-hidden className="size-4 text-destructive" />
          <span className="text-destructive">{tappeWriteErrorText(t, status.code)}</span>
          <Button variant="outline" size="sm" onClick={onRetry}>
            {t.tdRetry}
          </Button>
        </>
      ) : (
        <>
          {LOOKS[status.kind].sign}
          {t[LOOKS[status.kind].text]}
        </>
      )}
    </div>
  );
}
