import { useEffect, useRef, useState } from "react";
import { useNavigate } from "react-router";
import { toast } from "sonner";
import type { PrintFault } from "#shared/printing/print-fault.ts";
import { isolateForDisplay } from "#shared/utils/bidi.ts";
import type { PrintFailure } from "#ui/features/printing/print-outcome.ts";
import { ROUTES } from "#ui/routes/route-table.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { StringKey } from "#ui/strings/string-table.ts";

const TEXT_OF_FAULT = {
  no_printer: "printNoPrinter",
  no_response: "printNoResponse",
} as const satisfies Record<PrintFault, StringKey>;

/**
 * The text of a screen's last failed print. A print can outlast its screen; its failure is then a toast, which stays until
 * it is closed.
 */
export function useFailureReport() {
  const t = useStrings();
  const navigate = useNavigate();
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
    else {
      toast.error(t.printFailed, {
        // Each order would add another of the same, until they cover the screen.
        id: text,
        description: isolateForDisplay(text),
        duration: Infinity,
        // The text sends the person to the settings, whose place in the menu is under the toast.
        action: fault === "no_printer" && {
          label: t.navSettings,
          onClick: () => void navigate(ROUTES.settings.path),
        },
      });
    }
  }

  return { failure, reportFailure, clearFailure: () => setFailure(undefined) };
}
