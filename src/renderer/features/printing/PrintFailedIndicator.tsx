import PrinterX from "lucide-react/icons/printer-x";
import { usePrintingHalted } from "#ui/boot/printing-halted.ts";
import { Button } from "#ui/components/Button.tsx";
import { useFailureReport, useLastFailure } from "#ui/features/printing/useFailureReport.ts";
import { useStrings } from "#ui/strings/language.tsx";

/**
 * What stays in the header of a failed print, after its toast has gone. Shows the toast again. While printing is switched
 * off, `PrintingHaltedIndicator` stands for both.
 */
export function PrintFailedIndicator() {
  const t = useStrings();
  const failure = useLastFailure();
  const halted = usePrintingHalted();
  const reportFailure = useFailureReport();
  if (!failure || halted) return null;
  return (
    // In a crowded header it gives up its text first, so that its coming moves nothing.
    <Button
      variant="destructive"
      size="sm"
      title={t.printFailedPill}
      className="min-w-11 shrink-1000 justify-start"
      onClick={() => reportFailure(failure)}
    >
      <PrinterX aria-hidden />
      <span className="truncate">{t.printFailedPill}</span>
    </Button>
  );
}
