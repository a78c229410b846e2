import { useEffect, useRef, useState } from "react";
import { tryInvoke } from "#bridge/page/client.ts";
import type { PrintJob } from "#bridge/print-job.ts";
import { resolveRouting } from "#shared/printing/printer-routing.ts";
import { usePrintingHalted } from "#ui/boot/printing-halted.ts";
import { sendTagJobs } from "#ui/features/printing/send-job.ts";
import { useFailureReport } from "#ui/features/printing/useFailureReport.ts";
import { usePrintPreview } from "#ui/features/printing/usePrintPreview.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function useTagPrinting() {
  const halted = usePrintingHalted();
  const preview = usePrintPreview();
  const reportFailure = useFailureReport();
  const [state, setState] = useState<{ printing: boolean; sent?: number }>({ printing: false });
  const isRunning = useRef(false);

  /** Resolves to whether all of them were printed, or opened in a preview. */
  async function print(jobs: readonly PrintJob[]): Promise<boolean> {
    if (halted || isRunning.current || jobs.length === 0) return false;
    isRunning.current = true;
    setState({ printing: true });
    const result = await sendTagJobs(jobs, preview);
    isRunning.current = false;
    setState({ printing: false, sent: !preview && result.sent > 0 ? result.sent : undefined });
    if (result.failure) reportFailure(result.failure);
    return !result.failure;
  }

  return { ...state, print, halted };
}

/** `undefined` while it is not known. */
export function useLabelPrinterName(): string | undefined {
  const t = useStrings();
  const [printer, setPrinter] = useState<{ readonly name: string | undefined }>();
  useEffect(() => {
    void Promise.all([tryInvoke("print:get-routing"), tryInvoke("print:printers")]).then(([routing, printers]) => {
      if (!routing.ok) return;
      const routed = resolveRouting(routing.value, "product_tag");
      const listed = printers.ok ? printers.value.find(({ name }) => name === routed) : undefined;
      setPrinter({ name: listed?.displayName || routed });
    });
  }, []);
  return printer && (printer.name || t.settingsPrinterSystemDefault);
}
