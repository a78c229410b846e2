import type { PrintDocumentOf, PrintJob } from "#bridge/print-job.ts";
import { goodsLineAmount } from "#shared/business/orders/order-figures.ts";
import { formatOrderNumber, formatReceiptNumber } from "#shared/business/orders/order-number.ts";
import {
  paidBeforeVisit,
  type ReturnRecord,
  type UnlinkedRefundRecord,
  type VisitPayment,
} from "#shared/business/returns/return-record.ts";
import { reversedTaxOf } from "#shared/business/returns/reversed-tax.ts";
import { resolveFbrStanding } from "#shared/business/tax/standing.ts";
import type { FiscalInvoice } from "#shared/collections/fiscal-invoice/fiscal-invoice.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { RETURN_REASONS } from "#shared/constants/stock.ts";
import type { PrintStrings } from "#shared/printing/print-strings.ts";
import { type Money, money, sumMoney } from "#shared/utils/money.ts";
import {
  type BuyerContext,
  footerFor,
  jobOf,
  letterheadFor,
  type PaperContext,
  printedDay,
  printedInstant,
  receiptPaperFor,
} from "#ui/papers/context.ts";
import { creditFiscalFor } from "#ui/papers/fiscal-block.ts";
import type { PrintedGoods } from "#ui/papers/receipt-lines.ts";
import { buyerAddressFor, receiptRegistrationOf } from "#ui/papers/tax-blocks.ts";
import {
  customerPaperStrings,
  fillPlaceholders,
  goodsQuantityText,
  rowAmountText,
  taxWordingFor,
  windowSentence,
} from "#ui/papers/wording.ts";
import { formatMoney } from "#ui/utils/amounts.ts";

type Slip = PrintDocumentOf<"return_slip">;

export interface ReturnSlipContext extends PaperContext, BuyerContext {
  readonly record: ReturnRecord;
  readonly order: Order;
  readonly garments: readonly OrderDetail[];
  /** Without them the slip has no FBR block. */
  readonly fiscalRecords?: readonly FiscalInvoice[];
}

interface UnlinkedSlipContext extends PaperContext {
  readonly refund: UnlinkedRefundRecord;
}

export const composeReturnSlip = (context: ReturnSlipContext): PrintJob =>
  jobOf(context.language, [returnSlipFor(context)]);

export const composeUnlinkedRefundSlip = (context: UnlinkedSlipContext): PrintJob =>
  jobOf(context.language, [unlinkedSlipFor(context)]);

export function returnSlipFor(context: ReturnSlipContext): Slip {
  const { brand, store, record, order, garments, fiscalRecords = [] } = context;
  const { totals } = record;
  const t = customerPaperStrings(context);
  const number = formatOrderNumber(order);
  const reversed = reversedTaxOf(record, garments);
  const newPieceSentences = {
    both: t.slipNewPieceBoth,
    return: t.slipNewPieceReturn,
    exchange: t.slipNewPieceExchange,
  };
  return {
    ...frameFor(context),
    variant: "return",
    heading: {
      ...headingFor(record, context),
      originalSale: { number, date: printedDay(order.createdAt, context) },
      customerName: order.customerName || undefined,
      customerPhone: order.customerPhone || undefined,
      buyer: reversed && slipBuyerFor(context),
    },
    comingBack: comingBackOf(context, t),
    goingOut: goingOutOf(record, t),
    ticketTotal: { before: formatMoney(totals.totalBefore), after: formatMoney(totals.totalAfter) },
    money: [
      { label: t.slipPaidBefore, value: formatMoney(paidBeforeVisit(record)) },
      ...settledRows(context, t),
      { label: t.balanceDue, value: formatMoney(totals.balanceDueAfter), strong: true },
    ],
    windowNote: record.exchangeLines.length > 0 ? windowSentence(brand, newPieceSentences) : undefined,
    creditNote: reversed && { excl: formatMoney(reversed.excl), taxReversed: formatMoney(reversed.tax) },
    taxRegistration: reversed && receiptRegistrationOf(resolveFbrStanding(brand, store)),
    fiscal: creditFiscalFor(
      fiscalRecords,
      record.payments.map(({ id }) => id),
    ),
    code: { value: number },
  };
}

