import { type Acting, requireCapability } from "#ui/db/acting.ts";
import { readTier3Counter } from "#ui/db/fiscal/counter.ts";
import { readTaxedOrder } from "#ui/db/fiscal/records.ts";
import { recordFiscalCorrection } from "#ui/db/payments/credit.ts";
import { readLedger } from "#ui/db/payments/ledger.ts";
import type { PaymentOutcome, RefundRow } from "#ui/db/payments/outcome.ts";
import { refuseRefundRows } from "#ui/db/payments/refusals.ts";
import { writeRows } from "#ui/db/payments/write-rows.ts";
import { readFbrStanding } from "#ui/db/tax/standing.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Gives money back, also on a cancelled order. A refusal is thrown before anything is written. */
export async function recordRefunds(
  database: TillDatabase,
  orderId: string,
  rows: readonly RefundRow[],
  context: Acting,
): Promise<PaymentOutcome<RefundRow>> {
  requireCapability(context, "payment.refund", "Giving a refund");
  const ledger = await readLedger(database, orderId, context.currencyCode);
  refuseRefundRows(rows, ledger);
  const standing = await readFbrStanding(database, context.brandId, context.storeId);
  const counter = await readTier3Counter(database, standing, context.deviceId);
  const order = await readTaxedOrder(database, ledger, standing);

  return writeRows(database, {
    order: ledger.order,
    rows,
    standing,
    context,
    fieldsOf: ({ refundsPaymentId, notes }) => ({ type: "refund", refundsPaymentId, notes: notes || undefined }),
    *declare(books, written) {
      if (!counter) return;
      const { actor } = context;
      for (const payment of written) {
        yield* recordFiscalCorrection(books, { payment, order, counter, actor, now: payment.paidAt });
      }
    },
  });
}
