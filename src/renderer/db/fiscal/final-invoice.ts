import { log } from "#bridge/page/client.ts";
import { finalFiscalRecord } from "#shared/business/fiscal/fiscal-records.ts";
import { orderFiscalLines } from "#shared/business/fiscal/order-lines.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { Actor } from "#ui/db/audit.ts";
import { readTier3Counter } from "#ui/db/fiscal/counter.ts";
import { logFiscalFailure } from "#ui/db/fiscal/log-failure.ts";
import { issuerOf, orderRecordsQuery, readFiscalBasis } from "#ui/db/fiscal/records.ts";
import { newId, nowAsDateString } from "#ui/db/ids.ts";
import { readOrderView } from "#ui/db/orders/order-view.ts";
import { readFbrStanding } from "#ui/db/tax/standing.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export interface FinalInvoiceContext {
  readonly brandId: string;
  readonly storeId: string;
  readonly deviceId?: string | undefined;
  readonly actor: Actor;
  readonly currencyCode: CurrencyCode;
}

/**
 * Declares what is left of an order whose last garment was handed over. Never rejects. When it returns false, nothing
 * carries `visitPayments`: pass them to `declareDeferredPayments`.
 */
export async function recordFinalInvoice(
  database: TillDatabase,
  orderId: string,
  context: FinalInvoiceContext,
  visitPayments: readonly Payment[] = [],
): Promise<boolean> {
  try {
    return await writeFinal(database, orderId, context, visitPayments);
  } catch (error) {
    logFiscalFailure("final invoice not written at hand-over", error, { orderId });
    return false;
  }
}

async function writeFinal(
  database: TillDatabase,
  orderId: string,
  { brandId, storeId, deviceId, actor, currencyCode }: FinalInvoiceContext,
  visitPayments: readonly Payment[],
): Promise<boolean> {
  const standing = await readFbrStanding(database, brandId, storeId);
  const counter = await readTier3Counter(database, standing, deviceId);
  if (!counter) return false;
  const view = await readOrderView(database, orderId, currencyCode);
  if (!view) return false;
  const live = view.garments.filter(({ status }) => status !== "cancelled");
  if (live.length === 0 || live.some(({ status }) => status !== "delivered")) return false;

  const lines = orderFiscalLines({ ...(await readFiscalBasis(database, view, standing)), currencyCode });
  const { order, payments } = view;
  // The records are read in the transaction, so that two hand-overs at once write one final.
  const final = await database.write(["fiscal_invoices"], function* ({ fiscal_invoices }) {
    const records = yield* fiscal_invoices.find(orderRecordsQuery(order.brandId, orderId));
    const issue = { ...issuerOf(counter, actor), id: newId(), now: nowAsDateString(), storeId };
    const record = finalFiscalRecord({ ...issue, order, lines, records, payments, visitPayments });
    return record && (yield* fiscal_invoices.insert(record));
  });
  if (final?.advanceUsins?.length === 0) {
    log.info("fbr", "final invoice with no fiscalised advance: it declares the value no advance did", { orderId });
  }
  return final !== undefined;
}
