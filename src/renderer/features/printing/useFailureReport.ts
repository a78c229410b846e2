import { useEffect, useRef, useState } from "react";
import { toast } from "sonner";
import { isolateForDisplay } from "#shared/utils/bidi.ts";
import type { PrintFailure } from "#ui/features/printing/print-outcome.ts";
import { useStrings } from "#ui/strings/language.tsx";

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

  function reportFailure({ code, reason }: PrintFailure): void {
    const text = code === "PRINTING_HALTED" ? t.printingHaltedNotice : reason;
    if (isShown.current) setFailure(text);
    else toast.error(t.printFailed, { description: isolateForDisplay(text) });
  }

  return { failure, reportFailure, clearFailure: () => setFailure(undefined) };
}
