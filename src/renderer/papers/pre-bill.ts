import type { PrintDocumentOf, PrintJob } from "#bridge/print-job.ts";
import { draftOrderTotals, type DraftTotalsOptions } from "#shared/business/orders/order-totals.ts";
import { resolveFbrStanding, taxApplies, ticketTaxSnapshot } from "#shared/business/tax/standing.ts";
import { hasDesignerTicket } from "#shared/business/workshop/business-line-workflow.ts";
import type { AppliedAttribute, OrderCloth } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { printStringsFor } from "#shared/printing/print-strings.ts";
import { money } from "#shared/utils/money.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { artisanTicket, type Ticket, ticketCopies } from "#ui/papers/artisan-ticket.ts";
import {
  footerFor,
  type GarmentPaperContext,
  jobOf,
  letterheadFor,
  type PaperContext,
  printedDate,
  receiptPaperFor,
  terminalNameFor,
} from "#ui/papers/context.ts";
import { type PrintedGoods, receiptLinesFor } from "#ui/papers/receipt-lines.ts";
import { type PrintedTotals, receiptTotalsFor } from "#ui/papers/receipt-totals.ts";
import { taxSummaryOf } from "#ui/papers/tax-blocks.ts";
import { onTopRowsOf, orderTaxOf } from "#ui/papers/tax-rows.ts";
import { customerPaperStrings, taxWordingFor } from "#ui/papers/wording.ts";

/** A priced line of a draft. */
export interface PreBillGarment extends Pick<OrderDetail, "quantity" | "pricingTier" | "notes"> {
  readonly applied: readonly AppliedAttribute[];
  /** In minor units; of a goods line, its whole amount. */
  readonly unitAmount: number;
  readonly cloth?: OrderCloth;
  readonly goods?: PrintedGoods;
}

export interface DraftPrintFacts {
  readonly businessLine: BusinessLine;
  readonly customerName?: string;
  readonly customerPhone?: string;
  readonly promisedDeliveryDate?: string;
  /** In minor units. */
  readonly orderDiscount?: number;
}

export type DraftPrintContext = GarmentPaperContext & DraftPrintFacts;

type DraftTerms = Partial<
  Pick<PaperContext, "brand" | "store"> & Pick<DraftPrintFacts, "businessLine" | "orderDiscount">
>;

function draftTaxOnTopRate({ brand, store, businessLine }: DraftTerms): number | undefined {
  if (!brand || !businessLine) return undefined;
  const snapshot = ticketTaxSnapshot({ standing: resolveFbrStanding(brand, store), brand, store, businessLine });
  return snapshot?.taxPricing === "on_top" ? snapshot.taxRatePercent : undefined;
}

export const draftTotalsOptionsFor = (terms: DraftTerms): DraftTotalsOptions => ({
  orderDiscount: terms.orderDiscount && terms.orderDiscount > 0 ? terms.orderDiscount : undefined,
  taxOnTopRatePercent: draftTaxOnTopRate(terms),
});

/** In minor units. */
export interface DraftTaxRows {
  readonly tax: number;
  readonly byRate?: readonly { readonly ratePercent: number; readonly tax: number }[];
  readonly excl?: number;
}

export function draftTaxRows(
  garments: readonly PreBillGarment[],
  currencyCode: CurrencyCode,
  options: DraftTotalsOptions,
): DraftTaxRows {
  const rows = onTopRowsOf(draftTaxOf(garments, currencyCode, options));
  return {
    tax: rows?.tax.amount ?? 0,
    byRate: rows?.byRate?.map(({ ratePercent, tax }) => ({ ratePercent, tax: tax.amount })),
    excl: rows?.excl?.amount,
  };
}

/** The pre-bill, then every garment's provisional tickets. */
export function composeDraftBundle(
  context: DraftPrintContext,
  garments: readonly PreBillGarment[],
): PrintJob | undefined {
  if (garments.length === 0) return undefined;
  return jobOf(context.language, [draftReceiptFor(garments, context), ...stacksOf(garments, garments, context)]);
}

