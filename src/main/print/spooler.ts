import type { PrintPaper } from "#bridge/print-job.ts";
import type { Clock } from "#main/clock.ts";
import type { PendingPrintJob } from "#main/print/print-windows.ts";
import type { PrintOptions, ShellPrinting } from "#main/shell/shell.ts";
import { PAPER_SIZE_MM } from "#shared/constants/papers.ts";
import { type AppError, appError } from "#shared/errors.ts";
import type { PrintFault } from "#shared/printing/print-fault.ts";

export const PRINT_TIMEOUT = 60_000;
const MICRONS_PER_MM = 1000;
const NO_REASON = "the printer system gave no reason (the print window may not have finished loading)";
/** How the printing systems say that no printer is chosen, or that the chosen one is not installed. */
const NO_PRINTER = /no default destination|destination that does not exist|class does not exist|no printer|deviceName/i;

const PRINT_PAGE_SIZE: Readonly<Record<PrintPaper, PrintOptions["pageSize"]>> = {
  a4: "A4",
  a5: "A5",
  a6: "A6",
  letter: "Letter",
  // Only the roll's driver knows how wide and long its page is.
  roll80: undefined,
  label50: micronsOf(PAPER_SIZE_MM.label50),
  tag50x25: micronsOf(PAPER_SIZE_MM.tag50x25),
};

interface SpoolOptions {
  /** Otherwise through the system's print dialog. */
  readonly silent: boolean;
  readonly printer?: string | undefined;
  readonly copies?: number | undefined;
}

/** Resolves to true once the printing system has the page, and to false when the operator cancelled its dialog. */
export async function sendToSpooler(
  { printing, clock }: { readonly printing: ShellPrinting; readonly clock: Clock },
  { window, payload, lost }: PendingPrintJob,
  sending: SpoolOptions,
): Promise<boolean> {
  let stopWaiting = () => {};
  const timeout = new Promise<never>((_, reject) => {
    // No timeout with a dialog: the operator may take any time, and the paper would print after we reported a failure.
    if (!sending.silent) return;
    stopWaiting = clock.after(PRINT_TIMEOUT, () => reject(failure("The printer did not respond.", "no_response")));
  });
  const sent = printing.print(window.page, printOptions(sending, payload.paper)).catch(refusal);
  try {
    return await Promise.race([sent, lost, timeout]);
  } finally {
    stopWaiting();
  }
}

/** Never a margin, a scale or an orientation: the page's stylesheet decides those. */
function printOptions({ silent, printer, copies }: SpoolOptions, paper: PrintPaper | null): PrintOptions {
  const pageSize = paper === null ? undefined : PRINT_PAGE_SIZE[paper];
  return {
    silent,
    ...(printer === undefined ? {} : { printer }),
    ...(copies === undefined ? {} : { copies }),
    ...(pageSize === undefined ? {} : { pageSize }),
  };
}

function refusal(error: unknown): never {
  const reason = error instanceof Error ? error.message.trim() : "";
  throw failure(
    `The document could not be printed: ${reason || NO_REASON}`,
    NO_PRINTER.test(reason) ? "no_printer" : undefined,
  );
}

const failure = (message: string, printFault?: PrintFault): AppError =>
  appError("INTERNAL_ERROR", message, printFault && { printFault });

function micronsOf({ width, height }: { readonly width: number; readonly height: number }) {
  return { width: Math.round(width * MICRONS_PER_MM), height: Math.round(height * MICRONS_PER_MM) };
}
