/*
 * Composes a print job with one design sheet: the SVG travels inside the document as a data URL,
 * next to its codes, each listed once.
 */
import type { PrintJob } from "#bridge/print-job.ts";
import { jobOf, letterheadFor, type PaperContext, printedDay, receiptPaperFor } from "#ui/papers/context.ts";

export interface DesignToPrint {
  readonly customerName?: string;
  readonly garmentNumber?: string;
  readonly codes: readonly string[];
  readonly svg: string;
}

type TappeDesignContext = PaperContext & DesignToPrint & { readonly now: string };

export const composeTappeDesign = (context: TappeDesignContext): PrintJob =>
  jobOf(context.language, [
    {
      kind: "tappe_design",
      paper: receiptPaperFor(context),
      heading: {
        ...letterheadFor(context),
        customerName: context.customerName?.trim() || undefined,
        garmentNumber: context.garmentNumber,
        printedOn: printedDay(context.now, context),
      },
      imageDataUrl: svgDataUri(context.svg),
      codes: [...new Set(context.codes)],
    },
  ]);

/** A picture can be megabytes, and a function call takes a limited number of arguments. */
const BYTES_PER_STEP = 32_768;

/**
 * `btoa` takes only characters up to 255, so the text is first turned into UTF-8 bytes.
 */
function svgDataUri(svg: string): string {
  const bytes = new TextEncoder().encode(svg);
  let binary = "";
  // 70,000 bytes take three steps: 32,768 twice, then 4,464, as `subarray` stops at the end.
  for (let start = 0; start < bytes.length; start += BYTES_PER_STEP) {
    binary += String.fromCharCode(...bytes.subarray(start, start + BYTES_PER_STEP));
  }
  // Encoded once, at the end: separately encoded steps would leave padding in the middle.
  return `data:image/svg+xml;base64,${btoa(binary)}`;
}
