import { type DescriptionRow, MAX_CODE_LENGTH, type PrintDocumentOf, type PrintedCode } from "#bridge/print-job.ts";
import { trialDatePlacement } from "#shared/business/orders/order-rules.ts";
import { buildOrderTrackingUrl } from "#shared/business/orders/tracking-url.ts";
import { resolveFbrStanding, taxApplies } from "#shared/business/tax/standing.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import {
  type BillContext,
  footerFor,
  letterheadFor,
  printedDate,
  type ReceiptContext,
  receiptPaperFor,
  terminalNameFor,
} from "#ui/papers/context.ts";
import { fiscalFor } from "#ui/papers/fiscal-block.ts";
import {
  garmentsToPrint,
  numberOn,
  type OrderGarment,
  orderHeadingFor,
  taxToPrint,
  totalsToPrint,
} from "#ui/papers/order-facts.ts";
import { type ReceiptLine, receiptLinesFor } from "#ui/papers/receipt-lines.ts";
import { paidViaFor, receiptTotalsFor } from "#ui/papers/receipt-totals.ts";
import { receiptTaxFor, taxSummaryOf } from "#ui/papers/tax-blocks.ts";
import type { OrderTax } from "#ui/papers/tax-rows.ts";
import { customerPaperStrings, taxWordingFor, windowSentence } from "#ui/papers/wording.ts";
import { dayText } from "#ui/utils/brand-dates.ts";

type CustomerReceipt = PrintDocumentOf<"customer_receipt">;

export function receiptFor(context: ReceiptContext): CustomerReceipt {
  const { order, payments } = context.view;
  const garments = garmentsToPrint(context);
  const trials = trialDatePlacement(garments.filter(({ isCancelled }) => !isCancelled));
  const tax = taxToPrint(context);
  const { heading, totals, ...bill } = billFor(context, tax);
  return {
    ...bill,
    heading: { ...heading, trackingCode: trackingCodeFor(context) },
    lines: linesFor(garments, trials.kind === "per_garment", context),
    totals: { ...totals, paidVia: paidViaFor(payments, customerPaperStrings(context)) },
    ...receiptTaxFor(tax, context),
    trialDate: trials.kind === "once" ? printedDate(trials.date, context) : undefined,
    notes: order.notes || undefined,
    ...fiscalFor(context),
  };
}

/** The bill of a draft. Its lines have only their place for a number. */
export function preBillFor(context: BillContext): CustomerReceipt {
  const { brand, store } = context;
  const tax = taxToPrint(context);
  return {
    ...billFor(context, tax),
    lines: garmentsToPrint(context).flatMap((garment, index) =>
      receiptLinesFor(garment, { position: index + 1, detailNumber: formatNumber(index + 1) }, context),
    ),
    taxSummary: taxSummaryOf(tax),
    notTaxInvoice: taxApplies(resolveFbrStanding(brand, store)) || undefined,
  };
}

const billFor = (context: BillContext, tax: OrderTax | undefined): Omit<CustomerReceipt, "lines"> => ({
  kind: "customer_receipt",
  paper: receiptPaperFor(context),
  heading: { ...letterheadFor(context), ...orderHeadingFor(context), terminalName: terminalNameFor(context) },
  totals: receiptTotalsFor(totalsToPrint(context, tax)),
  taxWording: taxWordingFor(context.brand.currencyCode),
  footer: footerFor(context),
  promisedDate: printedDate(context.view.order.promisedDeliveryDate, context),
});

function linesFor(garments: readonly OrderGarment[], hasTrialRows: boolean, context: ReceiptContext): ReceiptLine[] {
  const t = customerPaperStrings(context);
  const lastGoods = garments.findLast(({ goodsLine, isCancelled }) => goodsLine && !isCancelled);
  const returnTerms = windowSentence(context.brand, {
    both: t.goodsWindowBoth,
    return: t.goodsWindowReturn,
    exchange: t.goodsWindowExchange,
  });
  return garments.flatMap((garment, index) => {
    const extraRows: DescriptionRow[] = [];
    if (hasTrialRows && garment.trialDate && !garment.isCancelled) {
      extraRows.push({ label: t.trial, values: [dayText(garment.trialDate, context.brand)] });
    }
    if (returnTerms && garment === lastGoods)
      extraRows.push({ values: [returnTerms] }, { values: [t.goodsKeepReceipt] });
    const detailNumber = numberOn(context, garment.detailNumber);
    return receiptLinesFor(garment, { position: index + 1, detailNumber, extraRows }, context);
  });
}

/** A printed receipt cannot be corrected, so it gets no code rather than one that does not work. */
function trackingCodeFor({ platformSettings, view: { order } }: ReceiptContext): PrintedCode | undefined {
  const base = platformSettings?.orderTrackingBaseUrl;
  if (!base || !order.trackingToken) return undefined;
  try {
    const value = buildOrderTrackingUrl(base, order.trackingToken);
    return value.length <= MAX_CODE_LENGTH ? { value } : undefined;
  } catch {
    return undefined;
  }
}
