import { from } from "rxjs";
import { log } from "#bridge/page/client.ts";
import { isCancellable } from "#shared/business/orders/cancelling.ts";
import { formatOrderNumber, formatPayoutNumber, formatReceiptNumber } from "#shared/business/orders/order-number.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { toAppError } from "#shared/errors.ts";
import type { Money } from "#shared/utils/money.ts";
import { garmentOfRefused } from "#ui/db/outbox/outbox.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import type { LiveQuery } from "#ui/hooks/live-reads.ts";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import type { StringKey } from "#ui/strings/string-table.ts";

interface RefusedRow {
  readonly id: string;
  readonly collectionName: CollectionName;
  readonly documentId: string;
  readonly failureCode?: string | undefined;
}

/** How staff know the document, such as a receipt's number and customer. */
export interface RefusedLabel {
  readonly kind: StringKey & `syncRefused${string}`;
  readonly number?: string;
  readonly name?: string | undefined;
  readonly amount?: Money;
  /** What to do before recording it again. */
  readonly advice?:
    | "paymentRefusedAdvice"
    | "orderContestedAdvice"
    | "garmentNumberTakenAdvice"
    | "syncUnpaidWorkAdvice"
    | "syncRefusedDesignAdvice"
    | "syncRefusedPayoutAdvice"
    | undefined;
  /** If dismissed now, it would stay in this till's totals with nothing to distinguish it from the accepted one. */
  readonly mustBeCancelled?: boolean;
  /** The path of the screen where it can be fixed. */
  readonly to?: string | undefined;
}

/** Labels by outbox row id. A document that is gone, or of a kind that staff do not see, has none. */
export const refusedLabels$: LiveQuery<readonly RefusedRow[], Readonly<Record<string, RefusedLabel>>> = (
  database,
  rows,
) => from(describeAll(database, rows));

async function describeAll(database: TillDatabase, rows: readonly RefusedRow[]) {
  const labels: Record<string, RefusedLabel> = {};
  for (const { id, collectionName, documentId, failureCode } of rows) {
    const label = await DESCRIBE[collectionName]?.(database, documentId, failureCode).catch((error: unknown) => {
      log.warn("sync", "a refused write could not be named", { row: id, code: toAppError(error).code });
      return undefined;
    });
    if (label) labels[id] = label;
  }
  return labels;
}

type Describe = (database: TillDatabase, id: string, code: string | undefined) => Promise<RefusedLabel | undefined>;

const aboutOrder = ({ id, customerName }: Order, code: string | undefined): Omit<RefusedLabel, "kind"> => ({
  name: customerName,
  to: pathTo(ROUTES.orderSummary, { orderId: id }),
  advice: code === "WRITE_CONFLICT" ? "orderContestedAdvice" : undefined,
});

const describeGarment = async (database: TillDatabase, id: string | undefined) =>
  id === undefined ? undefined : DESCRIBE.order_details?.(database, id, undefined);

const DESCRIBE: Partial<Record<CollectionName, Describe>> = {
  async orders(database, id, code) {
    const order = await database.orders.get(id);
    return order && { kind: "syncRefusedOrder", number: formatOrderNumber(order), ...aboutOrder(order, code) };
  },
  async payments(database, id) {
    const payment = await database.payments.get(id);
    return (
      payment && {
        kind: "syncRefusedPayment",
        number: formatReceiptNumber(payment),
        name: payment.customerName,
        // A refused receipt stays in this till's totals, so recording it again would count it twice.
        advice: payment.cancelledAt ? undefined : "paymentRefusedAdvice",
      }
    );
  },
  async designer_payments(database, id, code) {
    const payout = await database.designer_payments.get(id);
    return (
      payout && {
        kind: "syncRefusedPayout",
        number: formatPayoutNumber(payout),
        name: payout.designerName,
        amount: payout.amount,
        advice: code === "INVARIANT_VIOLATED" && !payout.cancelledAt ? "syncRefusedPayoutAdvice" : undefined,
      }
    );
  },
  async order_details(database, id, code) {
    const garment = await database.order_details.get(id);
    const order = garment && (await database.orders.get(garment.orderId));
    if (!order) return undefined;
    const { deviceCode, orderNumber } = order;
    const { detailNumber } = garment;
    return {
      kind: "syncRefusedGarment",
      number: formatOrderNumber({ deviceCode, orderNumber, detailNumber }),
      ...aboutOrder(order, code),
      // A refused garment stays in this till's totals until it is cancelled.
      ...(code === "DUPLICATE" && garment.status !== "cancelled" && { advice: "garmentNumberTakenAdvice" }),
      ...(code === "DUPLICATE" && isCancellable(garment) && { mustBeCancelled: true }),
    };
  },
  async garment_designs(database, id) {
    const garment = await describeGarment(database, await garmentOfRefused(database, "garment_designs", id));
    return garment && { ...garment, kind: "syncRefusedDesign", advice: "syncRefusedDesignAdvice" };
  },
  async designer_assignments(database, id, code) {
    const spell = await database.designer_assignments.get(id);
    const garment = await describeGarment(database, await garmentOfRefused(database, "designer_assignments", id));
    const advice = code === "WRITE_CONFLICT" ? "syncUnpaidWorkAdvice" : undefined;
    return garment && { ...garment, kind: "syncRefusedWork", name: spell?.designerName ?? garment.name, advice };
  },
  async customers(database, id) {
    const customer = await database.customers.get(id);
    return (
      customer && {
        kind: "syncRefusedCustomer",
        name: customer.name,
        to: pathTo(ROUTES.customerRecord, { customerId: id }),
      }
    );
  },
};
