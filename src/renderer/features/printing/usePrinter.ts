/*
 * Runs a print from composing to sending and reports how it ended. `print` gathers the till's
 * context, `composeAndSend` turns a thrown error into an outcome, and an outcome that is not ok
 * goes to the failure report before the caller gets `false`. The number of running prints drives
 * `printing`.
 */
import { useState } from "react";
import { log } from "#bridge/page/client.ts";
import type { PrintJob } from "#bridge/print-job.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { toAppError } from "#shared/errors.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { usePrintingHalted } from "#ui/boot/printing-halted.ts";
import type { PrintingTill } from "#ui/features/printing/paper-contexts.ts";
import { NO_BRAND, notPrinted, type PrintOutcome } from "#ui/features/printing/print-outcome.ts";
import { sendJob } from "#ui/features/printing/send-job.ts";
import { useFailureReport } from "#ui/features/printing/useFailureReport.ts";
import { usePrintPreview } from "#ui/features/printing/usePrintPreview.ts";
import { useActiveStore } from "#ui/hooks/frame.ts";
import { useLanguage } from "#ui/strings/language.tsx";

/** Reads what a paper needs and composes it; `undefined` when there is nothing to print. */
type Compose = (till: PrintingTill) => Promise<PrintJob | undefined>;

interface Printer {
  /** Resolves to whether the paper was printed. Never rejects: a failure is announced. */
  readonly print: (compose: Compose) => Promise<boolean>;
  readonly printing: boolean;
  readonly halted: boolean;
}

/** A screen's printing. For the papers of an order or a draft, `usePrintOrder` has the composers ready. */
export function usePrinter(brand: Brand | undefined): Printer {
  const { database, terminal } = useBoot();
  const { language } = useLanguage();
  const store = useActiveStore();
  const halted = usePrintingHalted();
  const preview = usePrintPreview();
  // A count and not a flag, because prints may overlap: two started together give 2, and when the
  // first ends, the 1 that is left keeps `printing` true.
  const [running, setRunning] = useState(0);
  const reportFailure = useFailureReport();

  async function print(compose: Compose): Promise<boolean> {
    // A halted till returns before anything is composed, and this `false` comes without a report.
    if (halted) return false;
    setRunning((count) => count + 1);
    // Without a brand `till` is `undefined`, and `compose` is then not called at all.
    const till = brand && { database, brand, store, language, deviceId: terminal.deviceId };
    const outcome = till ? await composeAndSend(compose, till, preview) : NO_BRAND;
    setRunning((count) => count - 1);
    if (!outcome.ok) reportFailure(outcome);
    return outcome.ok;
  }

  return { print, printing: running > 0, halted };
}

async function composeAndSend(compose: Compose, till: PrintingTill, preview: boolean): Promise<PrintOutcome> {
  try {
    const job = await compose(till);
    // The `await` keeps a rejection of `sendJob` inside this `try`; returned bare, it would escape
    // to `print` and skip the lowering of the count.
    return job ? await sendJob(job, preview) : { ok: true };
  } catch (error) {
    const { code, message } = toAppError(error);
    log.error("print", "a paper could not be composed", { code, reason: message.slice(0, 200) });
    return notPrinted(code, message);
  }
}
