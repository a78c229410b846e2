import { log } from "#bridge/page/client.ts";
import { reversedDoubles } from "#shared/business/fiscal/double-corrections.ts";
import { logFiscalFailure } from "#ui/db/fiscal/log-failure.ts";
import { orderRecordsQuery } from "#ui/db/fiscal/records.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Takes back what another till has credited or declared again as well. Call it once both records are here. Never rejects. */
export const reverseDoubles = (database: TillDatabase, orderId: string): Promise<void> =>
  database
    .write(["orders", "fiscal_invoices"], function* ({ orders, fiscal_invoices }) {
      const order = yield* orders.get(orderId);
      if (!order) return;
      for (const record of reversedDoubles(yield* fiscal_invoices.find(orderRecordsQuery(order.brandId, orderId)))) {
        yield* fiscal_invoices.insert(record);
        log.info("fbr", "a correction that two tills declared was reversed", { usin: record.id, orderId });
      }
    })
    .catch((error: unknown) => logFiscalFailure("a double correction was not reversed", error, { orderId }));
