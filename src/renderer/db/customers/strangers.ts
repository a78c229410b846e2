import { combineLatest, distinctUntilChanged, from, map, Observable, of, switchMap } from "rxjs";
import { phoneKeyIn } from "#shared/business/customers/phone-key.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { nameTokensFor } from "#shared/utils/text-folding.ts";
import { directoryOf, type SearchKeys } from "#ui/db/customers/directory.ts";
import { brandCountry } from "#ui/db/customers/phones.ts";
import { sameJson } from "#ui/db/store/plain.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** A customer whom orders name, but of whom this till has no record. */
export interface Stranger extends SearchKeys {
  readonly id: string;
  readonly brandId: string;
}

/** During the first replication most customers are still on their way, and nobody is a stranger yet. */
const MOST_STRANGERS = 500;

const NONE: readonly Stranger[] = [];

/** They are known by the name and the phone number on their orders. */
export const strangersIn = (database: TillDatabase, brandId: string): Observable<readonly Stranger[]> =>
  combineLatest([directoryOf(database), ordersByCustomer(database, brandId)]).pipe(
    map(([directory, orders]) => {
      const unknown: string[] = [];
      for (const [customerId, orderId] of orders) if (!directory.has(customerId)) unknown.push(orderId);
      return unknown.length > MOST_STRANGERS ? [] : unknown;
    }),
    distinctUntilChanged((before, after) => sameJson(before, after)),
    switchMap((orderIds) => (orderIds.length === 0 ? of(NONE) : from(readStrangers(database, brandId, orderIds)))),
  );

async function readStrangers(database: TillDatabase, brandId: string, orderIds: readonly string[]) {
  const country = await brandCountry(database, brandId);
  const orders = await database.read(["orders"], (collections) => collections.orders.getMany(orderIds));
  return orders.map(({ customerId, customerName, customerPhone }): Stranger => ({
    id: customerId,
    brandId,
    words: nameTokensFor(customerName).join(" "),
    phoneKey: phoneKeyIn(country, customerPhone),
  }));
}

/** The id of one order of each customer. Reads only the keys of an index, and then follows the changes. */
const ordersByCustomer = (database: TillDatabase, brandId: string): Observable<ReadonlyMap<string, string>> =>
  new Observable<ReadonlyMap<string, string>>((subscriber) => {
    const orders = new Map<string, string>();
    const stop = database.feed.subscribe("orders", (changes) => {
      for (const { after } of changes as readonly { readonly after?: unknown }[]) {
        const order = after as Order | undefined;
        if (order?.brandId === brandId) orders.set(order.customerId, order.id);
      }
      subscriber.next(orders);
    });
    database.orders.findKeys({ selector: { brandId }, index: ["brandId", "customerId", "createdAt"] }).then(
      (keys) => {
        for (const { id, customerId } of keys) orders.set(customerId, id);
        subscriber.next(orders);
      },
      (error: unknown) => (database.isClosed ? subscriber.complete() : subscriber.error(error)),
    );
    return stop;
  });
