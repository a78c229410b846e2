import PrinterX from "lucide-react/icons/printer-x";
import { Button } from "#ui/components/Button.tsx";
import { useFailureReport, useLastFailure } from "#ui/features/printing/useFailureReport.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** What stays in the header of a failed print, after its toast has gone. Shows the toast again. */
export function PrintFailedIndicator() {
  const t = useStrings();
  const failure = useLastFailure();
  const { reportFailure } = useFailureReport();
  if (!failure) return null;
  return (
    <Button variant="destructive" size="sm" onClick={() => reportFailure(failure)}>
      <PrinterX aria-hidden />
      {t.printFailedPill}
    </Button>
  );
}
