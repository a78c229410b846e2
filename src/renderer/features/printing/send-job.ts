import { fitPrintJob } from "#bridge/fit-print-job.ts";
import { tryInvoke } from "#bridge/page/client.ts";
import type { PrintDocument, PrintJob } from "#bridge/print-job.ts";
import { printFaultOf, unprintedOf } from "#shared/printing/print-fault.ts";
import { notPrinted, type PrintFailure, type PrintOutcome } from "#ui/features/printing/print-outcome.ts";
import { noteSent } from "#ui/features/printing/useFailureReport.ts";
import { stickersIn } from "#ui/papers/product-tags.ts";

/** Resolves once the spooler has all of the job, or its previews are open. */
export async function sendJob(job: PrintJob, preview: boolean): Promise<PrintOutcome> {
  const answer = await tryInvoke("print:document", { job: fitPrintJob(job), preview });
  const missing = answer.ok ? [] : unprintedOf(job.documents, answer.error);
  const sent = job.documents.filter((document) => !missing.includes(document));
  if (sent.length > 0) noteSent(sent.flatMap(namesOn));
  if (answer.ok) return { ok: true };
  const { error } = answer;
  return { ...notPrinted(error.code, error.message), fault: printFaultOf(error), papers: missing.flatMap(namesOn) };
}

function namesOn(document: PrintDocument): readonly string[] {
  switch (document.kind) {
    case "customer_receipt":
    case "designer_ticket": {
      const { identity } = document.heading;
      return identity.registered ? [identity.printedNumber] : [];
    }
    case "piece_tag":
      return document.pieces.map(({ code }) => code.value);
    case "product_tag":
      return [document.productName ?? document.barcode.value];
    case "return_slip":
      return [document.heading.reference];
    // Its garment's number is also on the work ticket, which may still be missing.
    case "tappe_design":
      return [];
    default:
      return document satisfies never;
  }
}

/** One after another, up to the first failure. `sent` counts the stickers of the jobs that went through. */
export async function sendTagJobs(
  jobs: readonly PrintJob[],
  preview: boolean,
): Promise<{ readonly sent: number; readonly failure?: PrintFailure }> {
  let sent = 0;
  for (const job of jobs) {
    const outcome = await sendJob(job, preview);
    if (!outcome.ok) return { sent, failure: outcome };
    sent += stickersIn(job);
  }
  return { sent };
}
