import type { PrintDocumentOf } from "#bridge/print-job.ts";
import type { OrderBill, OrderTax } from "#shared/business/orders/order-bill.ts";
import {
  type BusinessBuyer,
  type PaymentFbrSnapshot,
  paymentFbrSnapshot,
  resolveFbrStanding,
  taxApplies,
} from "#shared/business/tax/standing.ts";
import type { TaxSplit } from "#shared/business/tax/tax-arithmetic.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import type { Money } from "#shared/utils/money.ts";
import type { BuyerContext, PaperContext, ReceiptContext } from "#ui/papers/context.ts";
import { inPaidOrder } from "#ui/papers/receipt-totals.ts";
import { customerPaperStrings, rowAmountText, salesTaxRateText, taxWordingFor } from "#ui/papers/wording.ts";
import { formatMoney } from "#ui/utils/amounts.ts";

type Receipt = PrintDocumentOf<"customer_receipt">;

/** Registration and buyer are those of the newest payment, so that a later change of settings alters no reprint. */
export function receiptTaxFor(
  bill: OrderBill,
  context: ReceiptContext,
): Pick<Receipt, "taxRegistration" | "salesTaxInvoice" | "taxSummary" | "taxIncluded"> {
  if (!bill.tax) return {};
  const { brand, store, view, businessBuyer } = context;
  const standing = latestStanding(view.payments) ?? paymentFbrSnapshot(resolveFbrStanding(brand, store), businessBuyer);
  const common = { taxRegistration: receiptRegistrationOf(standing), taxSummary: taxSummaryOf(bill) };
  if (standing?.buyer) return { ...common, salesTaxInvoice: salesTaxInvoiceFor(standing.buyer, bill.tax, context) };
  const taxIncluded = bill.taxIncluded.map(printedTaxRow);
  return { ...common, ...(taxIncluded.length > 0 && { taxIncluded }) };
}

export const latestStanding = (payments: readonly Payment[]): PaymentFbrSnapshot | undefined =>
  inPaidOrder(payments).findLast(({ fbrStanding }) => fbrStanding)?.fbrStanding;

export function receiptRegistrationOf(
  standing: Pick<PaymentFbrSnapshot, "registration"> | undefined,
): Receipt["taxRegistration"] {
  const { strn, ntn, taxOffice } = standing?.registration ?? {};
  return strn ? { strn, ntn: ntn || undefined, taxOffice: taxOffice || undefined } : undefined;
}

export function taxSummaryOf({ taxOnTop, tax: figures }: OrderBill): Receipt["taxSummary"] {
  if (!taxOnTop) return undefined;
  const { tax, excl, byRate } = taxOnTop;
  return {
    rate: rateText(byRate?.map(({ ratePercent }) => ratePercent) ?? figures?.rates.on_top ?? []),
    tax: formatMoney(tax),
    excl: excl && formatMoney(excl),
    byRate: byRate?.map(printedTaxRow),
  };
}

const printedTaxRow = ({ ratePercent, tax }: { readonly ratePercent: number; readonly tax: Money }) => ({
  rate: salesTaxRateText(ratePercent),
  tax: formatMoney(tax),
});

/** Only a VAT invoice must name it. */
export const buyerAddressFor = ({ brand, buyerAddress }: PaperContext & BuyerContext): string | undefined =>
  (taxWordingFor(brand.currencyCode) && buyerAddress?.trim()) || undefined;

export function tagTaxNoteFor(context: PaperContext): string | undefined {
  const standing = resolveFbrStanding(context.brand, context.store);
  const isNoted = taxApplies(standing) && standing.tax.tagTaxNote && standing.tax.pricing === "included";
  return isNoted ? customerPaperStrings(context).tagTaxNote : undefined;
}

/** The columns are at list price. The amounts declared after discounts are printed under them, or in the summary. */
function salesTaxInvoiceFor(
  buyer: BusinessBuyer,
  figures: OrderTax,
  context: ReceiptContext,
): Receipt["salesTaxInvoice"] {
  const { list, discounted, discountMoved, onTop } = figures;
  const needsDiscountedPair = discountMoved && onTop.amount === 0;
  return {
    buyerName: buyer.name,
    buyerNtn: buyer.ntn,
    buyerStrn: buyer.strn,
    buyerAddress: buyerAddressFor(context),
    rate: rateText([...figures.rates.included, ...figures.rates.on_top]),
    lines: list.lines.map(columnsOf),
    ...columnsOf(list),
    ...(needsDiscountedPair && {
      afterDiscount: { excl: formatMoney(discounted.excl), tax: formatMoney(discounted.tax) },
    }),
  };
}

const columnsOf = ({ excl, tax, total }: TaxSplit) => ({
  excl: rowAmountText(excl),
  tax: rowAmountText(tax),
  total: rowAmountText(total),
});

/** Empty unless there is exactly one rate. */
const rateText = ([first, ...others]: readonly number[]): string =>
  first !== undefined && others.every((rate) => rate === first) ? salesTaxRateText(first) : "";
