import type { PrintDocumentOf } from "#bridge/print-job.ts";
import type { LabelledValue } from "#print/layouts/props.ts";
import type { PrintStrings, TaxWording } from "#shared/printing/print-strings.ts";
import { isolateForDisplay } from "#shared/utils/bidi.ts";

type Receipt = PrintDocumentOf<"customer_receipt">;
export type SalesTaxInvoice = NonNullable<Receipt["salesTaxInvoice"]>;
interface TaxOfRate {
  readonly rate: string;
  readonly tax: string;
}

/** The words of a VAT paper have a second script beside the first, which needs more room. */
export const receiptSheetClass = (taxWording: TaxWording | undefined): string =>
  taxWording === "vat" ? "sheet sheet-vat sheet-bilingual" : "sheet";

/** Where the tax is VAT, a walk-in's receipt that shows it is a simplified tax invoice. */
export function printsTaxInvoiceTitle(receipt: Receipt): boolean {
  if (!receipt.heading.identity.registered || receipt.notTaxInvoice) return false;
  if (receipt.salesTaxInvoice) return true;
  const hasTaxRows = receipt.taxSummary !== undefined || (receipt.taxIncluded ?? []).length > 0;
  return receipt.taxWording === "vat" && hasTaxRows;
}

/** The rate is empty where the lines have several. */
export const withRate = (label: string, rate: string, gap = " "): string => (rate === "" ? label : label + gap + rate);

/** The rows of tax charged on top: one per rate, or the summary's own, or without a summary the fallback. */
export function taxRowsOf({ taxSummary }: Receipt, t: PrintStrings, fallback?: TaxOfRate): readonly LabelledValue[] {
  const single = taxSummary ?? fallback;
  const singleRow = single ? [single] : [];
  const rows = taxSummary?.byRate?.length ? taxSummary.byRate : singleRow;
  return rows.map(({ rate, tax }) => ({ label: withRate(t.taxSalesTax, rate), value: tax }));
}

export const includedTaxNotesOf = ({ taxIncluded = [] }: Receipt, t: PrintStrings): readonly LabelledValue[] =>
  taxIncluded.map(({ rate, tax }) => ({ label: withRate(t.taxIncludes, rate), value: tax }));

interface Buyer {
  readonly name: string;
  readonly ntn?: string | undefined;
  readonly strn?: string | undefined;
  readonly address?: string | undefined;
}

export function buyerFactsOf({ name, ntn, strn, address }: Buyer, t: PrintStrings): readonly string[] {
  // Without the isolate, a Persian label would reverse the groups of a tax number.
  const prefixed = (label: string, value: string | undefined) =>
    value === undefined ? [] : [`${label} ${isolateForDisplay(value)}`];
  return [
    name,
    ...prefixed(t.taxNtn, unbroken(ntn)),
    ...prefixed(t.taxStrn, unbroken(strn)),
    ...prefixed(t.footerAddress, address),
  ];
}

const WORD_JOINER = "\u2060";
const unbroken = (number: string | undefined) => number?.replaceAll("-", `-${WORD_JOINER}`);
