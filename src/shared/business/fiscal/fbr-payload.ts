/*
 * Maps one stored fiscal record to the flat names and number codes of the payload, using nothing
 * but that record and constants. Item rows are built first and the header's totals are summed from
 * them, so the two agree. The invoice type and its reference are worked out once and spread into
 * the header and each item.
 */
import type { FiscalInvoice, FiscalPaymentMode } from "#shared/collections/fiscal-invoice/fiscal-invoice.schema.ts";
import { SUPPORTED_COUNTRIES } from "#shared/constants/countries.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";

/**
 * The `satisfies` turns a payment mode without a code into a compile error.
 */
const FBR_PAYMENT_MODE = { cash: 1, card: 2, mixed: 5, bank_transfer: 6 } satisfies Record<FiscalPaymentMode, number>;

export type FbrInvoicePayload = ReturnType<typeof buildFbrPayload>;

/** Converts a record to the fiscal program's format. A credit's amounts are positive too: only its type marks it. */
export function buildFbrPayload(record: FiscalInvoice) {
  const { buyer, kind } = record;
  // A final with several advances refers to the first of them. An advance gets no reference here,
  // even if its record has a `refUsin`.
  const refUsin = kind === "credit" ? record.refUsin : kind === "final" ? record.advanceUsins?.[0] : undefined;
  const type = { InvoiceType: invoiceTypeOf(record), ...(refUsin && { RefUSIN: refUsin }) };
  const items = record.lines.map((line) => ({
    ItemCode: line.key,
    ItemName: line.name,
    PCTCode: line.pctCode ?? "",
    Quantity: line.quantity,
    TaxRate: line.ratePercent,
    SaleValue: line.excl.amount,
    Discount: 0,
    TaxCharged: line.tax.amount,
    TotalAmount: line.total.amount,
    ...type,
  }));
  // Counts towards the bill but not the sale value: lines of 1000 with a fee of 1 make a bill of
  // 1001.
  const fee = record.posFeeDeclared.amount;
  return {
    InvoiceNumber: record.invoiceNumber,
    POSID: Number(record.posId),
    USIN: record.id,
    DateTime: fbrDateTime(record.issuedAt),
    ...(buyer && { BuyerName: buyer.name }),
    ...(buyer?.ntn && { BuyerNTN: buyer.ntn }),
    TotalBillAmount: sumOf(items.map((item) => item.TotalAmount)) + fee,
    // In thousandths, or 1.1 m and 2.2 m would come to 3.3000000000000003.
    TotalQuantity: sumOf(items.map((item) => Math.round(item.Quantity * 1000))) / 1000,
    TotalSaleValue: sumOf(items.map((item) => item.SaleValue)),
    TotalTaxCharged: sumOf(items.map((item) => item.TaxCharged)),
    Discount: 0,
    FurtherTax: 0,
    PaymentMode: FBR_PAYMENT_MODE[record.paymentMode],
    ...type,
    POSServiceFee: fee,
    Items: items,
  };
}

const invoiceTypeOf = ({ kind }: FiscalInvoice): number => (kind === "credit" ? 3 : 1);

/** Pakistan's local time, as in 2026-03-01 14:30:05. */
const fbrDateTime = (instant: string): string =>
  new Date(Date.parse(instant) + SUPPORTED_COUNTRIES.PK.utcOffsetMinutes * 60_000)
    .toISOString()
    .slice(0, 19)
    .replace("T", " ");
