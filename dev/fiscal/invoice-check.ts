/*
 * Checks a posted fiscal invoice in two passes: a strict schema tests its shape, then the totals
 * are recomputed from the items and compared. The second pass relies on the first for whole
 * amounts and at least one item. Success yields the parsed invoice and failure a text, so the
 * caller tells them apart by `typeof`.
 */
import { z } from "#shared/inputs/zod.ts";

const rupees = z.int().min(0);
/**
 * Spread into the invoice and into its items, so both levels accept the same types and can be
 * compared below.
 */
const typed = { InvoiceType: z.literal([1, 3]), RefUSIN: z.string().min(1).optional() };

const invoiceSchema = z.strictObject({
  InvoiceNumber: z.string().min(1),
  POSID: z.int().min(1),
  USIN: z.string().min(1),
  DateTime: z.string().regex(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/),
  BuyerName: z.string().optional(),
  BuyerNTN: z.string().optional(),
  TotalBillAmount: rupees,
  TotalQuantity: z.number(),
  TotalSaleValue: rupees,
  TotalTaxCharged: rupees,
  Discount: z.literal(0),
  FurtherTax: z.literal(0),
  PaymentMode: z.literal([1, 2, 5, 6]),
  ...typed,
  POSServiceFee: rupees,
  Items: z
    .array(
      z.strictObject({
        ItemCode: z.string().min(1),
        ItemName: z.string().min(1),
        PCTCode: z.string(),
        Quantity: z.number().min(0),
        TaxRate: z.number().min(0).max(100),
        SaleValue: rupees,
        Discount: z.literal(0),
        TaxCharged: rupees,
        TotalAmount: rupees,
        ...typed,
      }),
    )
    .min(1),
});

export type Invoice = z.output<typeof invoiceSchema>;

/**
 * Returns the invoice, or what is wrong with it. Computes the totals independently, so that it can catch the till's
 * errors.
 */
export function checkInvoice(body: unknown): Invoice | string {
  const { data: invoice, error } = invoiceSchema.safeParse(body);
  if (error) return error.issues.map(({ path, message }) => `${path.join(".")}: ${message}`).join("; ");
  const { Items } = invoice;
  const sum = (field: "TotalAmount" | "SaleValue" | "TaxCharged" | "Quantity") =>
    Items.reduce((total, item) => total + item[field], 0);
  // Amounts are whole and compared exactly. Quantities may be fractions, and a floating-point sum
  // such as 0.1 + 0.2 is not exactly 0.3, hence the tolerance.
  const holds = {
    TotalBillAmount: invoice.TotalBillAmount === sum("TotalAmount") + invoice.POSServiceFee,
    TotalSaleValue: invoice.TotalSaleValue === sum("SaleValue"),
    TotalTaxCharged: invoice.TotalTaxCharged === sum("TaxCharged"),
    TotalQuantity: Math.abs(invoice.TotalQuantity - sum("Quantity")) < 0.0005,
    TotalAmount: Items.every((item) => item.TotalAmount === item.SaleValue + item.TaxCharged),
    InvoiceType: Items.every((item) => item.InvoiceType === invoice.InvoiceType),
    RefUSIN: invoice.InvoiceType !== 3 || invoice.RefUSIN !== undefined,
  };
  // Only the first failure in the order above is named: if TotalSaleValue and TotalTaxCharged are
  // both wrong, the text mentions TotalSaleValue.
  const wrong = Object.entries(holds).find(([, isRight]) => !isRight);
  return wrong ? `${wrong[0]} does not agree with the rest of the invoice.` : invoice;
}
