import type { Target } from "#main/shell/chromium/browser.ts";
import { modally, type DialogOptions } from "#main/shell/chromium/dialogs.ts";
import { defaultPaper, mediaOf, NAMED_PAPERS, type PaperSize } from "#main/shell/chromium/paper.ts";
import { describeQueue } from "#main/shell/chromium/print-queue.ts";
import { isMissing, runProgram } from "#main/shell/chromium/run-program.ts";
import type { ShellPage, ShellPrinting } from "#main/shell/shell.ts";

/** Prints through CUPS, which Linux and macOS have: the page becomes a PDF and goes to the spooler. */
export function createPrinting(person: DialogOptions): ShellPrinting {
  return {
    list: async () => (await printerNames()).map((name) => ({ name, displayName: name })),
    async print(page, options) {
      const printer = options.silent ? options.printer : await choosePrinter(page, person);
      if (printer === null) return false;
      const { pageSize } = options;
      const asked = typeof pageSize === "string" ? NAMED_PAPERS[pageSize] : pageSize;
      const size = asked ?? defaultPaper(await describeQueue(printer));
      const pdf = await layOut(person.targetOf(page), size);
      await sendToSpooler(pdf, { ...options, printer, size: asked });
      return true;
    },
    // The browser starts a separate process for the first PDF.
    async warmUp(page) {
      await layOut(person.targetOf(page), NAMED_PAPERS.A6);
    },
  };
}

async function printerNames(): Promise<readonly string[]> {
  const { output } = await runProgram("lpstat", ["-e"]).catch(noSpooler);
  return output.split("\n").filter((name) => name !== "");
}

async function choosePrinter(page: ShellPage, { ask, targetOf }: DialogOptions): Promise<string | null> {
  const printers = await printerNames();
  if (printers.length === 0) throw new Error("No printer is installed");
  return modally(targetOf(page), () => ask({ kind: "printer", printers }));
}

/** Without a spooler there are no printers; the job itself fails with the reason. */
function noSpooler(error: unknown) {
  if (isMissing(error)) return { output: "" };
  throw error;
}

const MICROMETRES_PER_INCH = 25_400;

async function layOut(target: Target | null, { width, height }: PaperSize): Promise<Buffer> {
  if (!target) throw new Error("The page to print is gone");
  // The page's own stylesheet sets the margins.
  const { data } = await target.send("Page.printToPDF", {
    printBackground: true,
    paperWidth: width / MICROMETRES_PER_INCH,
    paperHeight: height / MICROMETRES_PER_INCH,
  });
  return Buffer.from(data, "base64");
}

interface Job {
  readonly printer: string | undefined;
  readonly copies?: number;
  /** Without a size the queue uses its default. */
  readonly size: PaperSize | undefined;
}

async function sendToSpooler(pdf: Buffer, { printer, copies = 1, size }: Job): Promise<void> {
  const destination = printer === undefined ? [] : ["-d", printer];
  const media = size ? ["-o", `media=${mediaOf(size)}`] : [];
  // No scaling: a label that is scaled to fit no longer lines up with its edges.
  const options = ["-n", String(copies), ...media, "-o", "print-scaling=none"];
  const end = await runProgram("lp", [...destination, ...options], pdf).catch((error: unknown) => {
    throw isMissing(error) ? new Error("The printing system (CUPS) is not installed") : error;
  });
  if (end.code !== 0) throw new Error(end.errors.trim().replace(/^lp: (Error - )?/, "") || `lp ended with ${end.code}`);
}
