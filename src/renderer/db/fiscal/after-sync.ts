import { log } from "#bridge/page/client.ts";
import { latestChangeOf, reversedDoubles, settledExcess } from "#shared/business/fiscal/after-sync.ts";
import { orderFiscalLines } from "#shared/business/fiscal/order-lines.ts";
import { hasReturns } from "#shared/business/orders/cancelling.ts";
import { garmentsAsCounted } from "#shared/business/orders/order-totals.ts";
import { paymentContributionOf } from "#shared/business/payments/payment-figures.ts";
import type { Acting } from "#ui/db/acting.ts";
import { recordFinalInvoice } from "#ui/db/fiscal/final-invoice.ts";
import { logFiscalFailure } from "#ui/db/fiscal/log-failure.ts";
import { orderRecordsQuery, readTaxedOrder } from "#ui/db/fiscal/records.ts";
import { readOrderView } from "#ui/db/orders/order-view.ts";
import { BOOKS, readEntries } from "#ui/db/payments/books.ts";
import { readOrderGap } from "#ui/db/replication/pull-state.ts";
import { readFbrStanding } from "#ui/db/tax/standing.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/**
 * Corrects what tills have declared of an order without knowing of each other. Call it once their writes are here.
 * `hasFinishedPart` tells whether this till has handed over or cancelled a garment. Never rejects.
 */
export async function settleDeclarations(
  database: TillDatabase,
  orderId: string,
  context: Acting,
  { hasFinishedPart }: { readonly hasFinishedPart: boolean },
): Promise<void> {
  const { brandId, storeId, currencyCode } = context;
  try {
    const standing = await readFbrStanding(database, brandId, storeId);
    const view = standing.tier === 3 && (await readOrderView(database, orderId, currencyCode));
    if (!view) return;
    // Another till may have finished the rest, so that neither knew that a final was due. Money from before the branch was
    // integrated tells of an old order, which must not be declared now.
    const isOld = view.payments.some(({ fbrStanding }) => fbrStanding?.tier !== 3);
    if (hasFinishedPart && !isOld) await recordFinalInvoice(database, orderId, context);

    const branch = { brandId, storeId };
    if (await readOrderGap(database, branch, orderId, ["order_details", "payments", "fiscal_invoices"])) return;
    const taxed = await readTaxedOrder(database, view, standing);
    await database.write(BOOKS, function* (books) {
      const order = yield* books.orders.get(orderId);
      const records = yield* books.fiscal_invoices.find(orderRecordsQuery(brandId, orderId));
      if (!order || records.length === 0) return;
      const { garments, payments } = yield* readEntries(books, order);
      const at = latestChangeOf(order, payments, records);
      const written = reversedDoubles(records, at);
      // Head office declares what is returned.
      if (!garments.some(hasReturns)) {
        const counted = garmentsAsCounted(order, garments);
        const lines = orderFiscalLines({ ...taxed, garments: counted, orderDiscount: order.discount, currencyCode });
        written.push(...settledExcess(lines, [...records, ...written], payments.map(paymentContributionOf), at));
      }
      for (const record of written) {
        yield* books.fiscal_invoices.insert(record);
        log.info("fbr", "declarations of several tills were corrected", { usin: record.id, orderId });
      }
    });
  } catch (error) {
    logFiscalFailure("declarations were not corrected after a sync", error, { orderId });
  }
}
