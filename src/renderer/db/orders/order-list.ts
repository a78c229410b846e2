import { combineLatest, distinctUntilChanged, map, type Observable, of, switchMap } from "rxjs";
import { canInStore } from "#shared/business/access/capability-checks.ts";
import { type OrderStatus, orderStatusOf } from "#shared/business/orders/order-status.ts";
import type { OrderTotals } from "#shared/business/orders/order-totals.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { RoleConfig } from "#shared/collections/role-config/role-config.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { compareInstants } from "#shared/utils/instants.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import { type Money, money } from "#shared/utils/money.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import {
  candidateOrders$,
  ceilingOf,
  FIRST_READ,
  NO_FILTERS,
  ORDER_LIST_LIMIT,
  type OrderListQuery,
} from "#ui/db/orders/order-candidates.ts";
import { type OrderView, viewsOfOrders$ } from "#ui/db/orders/order-view.ts";
import { type TicketLookup, ticketLookup$ } from "#ui/db/orders/ticket-lookup.ts";
import { sameJson } from "#ui/db/store/plain.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export interface OrderListRow extends OrderView {
  /** The order's id, by which a screen knows the row again when others arrive before it. */
  readonly id: string;
  readonly status: OrderStatus;
}

export interface Person {
  readonly id: string;
  readonly name: string;
}

export interface OrderList {
  /** The term that this list was computed for. A screen still shows this list while the next term's is loading. */
  readonly term: string;
  /** A term or a filter narrows this list. */
  readonly isFiltered: boolean;
  /** The newest first. */
  readonly rows: readonly OrderListRow[];
  /** Covers only the listed rows. */
  readonly summary: { readonly orderCount: number } & Readonly<
    Record<"total" | "discount" | "paid" | "due" | "toRefund", Money>
  >;
  /** More orders match than are listed, or might. */
  readonly capped: boolean;
  /** Counted before the taken-by filter is applied, so that the filter still offers the other people. */
  readonly takers: readonly (Person & { readonly orders: number })[];
  readonly ticket: TicketLookup;
}

export const orderList$ = (database: TillDatabase, query: OrderListQuery): Observable<OrderList> =>
  combineLatest([rows$(database, query, query.takenByIds.length > 0), ticketLookup$(database, query)]).pipe(
    map(([list, ticket]) => ({
      ...list,
      term: query.term,
      isFiltered:
        query.term.trim() !== "" || keysOf(NO_FILTERS).some((name) => !sameJson(query[name], NO_FILTERS[name])),
      ticket,
    })),
  );

/** The people who may take orders at a branch, by name. */
export const counterStaff$ = (
  database: TillDatabase,
  {
    roleConfigs,
    ...store
  }: { readonly id: string; readonly brandId: string; readonly roleConfigs: readonly RoleConfig[] },
): Observable<readonly Person[]> =>
  database.users
    .find({ selector: { deletedAt: "", brandId: store.brandId }, index: ["deletedAt", "brandId", "role"] })
    .$.pipe(
      map((users) =>
        users
          .filter((user) => canInStore(user, "order.create", store, roleConfigs))
          .map(({ id, name }) => ({ id, name }))
          .sort(byName),
      ),
    );

export const byName = (a: Person, b: Person): number => a.name.localeCompare(b.name);

/** Reads more if too many of the first candidates turn out to have another status. */
const rows$ = (database: TillDatabase, query: OrderListQuery, readsAll: boolean): ReturnType<typeof withChildren> =>
  candidateOrders$(database, query, readsAll).pipe(
    distinctUntilChanged(areSame),
    switchMap((orders) =>
      withChildren(database, orders, query).pipe(
        switchMap((list) => {
          const mayHaveMore = !readsAll && !list.capped && orders.length >= FIRST_READ;
          return mayHaveMore ? rows$(database, query, true) : of(list);
        }),
      ),
    ),
  );

function withChildren(database: TillDatabase, candidates: readonly Order[], query: OrderListQuery) {
  const examined = candidates.slice(0, ceilingOf(query));
  const takers = takersOf(examined);
  const wanted = examined.filter(({ createdById }) => isAmong(query.takenByIds, createdById));
  return matchingRows$(database, wanted, query).pipe(
    map((matching) => {
      const rows = matching.slice(0, ORDER_LIST_LIMIT).sort(newestFirst);
      const capped = matching.length > rows.length || candidates.length > examined.length;
      return { rows, summary: summariseOrderList(rows, query.currencyCode), capped, takers };
    }),
  );
}

/** The store reads the garments of this many orders in one page. */
const ORDERS_PER_READ = 16;

/**
 * Emits the rows with a wanted status. Nearly all candidates match, so only slightly more than one list's worth is
 * read.
 */
function matchingRows$(
  database: TillDatabase,
  orders: readonly Order[],
  query: OrderListQuery,
  earlier: readonly OrderListRow[] = [],
): Observable<readonly OrderListRow[]> {
  const missing = ORDER_LIST_LIMIT + 1 - earlier.length;
  if (orders.length === 0 || missing <= 0) return of(earlier);
  const batch = orders.slice(0, Math.max(missing, ORDERS_PER_READ));
  // Read in parallel, because each further page of a single read would wait for a frame to be painted first.
  const reads = Array.from({ length: Math.ceil(batch.length / ORDERS_PER_READ) }, (_, at) =>
    viewsOfOrders$(database, batch.slice(at * ORDERS_PER_READ, (at + 1) * ORDERS_PER_READ), query),
  );
  return combineLatest(reads).pipe(
    switchMap((views) => {
      const found = views
        .flat()
        .map((view) => ({ ...view, id: view.order.id, status: orderStatusOf(view.order, view.garments) }))
        .filter(({ status }) => isAmong(query.workStatuses, status));
      return matchingRows$(database, orders.slice(batch.length), query, [...earlier, ...found]);
    }),
  );
}

const newestFirst = ({ order: a }: OrderView, { order: b }: OrderView): number =>
  compareInstants(b.createdAt, a.createdAt);

function takersOf(orders: readonly Order[]): OrderList["takers"] {
  const named = orders.flatMap(({ createdById: id, createdByName: name }) => (id && name ? { id, name } : []));
  return [...groupBy(named, ({ id }) => id)]
    .map(([id, taken]) => ({ id, name: taken[0]?.name ?? "", orders: taken.length }))
    .sort((a, b) => b.orders - a.orders || byName(a, b));
}

function summariseOrderList(rows: readonly OrderView[], currencyCode: CurrencyCode): OrderList["summary"] {
  const sum = (figure: (totals: OrderTotals) => Money) =>
    money(sumOf(rows.map(({ totals }) => figure(totals).amount)), currencyCode);
  return {
    orderCount: rows.length,
    total: sum((totals) => totals.computedGrossTotal),
    discount: sum((totals) => totals.computedDiscountTotal),
    paid: sum((totals) => totals.computedAmountPaid),
    due: sum((totals) => totals.computedBalanceDue),
    toRefund: sum((totals) => totals.computedOverpaidAmount),
  };
}

const isAmong = <T>(chosen: readonly T[], value: T | undefined): boolean =>
  chosen.length === 0 || chosen.some((one) => one === value);

const areSame = (a: readonly Order[], b: readonly Order[]): boolean =>
  a.length === b.length && a.every((order, at) => order === b[at]);
