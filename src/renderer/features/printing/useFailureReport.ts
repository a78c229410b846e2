import { useSyncExternalStore } from "react";
import { useNavigate } from "react-router";
import { toast } from "sonner";
import type { PrintFault } from "#shared/printing/print-fault.ts";
import { isolateForDisplay } from "#shared/utils/bidi.ts";
import { watchedValue } from "#shared/utils/watched-value.ts";
import type { PrintFailure } from "#ui/features/printing/print-outcome.ts";
import { ROUTES } from "#ui/routes/route-table.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { StringKey } from "#ui/strings/string-table.ts";

const TEXT_OF_FAULT = {
  no_printer: "printNoPrinter",
  no_response: "printNoResponse",
} as const satisfies Record<PrintFault, StringKey>;

const lastFailure = watchedValue<PrintFailure | undefined>(undefined);

export const useLastFailure = () => useSyncExternalStore(lastFailure.subscribe, lastFailure.get);

/** Longer than a plain toast, to leave time for its button. */
const SHOWN_MS = 10_000;

let shown: string | number | undefined;

function clearFailure(): void {
  if (shown !== undefined) toast.dismiss(shown);
  shown = undefined;
  lastFailure.set(undefined);
}

/**
 * A failed print is a toast on every screen: it comes some seconds after the press, when it may move nothing, and often
 * when its screen has been left. The toast covers a part of the menu, so it goes by itself; `PrintFailedIndicator` stays
 * until the toast is closed or something else is printed.
 */
export function useFailureReport() {
  const t = useStrings();
  const navigate = useNavigate();

  function reportFailure(failure: PrintFailure): void {
    const { code, reason, fault } = failure;
    const text = code === "PRINTING_HALTED" ? t.printingHaltedNotice : fault ? t[TEXT_OF_FAULT[fault]] : reason;
    // Each order would add another of the same, until they cover the screen.
    clearFailure();
    lastFailure.set(failure);
    shown = toast.error(t.printFailed, {
      description: isolateForDisplay(text),
      duration: SHOWN_MS,
      // Also called for a toast that a later one has replaced.
      onDismiss: ({ id }) => id === shown && clearFailure(),
      // The text sends the person to the settings, whose place in the menu is under the toast.
      action: fault === "no_printer" && {
        label: t.navSettings,
        onClick: () => void navigate(ROUTES.settings.path),
      },
    });
  }

  return { reportFailure, clearFailure };
}
