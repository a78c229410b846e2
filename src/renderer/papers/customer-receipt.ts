/*
 * Composes the customer receipt in two forms: the receipt of a stored order, and the bill of a
 * draft. Both start from `commonPartsFor` and add their lines; the receipt also gets its payments,
 * tax blocks, tracking code and FBR block. The bill is worked out once per paper and handed on, so
 * the subtotal and the tax come from the same figures. Nothing is kept between calls.
 */
import { type DescriptionRow, MAX_CODE_LENGTH, type PrintDocumentOf, type PrintedCode } from "#bridge/print-job.ts";
import { type OrderBill, orderBill } from "#shared/business/orders/order-bill.ts";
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
import { garmentsToPrint, numberOn, type OrderGarment, orderHeadingFor } from "#ui/papers/order-facts.ts";
import { type ReceiptLine, receiptLinesFor } from "#ui/papers/receipt-lines.ts";
import { paidViaFor, receiptTotalsFor } from "#ui/papers/receipt-totals.ts";
import { receiptTaxFor, taxSummaryOf } from "#ui/papers/tax-blocks.ts";
import { customerPaperStrings, taxWordingFor, windowSentence } from "#ui/papers/wording.ts";
import { dayText } from "#ui/utils/brand-dates.ts";

type CustomerReceipt = PrintDocumentOf<"customer_receipt">;

/**
 * `heading` and `totals` are taken out of the common parts because the receipt extends them; the
 * other common parts pass through as they are.
 */
export function receiptFor(context: ReceiptContext): CustomerReceipt {
  const { order, payments } = context.view;
  const garments = garmentsToPrint(context);
  // Cancelled garments are left out first, or the date of one that is no longer made could split a
  // shared trial date into a row per garment.
  const trials = trialDatePlacement(garments.filter(({ isCancelled }) => !isCancelled));
  const bill = orderBill(context.view);
  const { heading, totals, ...common } = commonPartsFor(context, bill);
  return {
    ...common,
    heading: { ...heading, trackingCode: trackingCodeFor(context) },
    lines: linesFor(garments, trials.kind === "per_garment", context),
    totals: { ...totals, paidVia: paidViaFor(payments, customerPaperStrings(context)) },
    ...receiptTaxFor(bill, context),
    trialDate: trials.kind === "once" ? printedDate(trials.date, context) : undefined,
    notes: order.notes || undefined,
    ...fiscalFor(context),
  };
}

/** The bill of a draft. Its lines have only their place for a number. */
export function preBillFor(context: BillContext): CustomerReceipt {
  const { brand, store } = context;
  const bill = orderBill(context.view);
  return {
    ...commonPartsFor(context, bill),
    lines: garmentsToPrint(context).flatMap((garment, index) =>
      receiptLinesFor(garment, { position: index + 1, detailNumber: formatNumber(index + 1) }, context),
    ),
    taxSummary: taxSummaryOf(bill),
    notTaxInvoice: taxApplies(resolveFbrStanding(brand, store)) || undefined,
  };
}

/**
 * The bill's subtotal replaces the gross total of the view. Two garments of 1000 with tax on top
 * thus show 2,000, and the tax is listed below it.
 */
const commonPartsFor = (context: BillContext, bill: OrderBill): Omit<CustomerReceipt, "lines"> => ({
  kind: "customer_receipt",
  paper: receiptPaperFor(context),
  heading: { ...letterheadFor(context), ...orderHeadingFor(context), terminalName: terminalNameFor(context) },
  totals: receiptTotalsFor({ ...context.view.totals, computedGrossTotal: bill.subtotal }),
  taxWording: taxWordingFor(context.brand.currencyCode),
  footer: footerFor(context),
  promisedDate: printedDate(context.view.order.promisedDeliveryDate, context),
});

function linesFor(garments: readonly OrderGarment[], hasTrialRows: boolean, context: ReceiptContext): ReceiptLine[] {
  const t = customerPaperStrings(context);
  // The return terms are printed once, under the last goods still sold. Without such goods this is
  // `undefined`, which matches no garment below.
  const lastGoods = garments.findLast(({ goodsLine, isCancelled }) => goodsLine && !isCancelled);
  const returnTerms = windowSentence(context.brand, {
    both: t.goodsWindowBoth,
    return: t.goodsWindowReturn,
    exchange: t.goodsWindowExchange,
  });
  // One garment can give several rows, such as its stock cloth. `position` counts garments, so
  // those rows share it.
  return garments.flatMap((garment, index) => {
    const extraRows: DescriptionRow[] = [];
    // `trialDatePlacement` did not see the cancelled garments, so they get no row here either.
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
  // An unusable base address makes the builder throw. That must cost the receipt its code, not
  // stop the print.
  try {
    const value = buildOrderTrackingUrl(base, order.trackingToken);
    // The limit applies to the finished URL, so a base that fits by itself can still be too long
    // with the token.
    return value.length <= MAX_CODE_LENGTH ? { value } : undefined;
  } catch {
    return undefined;
  }
}
