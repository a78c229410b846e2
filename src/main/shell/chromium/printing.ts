import type { Target } from "#main/shell/chromium/browser.ts";
import { modally, type Person } from "#main/shell/chromium/dialogs.ts";
import { defaultPaper, mediaOf, type PaperSize } from "#main/shell/chromium/paper.ts";
import { isMissing, runProgram } from "#main/shell/chromium/run-program.ts";
import type { PrintOptions, ShellPage, ShellPrinting } from "#main/shell/shell.ts";

/** Prints through CUPS, which Linux and macOS have: the page becomes a PDF and goes to the spooler. */
export function createPrinting(person: Person): ShellPrinting {
  return {
    list: async () => (await printerNames()).map((name) => ({ name, displayName: name })),
    async print(page, options) {
      const printer = options.silent ? options.printer : await choosePrinter(page, person);
      if (printer === null) return false;
      const size = options.pageSize ?? defaultPaper(await describe(printer));
      await sendToSpooler(await layOut(person.targetOf(page), size, options), { ...options, printer, size });
      return true;
    },
  };
}

async function printerNames(): Promise<readonly string[]> {
  const { output } = await runProgram("lpstat", ["-e"]).catch(noSpooler);
  return output.split("\n").filter((name) => name !== "");
}

async function choosePrinter(page: ShellPage, { ask, targetOf }: Person): Promise<string | null> {
  const printers = await printerNames();
  if (printers.length === 0) throw new Error("No printer is installed");
  return modally(targetOf(page), () => ask({ kind: "printer", printers }));
}

const describe = async (printer: string | undefined) =>
  (await runProgram("lpoptions", [...(printer === undefined ? [] : ["-p", printer]), "-l"]).catch(noSpooler)).output;

/** Without a spooler there are no printers; the job itself fails with the reason. */
function noSpooler(error: unknown) {
  if (isMissing(error)) return { output: "" };
  throw error;
}

const MICROMETRES_PER_INCH = 25_400;

async function layOut(
  target: Target | null,
  { width, height }: PaperSize,
  { landscape }: PrintOptions,
): Promise<Buffer> {
  if (!target) throw new Error("The page to print is gone");
  // The page's own stylesheet sets the margins.
  const { data } = await target.send("Page.printToPDF", {
    printBackground: true,
    paperWidth: width / MICROMETRES_PER_INCH,
    paperHeight: height / MICROMETRES_PER_INCH,
    landscape: landscape ?? false,
  });
  return Buffer.from(data, "base64");
}

interface Job {
  readonly printer: string | undefined;
  readonly copies?: number;
  readonly size: PaperSize;
}

async function sendToSpooler(pdf: Buffer, { printer, copies = 1, size }: Job): Promise<void> {
  const destination = printer === undefined ? [] : ["-d", printer];
  // Measures on paper are exact: a label that is scaled to fit misses its edges.
  const options = ["-n", String(copies), "-o", `media=${mediaOf(size)}`, "-o", "print-scaling=none"];
  const end = await runProgram("lp", [...destination, ...options], pdf).catch((error: unknown) => {
    throw isMissing(error) ? new Error("The printing system (CUPS) is not installed") : error;
  });
  if (end.code !== 0) throw new Error(end.errors.trim().replace(/^lp: (Error - )?/, "") || `lp ended with ${end.code}`);
}