export const composeDraftTickets = (context: DraftPrintContext, garments: readonly PreBillGarment[]) =>
  ticketJobOf(stacksOf(garments, garments, context), context);

/** `garments` are those whose totals the ticket prints. */
export const composeDraftGarmentTicket = (
  context: DraftPrintContext,
  garment: PreBillGarment,
  garments: readonly PreBillGarment[],
) => ticketJobOf(stacksOf([garment], garments, context), context);

function draftReceiptFor(
  garments: readonly PreBillGarment[],
  context: DraftPrintContext,
): PrintDocumentOf<"customer_receipt"> {
  const { brand, store } = context;
  return {
    kind: "customer_receipt",
    paper: receiptPaperFor(context),
    heading: {
      ...letterheadFor(context),
      ...draftHeadingFor(context, customerPaperStrings(context).ticketProvisional),
      terminalName: terminalNameFor(context),
    },
    // A line's position is used for the number that it does not have yet.
    lines: garments.flatMap((garment, index) =>
      receiptLinesFor(
        printedGarmentOf(garment),
        { position: index + 1, detailNumber: formatNumber(index + 1) },
        context,
      ),
    ),
    totals: receiptTotalsFor(draftTotalsFor(garments, context)),
    taxSummary: taxSummaryOf(draftTaxOf(garments, brand.currencyCode, draftTotalsOptionsFor(context))),
    notTaxInvoice: taxApplies(resolveFbrStanding(brand, store)) || undefined,
    taxWording: taxWordingFor(brand.currencyCode),
    promisedDate: printedDate(context.promisedDeliveryDate, context),
    footer: footerFor(context),
  };
}

function stacksOf(
  printed: readonly PreBillGarment[],
  all: readonly PreBillGarment[],
  context: DraftPrintContext,
): Ticket[] {
  const { businessLine } = context;
  if (!hasDesignerTicket(businessLine)) return [];
  const heading = {
    ...draftHeadingFor(context, printStringsFor(context.language).ticketProvisional),
    promisedDate: printedDate(context.promisedDeliveryDate, context),
  };
  const order = { businessLine, heading, totals: draftTotalsFor(all, context) };
  return printed.flatMap((one) => ticketCopies(artisanTicket(printedGarmentOf(one), order, context), one.quantity));
}

const ticketJobOf = (tickets: Ticket[], { language }: DraftPrintContext): PrintJob | undefined =>
  tickets.length > 0 ? jobOf(language, tickets) : undefined;

const draftHeadingFor = ({ customerName, customerPhone }: DraftPrintContext, notice: string) => ({
  identity: { registered: false, notice } as const,
  customerName: customerName || undefined,
  customerPhone: customerPhone || undefined,
});

/** The gross total is without tax on top, as on a receipt. */
function draftTotalsFor(garments: readonly PreBillGarment[], context: DraftPrintContext): PrintedTotals {
  const { currencyCode } = context.brand;
  const asMoney = (amount: number) => money(amount, currencyCode);
  const lines = garments.map((garment) => ({ ...garment, unitAmount: asMoney(garment.unitAmount) }));
  const { gross, discount, total } = draftOrderTotals(lines, currencyCode, draftTotalsOptionsFor(context));
  return {
    computedGrossTotal: asMoney(gross),
    computedDiscountTotal: asMoney(discount),
    computedTotal: asMoney(total),
    computedMoneyReceived: asMoney(0),
    computedCashRounding: asMoney(0),
    computedAmountPaid: asMoney(0),
    computedBalanceDue: asMoney(total),
  };
}

const draftTaxOf = (
  garments: readonly PreBillGarment[],
  currencyCode: CurrencyCode,
  { orderDiscount = 0, taxOnTopRatePercent: taxRatePercent }: DraftTotalsOptions,
) =>
  orderTaxOf(
    garments.map((garment) => ({ ...printedGarmentOf(garment), taxRatePercent, taxPricing: "on_top" })),
    currencyCode,
    money(orderDiscount, currencyCode),
  );

const printedGarmentOf = ({ goods, ...garment }: PreBillGarment) => ({
  ...garment,
  goodsLine: goods,
  isCancelled: false,
});
