import { useSyncExternalStore } from "react";
import { useNavigate } from "react-router";
import { toast } from "sonner";
import type { PrintFault } from "#shared/printing/print-fault.ts";
import { isolateForDisplay } from "#shared/utils/bidi.ts";
import { watchedValue } from "#shared/utils/watched-value.ts";
import type { PrintFailure } from "#ui/features/printing/print-outcome.ts";
import { ROUTES } from "#ui/routes/route-table.ts";
import { fill } from "#ui/strings/fill.ts";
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
/** A printer may fail all day, and the toast must not cover the screen. */
const MAX_NAMED = 5;

let shown: string | number | undefined;

function dismissToast(): void {
  const toastId = shown;
  shown = undefined;
  if (toastId !== undefined) toast.dismiss(toastId);
}

function clearFailure(): void {
  dismissToast();
  lastFailure.set(undefined);
}

/** Call it after every print or preview. What was missing stays missing until it is there itself. */
export function noteSent(papers: readonly string[]): void {
  const failure = lastFailure.get();
  const missing = failure?.papers?.filter((paper) => !papers.includes(paper)) ?? [];
  if (failure && missing.length > 0) lastFailure.set({ ...failure, papers: missing });
  else clearFailure();
}

/**
 * A failed print is a toast on every screen: it comes some seconds after the press, when it may move nothing, and often
 * when its screen has been left. The toast covers a part of the menu, so it goes by itself; `PrintFailedIndicator` stays
 * until the toast is closed, or the paper is printed or opened in a preview.
 */
export function useFailureReport() {
  const t = useStrings();
  const navigate = useNavigate();

  return function reportFailure(failure: PrintFailure): void {
    const { code, reason, fault, papers = [] } = failure;
    const text = code === "PRINTING_HALTED" ? t.printingHaltedNotice : fault ? t[TEXT_OF_FAULT[fault]] : reason;
    const missing = [...new Set([...papers, ...(lastFailure.get()?.papers ?? [])])];
    // Each order would add another of the same, until they cover the screen.
    dismissToast();
    lastFailure.set({ ...failure, papers: missing });
    const title = papers.length > 0 ? fill(t.printFailedPapers, { papers: shortList(missing) }) : t.printFailed;
    shown = toast.error(title, {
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
  };
}

/** The latest papers. An order's number stands for those of its garments, and no number breaks at its hyphen. */
function shortList(papers: readonly string[]): string {
  const named = papers.filter((paper) => !papers.some((other) => paper.startsWith(`${other}-`)));
  return [...named.slice(0, MAX_NAMED), ...(named.length > MAX_NAMED ? ["…"] : [])]
    .join(" · ")
    .replaceAll("-", "-\u2060");
}
