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

let shown: string | number | undefined;

function clearFailure(): void {
  if (shown !== undefined) toast.dismiss(shown);
  shown = undefined;
}

/**
 * A failed print is a toast on every screen: it comes some seconds after the press, when it may move nothing, and often
 * when its screen has been left. It stays until it is closed or something else is printed.
 */
export function useFailureReport() {
  const t = useStrings();
  const navigate = useNavigate();

  function reportFailure({ code, reason, fault }: PrintFailure): void {
    const text = code === "PRINTING_HALTED" ? t.printingHaltedNotice : fault ? t[TEXT_OF_FAULT[fault]] : reason;
    // Each order would add another of the same, until they cover the screen.
    clearFailure();
    shown = toast.error(t.printFailed, {
      description: isolateForDisplay(text),
      duration: Infinity,
      // The text sends the person to the settings, whose place in the menu is under the toast.
      action: fault === "no_printer" && {
        label: t.navSettings,
        onClick: () => void navigate(ROUTES.settings.path),
      },
    });
  }

  return { reportFailure, clearFailure };
}
