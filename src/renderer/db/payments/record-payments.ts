import { paymentFbrLines } from "#shared/business/fiscal/declared-lines.ts";
import { hasFinal, paymentFiscalRecords, posFeeFor } from "#shared/business/fiscal/fiscal-records.ts";
import type { TaxedOrder } from "#shared/business/fiscal/order-lines.ts";
import type { FiscalInvoice } from "#shared/collections/fiscal-invoice/fiscal-invoice.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import { type Money, money } from "#shared/utils/money.ts";
import { type Acting, requireCapability } from "#ui/db/acting.ts";
import { readTier3Counter } from "#ui/db/fiscal/counter.ts";
import { logFiscalFailure } from "#ui/db/fiscal/log-failure.ts";
import { findOrderRecords, issuerOf, readTaxedOrder } from "#ui/db/fiscal/records.ts";
import { newId } from "#ui/db/ids.ts";
import type { Books } from "#ui/db/payments/books.ts";
import { type PaymentLedger, readLedger } from "#ui/db/payments/ledger.ts";
import type { PaymentOutcome, TenderRow } from "#ui/db/payments/outcome.ts";
import { refuseRows } from "#ui/db/payments/refusals.ts";
import { numberedRows, type SaveRows, type Visit, writeRows } from "#ui/db/payments/write-rows.ts";
import type { Steps } from "#ui/db/store/port.ts";
import { readFbrStanding } from "#ui/db/tax/standing.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

interface PaymentOptions {
  /**
   * Runs in the payments' own transaction, if all of them were saved, and must not throw. Returns whether a final fiscal
   * record now carries them; otherwise they are declared as advances.
   */
  readonly handOver?: (books: Books, written: readonly Payment[]) => Steps<boolean>;
}

/** Records the tenders of one visit, each as its own receipt. A refusal is thrown before anything is written. */
export async function recordPayments(
  database: TillDatabase,
  orderId: string,
  rows: readonly TenderRow[],
  context: Acting,
  options: PaymentOptions = {},
): Promise<PaymentOutcome> {
  requireCapability(context, "payment.record", "Taking a payment");
  const ledger = await readLedger(database, orderId, context.currencyCode);
  return writeRows(database, await visitOf(database, ledger, rows, context, options));
}

/**
 * Prepares the tenders of an order that is about to be written, so that both are one transaction. A refusal is thrown
 * before anything is written.
 */
export async function preparePayments(
  database: TillDatabase,
  ledger: PaymentLedger,
  rows: readonly TenderRow[],
  context: Acting,
): Promise<SaveRows<TenderRow>> {
  requireCapability(context, "payment.record", "Taking a payment");
  return numberedRows(database, await visitOf(database, ledger, rows, context));
}

async function visitOf(
  database: TillDatabase,
  ledger: PaymentLedger,
  rows: readonly TenderRow[],
  context: Acting,
  { handOver }: PaymentOptions = {},
): Promise<Visit<TenderRow>> {
  refuseRows(rows, ledger);
  const { id: orderId } = ledger.order;
  const { standing, declaration } = await readDeclaration(database, ledger, context);
  const feeRows = declaration && !hasFinal(declaration.records) ? rowsDeclaredToFbr(declaration, rows, orderId) : [];

  return {
    order: ledger.order,
    rows,
    standing,
    context,
    fieldsOf: (row, written) => ({
      type: "payment",
      reference: row.reference,
      cashRounding: row.cashRounding ? money(row.cashRounding, context.currencyCode) : undefined,
      posFee: feeRows.includes(row) && !written.some(({ posFee }) => posFee) ? posFeeFor().charged : undefined,
    }),
    *declare(books, written) {
      const isCarried = handOver && written.length === rows.length && (yield* handOver(books, written));
      if (declaration && !isCarried) yield* recordFiscalInvoices(books, declaration, written, orderId);
    },
  };
}

/** `records` are all fiscal records of the order. */
type DeclaredOrder = TaxedOrder & { readonly paidBefore: Money; readonly records: readonly FiscalInvoice[] };

/** All that a visit's fiscal record needs besides its payments. */
type Declaration = DeclaredOrder & ReturnType<typeof issuerOf>;

/** There is a `declaration` at integrated branches only. */
async function readDeclaration(
  database: TillDatabase,
  ledger: PaymentLedger,
  { brandId, storeId, deviceId, actor, currencyCode }: Acting,
) {
  const standing = await readFbrStanding(database, brandId, storeId);
  const counter = await readTier3Counter(database, standing, deviceId);
  const declaration: Declaration | undefined = counter && {
    ...(await readTaxedOrder(database, ledger, standing)),
    ...issuerOf(counter, actor),
    records: await findOrderRecords(database, brandId, ledger.order.id),
    paidBefore: money(ledger.amountPaid, currencyCode),
  };
  return { standing, declaration };
}

/** The tenders of which some share falls on a line of the FBR's invoice. */
export function rowsDeclaredToFbr<Row extends Pick<TenderRow, "amount">>(
  order: DeclaredOrder,
  rows: readonly Row[],
  orderId: string,
): Row[] {
  try {
    const amounts = rows.map(({ amount }) => money(amount, order.paidBefore.currencyCode));
    const lines = paymentFbrLines({ ...order, amounts });
    return rows.filter((_, index) => lines[index]?.length);
  } catch (error) {
    logFiscalFailure("could not tell which rows FBR will see; no fee charged", error, { orderId });
    return [];
  }
}

function* recordFiscalInvoices(
  books: Books,
  declaration: Declaration,
  payments: readonly Payment[],
  orderId: string,
): Steps<void> {
  try {
    const records = paymentFiscalRecords({ ...declaration, newId, payments });
    for (const record of records) yield* books.fiscal_invoices.insert(record);
  } catch (error) {
    const details = { orderId, paymentIds: payments.map(({ id }) => id).join(",") };
    logFiscalFailure("fiscal record not written for a Tier-3 payment", error, details);
  }
}
