/*
 * Prints documents silently or opens them as previews. A request is refused if printing is halted;
 * otherwise it is split into groups, and each group is laid out in a window of its own. A silent
 * group goes to the spooler and its window is discarded, while a preview stays until its page
 * prints or closes it. Failures are collected group by group and thrown as one error at the end.
 * Requests share the print windows and a shutdown counter, which stops running requests from
 * opening more windows.
 */
import type { AcceptedRequestOf, PrintPayload } from "#bridge/contract.ts";
import type { PrintDocument, PrintJob } from "#bridge/print-job.ts";
import type { pushToRenderer } from "#main/ipc/push.ts";
import { logger } from "#main/log/logger.ts";
import { groupByDestination, groupByPaper, type PrintGroup } from "#main/print/groups.ts";
import { createPrintWindows, unknownJob, type PrintWindowsOptions } from "#main/print/print-windows.ts";
import type { PrinterSettings } from "#main/print/printer-settings.ts";
import { sendToSpooler } from "#main/print/spooler.ts";
import { WARM_UP_JOB } from "#main/print/warm-up-job.ts";
import type { Shell, ShellPage, ShellWindow } from "#main/shell/shell.ts";
import { type AppError, appError, toAppError } from "#shared/errors.ts";
import { positionsOf } from "#shared/printing/print-fault.ts";

/** Late enough not to slow down the main window's start, and early enough to finish before the first order. */
export const WARM_UP_DELAY = 10_000;

/**
 * Given to each group that had not started at shutdown. Equal messages merge in printDocument, so
 * the sentence appears once however many groups are left.
 */
const CLOSED_TOO_EARLY = "The till closed before everything was printed.";

/** A group that was not printed. */
interface Failure {
  readonly error: AppError;
  readonly documents: readonly PrintDocument[];
}

interface PrintServiceOptions extends PrintWindowsOptions {
  readonly shell: Pick<Shell, "createWindow" | "printing">;
  readonly settings: Pick<PrinterSettings, "readPrinterRouting" | "readPrintingHalted">;
  readonly push: typeof pushToRenderer;
}

export type PrintService = ReturnType<typeof createPrintService>;

