import { combineLatest, distinctUntilChanged, map, type Observable, switchMap } from "rxjs";
import { phoneKeyIn } from "#shared/business/customers/phone-key.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { nameTokensFor } from "#shared/utils/text-folding.ts";
import { directoryOf, type SearchKeys } from "#ui/db/customers/directory.ts";
import { findBrand$ } from "#ui/db/readers.ts";
import { sameJson } from "#ui/db/store/plain.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** A customer whom an order names, but of whom this till has no record. */
export interface Stranger extends SearchKeys {
  readonly id: string;
  readonly brandId: string;
}

/** Weeks of a busy branch. Looking through the orders of years would take seconds at every start. */
const ORDERS_READ = 2000;

/** They are known by the name and the phone number on their orders. */
export const strangersIn = (database: TillDatabase, brandId: string): Observable<readonly Stranger[]> =>
  combineLatest([directoryOf(database), readOrders$(database, brandId), findBrand$(database, brandId)]).pipe(
    map(([directory, orders, brand]) => {
      const unknown = orders.filter(({ customerId }) => !directory.has(customerId));
      const strangers = unknown.map(({ customerId, customerName, customerPhone }): Stranger => ({
        id: customerId,
        brandId,
        words: nameTokensFor(customerName).join(" "),
        phoneKey: phoneKeyIn(brand?.countryCode, customerPhone),
      }));
      return [...new Map(strangers.map((stranger) => [stranger.id, stranger])).values()];
    }),
    distinctUntilChanged((before, after) => sameJson(before, after)),
  );

/** The newest ones, and all that are still owed for. */
const readOrders$ = (database: TillDatabase, brandId: string): Observable<readonly Order[]> =>
  database.stores.find({ selector: { brandId } }).$.pipe(
    map((stores) => stores.map(({ id }) => id)),
    distinctUntilChanged((before, after) => sameJson(before, after)),
    switchMap((storeIds) => {
      const selector = { brandId, storeId: { $in: storeIds } };
      return combineLatest([
        database.orders.find({
          selector,
          index: ["brandId", "storeId", "createdAt"],
          sort: { createdAt: "desc" },
          limit: ORDERS_READ,
        }).$,
        database.orders.find({
          selector: { ...selector, paymentStatus: { $in: ["unpaid", "partially_paid"] } },
          index: ["brandId", "storeId", "paymentStatus"],
        }).$,
      ]);
    }),
    map((lists) => lists.flat()),
  );
