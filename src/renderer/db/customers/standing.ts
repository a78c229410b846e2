import {
  auditTime,
  concat,
  filter,
  ignoreElements,
  map,
  type Observable,
  of,
  startWith,
  Subject,
  switchMap,
  take,
  tap,
} from "rxjs";
import {
  contributionOf,
  type CustomerStanding,
  type OrderContribution,
  standingOf,
} from "#shared/business/customers/standing.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { sameCustomers$ } from "#ui/db/customers/same-customer.ts";
import { viewsOfOrders$ } from "#ui/db/orders/order-view.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

interface StandingsWanted extends Branch {
  readonly customerIds: readonly string[];
  readonly currencyCode: CurrencyCode;
}

/** Emits the standing of each given customer, computed from one branch's orders under any of their records. */
export function customerStanding$(
  database: TillDatabase,
  { brandId, storeId, customerIds, currencyCode }: StandingsWanted,
): Observable<ReadonlyMap<string, CustomerStanding>> {
  if (customerIds.length === 0 || !brandId || !storeId) return of(new Map());
  const { contributions, dropped$ } = keptContributions(database);
  const ordersOf$ = (ids: readonly string[]) =>
    database.orders.find({
      selector: { brandId, storeId, customerId: { $in: ids } },
      index: ["brandId", "customerId", "createdAt"],
    }).$;

  return sameCustomers$(database, brandId).pipe(
    switchMap(({ idsOf }) => ordersOf$(customerIds.flatMap(idsOf)).pipe(map((orders) => ({ orders, idsOf })))),
    switchMap(({ orders, idsOf }) => {
      const ids = new Set(orders.map(({ id }) => id));
      return dropped$.pipe(
        filter((id) => ids.has(id)),
        // Only then do all live queries have the change, the orders above included.
        auditTime(0),
        startWith(undefined),
        switchMap(() => readMissing$(database, orders, { brandId, currencyCode })),
        map(() => ({ ordersOf: groupBy(orders, ({ customerId }) => customerId), idsOf })),
      );
    }),
    map(({ ordersOf, idsOf }) => {
      const contributionsOf = (customerId: string) =>
        idsOf(customerId)
          .flatMap((id) => ordersOf.get(id) ?? [])
          .flatMap(({ id }) => contributions.get(id) ?? []);
      return new Map(customerIds.map((id) => [id, standingOf(contributionsOf(id), currencyCode)]));
    }),
  );
}

/**
 * What each order adds to its customer's standing, from when it was first read until one of its documents changes. A
 * walk-in customer has thousands of orders, which must not all be read again for the next sale.
 */
interface KeptContributions {
  readonly contributions: Map<string, OrderContribution>;
  /** The id of each order whose documents have changed. */
  readonly dropped$: Observable<string>;
}

const keptOfDatabase = new WeakMap<TillDatabase, KeptContributions>();

function keptContributions(database: TillDatabase): KeptContributions {
  const known = keptOfDatabase.get(database);
  if (known) return known;
  const contributions = new Map<string, OrderContribution>();
  const dropped$ = new Subject<string>();
  const drop = (orderId: string | undefined) => {
    if (orderId === undefined) return;
    contributions.delete(orderId);
    dropped$.next(orderId);
  };
  database.feed.subscribe("orders", (changes) => changes.forEach(({ id }) => drop(id)));
  for (const collection of ["order_details", "payments"] as const) {
    database.feed.subscribe(collection, (changes) =>
      changes.forEach(({ before, after }) => drop((after ?? before)?.["orderId"] as string | undefined)),
    );
  }
  const kept = { contributions, dropped$ };
  keptOfDatabase.set(database, kept);
  return kept;
}

const ORDERS_PER_READ = 500;

/** Emits once every order has its contribution. What was read stays when the subscriber leaves before that. */
function readMissing$(
  database: TillDatabase,
  orders: readonly Order[],
  scope: { readonly brandId: string; readonly currencyCode: CurrencyCode },
): Observable<void> {
  const { contributions } = keptContributions(database);
  const missing = orders.filter(({ id }) => !contributions.has(id));
  const reads = Array.from({ length: Math.ceil(missing.length / ORDERS_PER_READ) }, (_, at) =>
    viewsOfOrders$(database, missing.slice(at * ORDERS_PER_READ, (at + 1) * ORDERS_PER_READ), scope).pipe(
      take(1),
      tap((views) => {
        for (const view of views) contributions.set(view.order.id, contributionOf(view));
      }),
      ignoreElements(),
    ),
  );
  return concat(...reads, of(undefined));
}