/** The only code that prints. Requests run in parallel; the groups of one request run one after another. */
export function createPrintService(options: PrintServiceOptions) {
  const { shell, settings, clock, push } = options;
  const windows = createPrintWindows(options);
  const spooler = { printing: shell.printing, clock };
  // Does nothing until a warm-up is scheduled, so a shutdown can call it at any time.
  let cancelWarmUp = () => {};
  /** Incremented when all windows are destroyed, so that a running request opens no more of them. */
  let shutdowns = 0;

  async function printDocument({ job, copies, preview = false }: AcceptedRequestOf<"print:document">): Promise<void> {
    // Comes before the choice between printing and preview, so both are refused.
    if (await settings.readPrintingHalted()) {
      logger.info("print", "refused: printing is halted on this terminal", {
        documents: job.documents.length,
        preview,
      });
      throw appError("PRINTING_HALTED", "Printing is switched off on this terminal.");
    }
    const failures = preview ? await openPreviews(job) : await printSilently(job, copies);
    // Keyed by message, so each reason is kept once, in order of first appearance: "Jammed",
    // "Jammed", "Out of paper" leaves two.
    const [first, ...others] = new Map(failures.map(({ error }) => [error.message, error])).values();
    if (first) {
      // Different reasons fit in no single sentence of a screen, which then shows this text.
      const message = [first, ...others].map((error) => error.message).join(" ");
      // Taken from all failures, not from the merged reasons, so that no unprinted document is
      // left out.
      const missing = failures.flatMap(({ documents }) => documents);
      // The first error's params are passed on only if it is the sole reason, as they would not
      // describe the others. The positions refer to the whole job: "0 1 3" means its first, second
      // and fourth documents.
      throw appError("INTERNAL_ERROR", message, {
        ...(others.length === 0 && first.params),
        unprinted: positionsOf(missing, job.documents),
      });
    }
    // Reached only if no group failed. A preview is reported later, by printPreviewNow.
    if (!preview) reportPrinted(job);
  }

  function reportPrinted({ reference }: PrintJob): void {
    if (reference !== undefined) push("print:printed", { reference });
  }

  async function printSilently(job: PrintJob, copies: number | undefined): Promise<Failure[]> {
    const groups = groupByDestination(job.documents, await settings.readPrinterRouting());
    return failuresOfEach(groups, (group) => renderAndPrint(job, group, copies));
  }

  async function renderAndPrint(job: PrintJob, group: PrintGroup, copies: number | undefined): Promise<void> {
    const { printer, paper = null } = group;
    const documents = group.documents.length;
    try {
      const pending = await windows.openPrintWindow(payloadOf(job, group));
      // The window is discarded whether the spooler succeeds or fails. If opening fails, there is
      // no pending job here to discard.
      await sendToSpooler(spooler, pending, { silent: true, printer, copies }).finally(() =>
        windows.discardPrintJob(pending),
      );
    } catch (error) {
      logger.error("print", "printing failed", { documents, reason: failureText(error) });
      // Thrown again so that failuresOfEach records the group as failed.
      throw error;
    }
    const routed = printer !== undefined;
    logger.info("print", "documents sent to the printer", { documents, routed, paper, copies: copies ?? 1 });
  }

  async function openPreviews(job: PrintJob): Promise<Failure[]> {
    const groups = groupByPaper(job.documents);
    const opened: ShellWindow[] = [];
    const failures = await failuresOfEach(groups, async (group) => {
      // The index counts windows that did open: if the second of three groups fails, the third
      // becomes 2 of 3.
      const place = { preview: true, previewIndex: opened.length + 1, previewCount: groups.length };
      const { window } = await windows.openPrintWindow({ ...payloadOf(job, group), ...place });
      if (opened.length === 0) window.show();
      else window.showInactive();
      opened.push(window);
      logger.info("print", "preview opened", { documents: group.documents.length, paper: group.paper ?? null });
    });
    const [first] = opened;
    // The operator may have closed the first preview while the others were opening, and a
    // destroyed window cannot be focused.
    if (first && !first.isDestroyed()) first.focus();
    return failures;
  }

  /** A group that fails does not stop the next. */
  async function failuresOfEach(groups: readonly PrintGroup[], handle: (group: PrintGroup) => Promise<void>) {
    const failures: Failure[] = [];
    // A counter, not a flag: a request compares it with the value at its own start, so a later
    // request is not stopped by an earlier shutdown.
    const shutdownsBefore = shutdowns;
    for (const group of groups) {
      const { documents } = group;
      // Checked again before each group, because the shutdown can happen while the previous one is
      // awaited. A rejection is turned into an entry, so the loop goes on.
      if (shutdowns === shutdownsBefore)
        await handle(group).catch((error: unknown) => void failures.push({ error: toAppError(error), documents }));
      else failures.push({ error: appError("INTERNAL_ERROR", CLOSED_TOO_EARLY), documents });
    }
    return failures;
  }

  async function printPreviewNow(jobId: string, page: ShellPage): Promise<boolean> {
    // Finds the job only for the page that owns the preview, and not for a silent print.
    const pending = windows.previewOwnedBy(jobId, page);
    if (!pending) throw unknownJob("That print job is not open for preview.");
    const isSent = await sendToSpooler(spooler, pending, { silent: false }).catch((error: unknown) => {
      logger.error("print", "printing from the preview failed", { reason: failureText(error) });
      throw error;
    });
    // Cancelling is not an error: the preview stays open, as it does after a failure, and can be
    // printed again.
    if (!isSent) {
      logger.info("print", "the operator cancelled the print dialog");
      return false;
    }
    logger.info("print", "preview sent to the printer", { documents: pending.payload.job.documents.length });
    reportPrinted(pending.payload.job);
    windows.discardPrintJob(pending);
    return true;
  }

  /** Lays out a receipt and discards it, so that the day's first print is as fast as the others. */
  async function warmUp(): Promise<void> {
    if (await settings.readPrintingHalted()) return;
    const pending = await windows.openPrintWindow(payloadOf(WARM_UP_JOB, { ...WARM_UP_JOB, paper: undefined }));
    try {
      // warmUp is optional in the shell; without it the race ends at once. Otherwise pending.lost
      // can end the wait too.
      await Promise.race([shell.printing.warmUp?.(pending.window.page), pending.lost]);
    } finally {
      windows.discardPrintJob(pending);
    }
    logger.info("print", "printing is warmed up");
  }

  return {
    printDocument,
    printPreviewNow,
    takePrintJob: windows.takePrintJob,
    signalPrintReady: windows.signalPrintReady,
    signalPrintFailed: windows.signalPrintFailed,

    closePrintPreview(jobId: string, page: ShellPage): void {
      const pending = windows.previewOwnedBy(jobId, page);
      // A close request can arrive after the job has been discarded, so it is only logged.
      if (pending) windows.discardPrintJob(pending);
      else logger.debug("print", "close arrived for a preview that is no longer open");
    },

    listPrinters: async (window: ShellWindow | null) => (window ? shell.printing.list(window) : []),

    warmUpSoon(): void {
      cancelWarmUp = clock.after(WARM_UP_DELAY, () => {
        // Nobody waits for the warm-up, so its failure is caught and logged here.
        warmUp().catch((error: unknown) => logger.warn("print", "warming up failed", { reason: failureText(error) }));
      });
    },

    destroyAllPrintWindows: (): void => {
      // These steps run without a pause, so the counter is already raised when a request whose
      // window was destroyed moves on to its next group.
      shutdowns++;
      cancelWarmUp();
      windows.destroyAllPrintWindows();
    },
  };
}

/**
 * Keeps the job's other fields, such as the reference, but only the group's documents. The preview
 * fields are those of a silent print; openPreviews overrides them.
 */
const payloadOf = (job: PrintJob, { documents, paper }: PrintGroup): PrintPayload => ({
  job: { ...job, documents },
  paper: paper ?? null,
  preview: false,
  previewIndex: 1,
  previewCount: 1,
});

/**
 * An error with an empty message also gives "unknown".
 */
const failureText = (error: unknown): string => (error instanceof Error && error.message) || "unknown";
