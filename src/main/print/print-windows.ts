import { randomBytes } from "node:crypto";
import type { PrintPayload } from "#bridge/contract.ts";
import type { Clock } from "#main/clock.ts";
import type { BuildMode } from "#main/dev/build-mode.ts";
import { logConsole } from "#main/lifecycle/main-window.ts";
import { logger } from "#main/log/logger.ts";
import { PRINT_ENTRY } from "#main/scheme/app-scheme.ts";
import type { Shell, ShellPage, ShellWindow } from "#main/shell/shell.ts";
import { appError } from "#shared/errors.ts";

export const READY_TIMEOUT = 15_000;
const PREVIEW_CASCADE_STEP = 36;
/** A real viewport: a hidden window without one can print blank. */
const WINDOW = { width: 1024, height: 1400, backgroundColor: "#ffffff" };

/** A job and the window that lays it out. The job is never written to disk. */
export interface PendingPrintJob {
  readonly id: string;
  readonly window: ShellWindow;
  readonly payload: PrintPayload;
  /** Rejects with a message for the operator once the window can no longer show the job. Never resolves. */
  readonly lost: Promise<never>;
}
interface Entry extends PendingPrintJob {
  wasTaken: boolean;
  readonly ready: Promise<void>;
  readonly signalReady: () => void;
  readonly lose: (reason: string) => void;
}

export interface PrintWindowsOptions {
  readonly shell: Pick<Shell, "createWindow">;
  readonly mode: Pick<BuildMode, "devServerUrl">;
  readonly clock: Clock;
}

/** Manages the windows that lay out jobs. A job is available only to the page in its own window. */
export function createPrintWindows({ shell, mode, clock }: PrintWindowsOptions) {
  const pending = new Map<string, Entry>();

  function ownedBy(jobId: string, page: ShellPage): Entry | undefined {
    const entry = pending.get(jobId);
    return entry?.window.page.id === page.id ? entry : undefined;
  }

  /**
   * Resolves once the page has laid out the job, or has timed out after fetching it. On failure, closes the window and
   * rejects.
   */
  async function openPrintWindow(payload: PrintPayload): Promise<PendingPrintJob> {
    const window = shell.createWindow({ ...WINDOW, purpose: payload.preview ? "preview" : "print" });
    const entry = createEntry(window, payload);
    pending.set(entry.id, entry);
    entry.lost.catch(() => discardPrintJob(entry));
    window.page.lockZoom();
    watchPage(entry);
    window.onClosed(() => entry.lose("The print window was closed before the document was printed."));

    const stopWaiting = clock.after(READY_TIMEOUT, () => giveUpWaiting(entry));
    try {
      void window.page.load(printEntryUrl(entry.id, mode.devServerUrl));
      await Promise.race([entry.lost, entry.ready]);
    } finally {
      stopWaiting();
    }
    // Moved only now, because on one platform a window that is still opening cannot be moved.
    const offset = (payload.previewIndex - 1) * PREVIEW_CASCADE_STEP;
    if (offset > 0) window.moveBy(offset, offset);
    return entry;
  }

  function discardPrintJob({ id, window }: PendingPrintJob): void {
    pending.delete(id);
    if (!window.isDestroyed()) window.destroy();
  }

  return {
    openPrintWindow,
    discardPrintJob,

    previewOwnedBy(jobId: string, page: ShellPage): PendingPrintJob | undefined {
      const entry = ownedBy(jobId, page);
      return entry?.payload.preview ? entry : undefined;
    },

    /** The job is kept, because a page that reloads fetches it again. */
    takePrintJob: (jobId: string, page: ShellPage): PrintPayload => {
      const entry = ownedBy(jobId, page);
      if (!entry) throw unknownJob("That print job is not waiting to be rendered.");
      entry.wasTaken = true;
      return entry.payload;
    },

    signalPrintReady: (jobId: string, page: ShellPage): void => {
      const entry = ownedBy(jobId, page);
      if (entry) entry.signalReady();
      else logger.debug("print", "ready signal arrived with nothing waiting for it");
    },

    signalPrintFailed: (jobId: string, page: ShellPage, message: string): void =>
      ownedBy(jobId, page)?.lose(`The document could not be laid out: ${message}`),

    destroyAllPrintWindows(): void {
      if (pending.size === 0) return;
      logger.warn("print", "closing print windows still open at shutdown", { count: pending.size });
      for (const entry of pending.values()) discardPrintJob(entry);
    },
  };
}

export const unknownJob = (message: string) =>
  appError("VALIDATION_FAILED", message, { field: "jobId", constraint: "unknown" });

function createEntry(window: ShellWindow, payload: PrintPayload): Entry {
  let signalReady!: () => void;
  let lose!: (reason: string) => void;
  const ready = new Promise<void>((resolve) => (signalReady = resolve));
  const lost = new Promise<never>((_, reject) => (lose = (reason) => reject(appError("INTERNAL_ERROR", reason))));
  return { id: mintJobId(), window, payload, wasTaken: false, ready, signalReady, lost, lose };
}

const mintJobId = () => randomBytes(8).toString("hex");

const printEntryUrl = (jobId: string, devServerUrl: string | null) =>
  `${devServerUrl ? new URL("/print.html", devServerUrl).href : PRINT_ENTRY}?job=${jobId}`;

/**
 * A page that is still waiting for a font or an image is printed as it is. A page that never fetched its job would be
 * blank, so it fails.
 */
function giveUpWaiting(entry: Entry): void {
  const documents = entry.payload.job.documents.length;
  logger.error("print", "the print document never reported ready", { documents, timeoutMs: READY_TIMEOUT });
  if (entry.wasTaken) entry.signalReady();
  else entry.lose("The print window did not start.");
}

function watchPage({ window: { page }, lose }: Entry): void {
  page.on("load-failed", ({ errorCode, errorDescription, url }) => {
    logger.error("print", "the print document failed to load", { errorCode, errorDescription, url });
    lose(`The print window could not be loaded: ${errorDescription}`);
  });
  page.on("gone", ({ reason, exitCode }) => {
    logger.error("print", "the print renderer went away", { reason, exitCode });
    lose("The print window stopped working before the document was printed.");
  });
  page.on("bridge-failed", ({ path, message }) => {
    logger.error("print", "the print window's bridge script threw", { path, message });
    lose("The print window did not start.");
  });
  page.on("console", (line) => logConsole("print:console", line));
}
