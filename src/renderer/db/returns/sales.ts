import { firstValueFrom, map, type Observable } from "rxjs";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { syncStateId } from "#shared/collections/sync-state/sync-state.schema.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { findCustomerByPhone } from "#ui/db/customers/phones.ts";
import { knownSameCustomers$ } from "#ui/db/customers/same-customer.ts";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export const PHONE_TICKET_LIMIT = 20;

export interface PhoneTickets {
  readonly customer: Customer;
  /** The newest first. */
  readonly orders: readonly Order[];
  readonly capped: boolean;
}

/**
 * A customer's sales of goods at this branch; `undefined` when nobody has the phone. If two tills registered the customer,
 * there are sales under both records.
 */
export async function ticketsForPhone(
  database: TillDatabase,
  { brandId, storeId }: Branch,
  phone: string,
): Promise<PhoneTickets | undefined> {
  const customer = await findCustomerByPhone(database, { brandId, phone });
  if (!customer) return undefined;
  const { idsOf } = await firstValueFrom(knownSameCustomers$(database, brandId));
  const orders = await database.orders
    .find({
      selector: { brandId, customerId: { $in: idsOf(customer.id) }, storeId, businessLine: "retail" },
      index: ["brandId", "customerId", "createdAt"],
      sort: { createdAt: "desc" },
      limit: PHONE_TICKET_LIMIT + 1,
    })
    .exec();
  return { customer, orders: orders.slice(0, PHONE_TICKET_LIMIT), capped: orders.length > PHONE_TICKET_LIMIT };
}

/** The ids that the order, its lines and its payments would have in the outbox. */
export const outboxIdsOf = ({ order, garments, payments }: OrderView): string[] => [
  syncStateId("orders", order.id),
  ...garments.map(({ id }) => syncStateId("order_details", id)),
  ...payments.map(({ id }) => syncStateId("payments", id)),
];

export const anyInOutbox$ = (database: TillDatabase, ids: readonly string[]): Observable<boolean> =>
  database.sync_state.find({ selector: { id: { $in: ids } } }).$.pipe(map((rows) => rows.length > 0));