function unlinkedSlipFor(context: UnlinkedSlipContext): Slip {
  const { refund } = context;
  const { goods, amount, method } = refund;
  const t = customerPaperStrings(context);
  const details = [eachText(goods, t), ...verdictWords(refund, t)];
  return {
    ...frameFor(context),
    variant: "unlinked",
    heading: { ...headingFor(refund, context), approvedBy: refund.approverName },
    comingBack: [{ ...nameOf(goods), details, amount: rowAmountText(amount) }],
    goingOut: [],
    money: [{ label: t.slipRefunded, value: formatMoney(amount), strong: true, note: [t.paymentMethods[method]] }],
  };
}

const frameFor = (context: PaperContext): Pick<Slip, "kind" | "paper" | "taxWording" | "footer"> => ({
  kind: "return_slip",
  paper: receiptPaperFor(context),
  taxWording: taxWordingFor(context.brand.currencyCode),
  footer: footerFor(context),
});

const headingFor = (record: ReturnRecord | UnlinkedRefundRecord, context: PaperContext) => ({
  ...letterheadFor(context),
  reference: record.referenceNumber,
  recordedAt: printedInstant(record.occurredAt, context),
  recordedBy: record.recordedByName,
});

/** Only a VAT credit note must name the buyer. */
function slipBuyerFor(context: ReturnSlipContext): Slip["heading"]["buyer"] {
  const { businessBuyer: buyer, brand } = context;
  if (!buyer?.name.trim() || !taxWordingFor(brand.currencyCode)) return undefined;
  return { name: buyer.name.trim(), strn: buyer.strn?.trim() || undefined, address: buyerAddressFor(context) };
}

const comingBackOf = ({ record, garments }: ReturnSlipContext, t: PrintStrings): Slip["comingBack"] =>
  record.entries.map((returned) => {
    const { quantity } = returned.entry;
    const sold = garments.find(({ id }) => id === returned.orderDetailId)?.goodsLine;
    return {
      ...nameOf(returned),
      details: [...(sold ? [eachText({ ...sold, quantity }, t)] : []), ...verdictWords(returned.entry, t)],
      amount: sold ? rowAmountText(goodsLineAmount(sold.unitPrice, quantity)) : "",
    };
  });

const goingOutOf = ({ exchangeLines, entries }: ReturnRecord, t: PrintStrings): Slip["goingOut"] =>
  exchangeLines.map(({ goodsLine, returnEntryIds, unitAmount }) => {
    const details = [eachText(goodsLine, t)];
    const replaced = entries.find(({ entry }) => returnEntryIds.includes(entry.id));
    if (replaced) details.push(fillPlaceholders(t.slipInExchangeFor, { piece: replaced.title }));
    return { ...nameOf(goodsLine), details, amount: rowAmountText(unitAmount) };
  });

function settledRows({ record: { settlement, payments }, brand }: ReturnSlipContext, t: PrintStrings): Slip["money"] {
  const ofType = (wanted: VisitPayment["type"]) => payments.filter(({ type }) => type === wanted);
  if (settlement.kind === "refund") return paymentRows(t.slipRefunded, settlement.amount, ofType("refund"), t);
  if (settlement.kind === "even") return [{ label: t.slipEven, value: formatMoney(money(0, brand.currencyCode)) }];
  const receipts = ofType("payment");
  const amounts = receipts.map(({ amount }) => amount);
  return receipts.length > 0 ? paymentRows(t.slipPaidNow, sumMoney(amounts, brand.currencyCode), receipts, t) : [];
}

function paymentRows(label: string, total: Money, payments: readonly VisitPayment[], t: PrintStrings): Slip["money"] {
  const totalRow = { label, value: formatMoney(total), strong: true };
  const [only] = payments;
  if (only && payments.length === 1) {
    return [{ ...totalRow, note: [t.paymentMethods[only.method], formatReceiptNumber(only)] }];
  }
  const rows = payments.map((payment) => ({
    label: t.paymentMethods[payment.method],
    value: rowAmountText(payment.amount),
    note: [formatReceiptNumber(payment)],
  }));
  return [totalRow, ...rows];
}

const nameOf = ({ title, variantLabel }: Pick<PrintedGoods, "title" | "variantLabel">) => ({
  name: title,
  variantLabel: variantLabel || undefined,
});

const eachText = (goods: PrintedGoods, t: PrintStrings): string =>
  `${goodsQuantityText(goods, t)} × ${rowAmountText(goods.unitPrice)}`;

/** A stored reason is free text. */
const verdictWords = ({ reason, disposition }: { reason: string; disposition: string }, t: PrintStrings): string[] => [
  t.returnReasons[RETURN_REASONS.find((known) => known === reason) ?? "other"],
  disposition === "restock" ? t.slipRestocked : t.slipDamaged,
];
