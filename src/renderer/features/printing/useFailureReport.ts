import { useEffect, useRef, useState } from "react";
import { toast } from "sonner";
import type { PrintFault } from "#shared/printing/print-fault.ts";
import { isolateForDisplay } from "#shared/utils/bidi.ts";
import type { PrintFailure } from "#ui/features/printing/print-outcome.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { StringKey } from "#ui/strings/string-table.ts";

const TEXT_OF_FAULT = {
  no_printer: "printNoPrinter",
  no_response: "printNoResponse",
} as const satisfies Record<PrintFault, StringKey>;

/** The text of a screen's last failed print. A print can outlast its screen; its failure is then a toast. */
export function useFailureReport() {
  const t = useStrings();
  const [failure, setFailure] = useState<string>();
  const isShown = useRef(false);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);

  function reportFailure({ code, reason, fault }: PrintFailure): void {
    const text = code === "PRINTING_HALTED" ? t.printingHaltedNotice : fault ? t[TEXT_OF_FAULT[fault]] : reason;
    if (isShown.current) setFailure(text);
    else toast.error(t.printFailed, { description: isolateForDisplay(text) });
  }

  return { failure, reportFailure, clearFailure: () => setFailure(undefined) };
}
