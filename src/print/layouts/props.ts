import type { PrintDocument, PrintDocumentOf } from "#bridge/print-job.ts";
import type { PrintDirection, PrintLanguage, PrintStrings } from "#shared/printing/print-strings.ts";

/** What the layout of a whole document receives. */
export interface LayoutProps<Kind extends PrintDocument["kind"]> {
  readonly document: PrintDocumentOf<Kind>;
  readonly language: PrintLanguage;
  readonly direction: PrintDirection;
}

/** What a part of a layout receives. */
export interface PartProps<Kind extends PrintDocument["kind"]> {
  readonly document: PrintDocumentOf<Kind>;
  readonly t: PrintStrings;
  readonly direction: PrintDirection;
}

export interface LabelledValue {
  readonly label: string;
  readonly value: string;
}
