import { combineLatest, distinctUntilChanged, map, type Observable, of, switchMap } from "rxjs";
import { inTicketOrder } from "#shared/business/orders/order-rules.ts";
import { type OrderStatus, orderStatusOf } from "#shared/business/orders/order-status.ts";
import { type OrderTotals, orderTotals } from "#shared/business/orders/order-totals.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { RoleConfig } from "#shared/collections/role-config/role-config.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { canInStore } from "#shared/utils/capability-checks.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { type Money, money } from "#shared/utils/money.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import {
  candidateOrders$,
  ceilingOf,
  filterCount,
  ORDER_LIST_LIMIT,
  type OrderListQuery,
} from "#ui/db/orders/order-candidates.ts";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import { type TicketLookup, ticketLookup$ } from "#ui/db/orders/ticket-lookup.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export interface OrderListRow extends OrderView {
  readonly status: OrderStatus;
}

export interface Person {
  readonly id: string;
  readonly name: string;
}

export interface OrderList {
  /** The term that was searched for. While the next one is read, a screen still holds the list of this one. */
  readonly term: string;
  /** A term or a filter narrows this list. */
  readonly isFiltered: boolean;
  /** The newest first. */
  readonly rows: readonly OrderListRow[];
  /** Of the rows only. */
  readonly summary: { readonly orderCount: number } & Readonly<Record<"total" | "discount" | "paid" | "due", Money>>;
  /** More orders match than are listed, or might. */
  readonly capped: boolean;
  /** Counted before the taken-by filter, so that it can go on offering the others. */
  readonly takers: readonly (Person & { readonly orders: number })[];
  readonly ticket: TicketLookup;
}

export const orderList$ = (database: TillDatabase, query: OrderListQuery): Observable<OrderList> =>
  combineLatest([
    candidateOrders$(database, query).pipe(
      distinctUntilChanged(areSame),
      switchMap((orders) => withChildren(database, orders, query)),
    ),
    ticketLookup$(database, query),
  ]).pipe(
    map(([list, ticket]) => ({
      ...list,
      term: query.term,
      isFiltered: query.term.trim() !== "" || filterCount(query) > 0,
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

/** Garments decide which orders are listed. Payments are read only for those. */
function withChildren(database: TillDatabase, candidates: readonly Order[], query: OrderListQuery) {
  const { brandId, currencyCode } = query;
  const orders = candidates.slice(0, ceilingOf(query));
  return matching$(database, orders, query).pipe(
    switchMap((matching) => {
      const wanted = matching.filter(({ order }) => isAmong(query.takenByIds, order.createdById));
      const shown = wanted.slice(0, ORDER_LIST_LIMIT);
      const capped = wanted.length > shown.length || candidates.length > orders.length;
      const takers = takersOf(matching.map(({ order }) => order));
      const payments$ = database.payments.find({
        selector: { brandId, orderId: { $in: shown.map(({ order }) => order.id) } },
        index: ["brandId", "orderId", "paidAt"],
      }).$;

      return payments$.pipe(
        map((allPayments) => {
          const paymentsOf = groupBy(allPayments, ({ orderId }) => orderId);
          const rows = shown.map((row) => {
            const payments = paymentsOf.get(row.order.id) ?? [];
            return { ...row, payments, totals: orderTotals(row.order, row.garments, payments, currencyCode) };
          });
          return { rows, summary: summariseOrderList(rows, currencyCode), capped, takers };
        }),
      );
    }),
  );
}

type Matching = readonly Pick<OrderListRow, "order" | "garments" | "status">[];

const ORDERS_PER_READ = 80;

/** The orders of a wanted status. Reads the garments of a few at a time, and stops once the list is more than full. */
function matching$(
  database: TillDatabase,
  orders: readonly Order[],
  query: OrderListQuery,
  earlier: Matching = [],
): Observable<Matching> {
  const listed = earlier.filter(({ order }) => isAmong(query.takenByIds, order.createdById));
  if (orders.length === 0 || listed.length > ORDER_LIST_LIMIT) return of(earlier);
  const batch = orders.slice(0, ORDERS_PER_READ);
  const selector = { orderId: { $in: batch.map(({ id }) => id) } };
  return database.order_details.find({ selector, index: ["orderId", "detailNumber"] }).$.pipe(
    switchMap((allGarments) => {
      const garmentsOf = groupBy(inTicketOrder(allGarments), ({ orderId }) => orderId);
      const found = batch.flatMap((order) => {
        const garments = garmentsOf.get(order.id) ?? [];
        const status = orderStatusOf(order, garments);
        return isAmong(query.workStatuses, status) ? { order, garments, status } : [];
      });
      return matching$(database, orders.slice(batch.length), query, [...earlier, ...found]);
    }),
  );
}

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
  };
}

const isAmong = <T>(chosen: readonly T[], value: T | undefined): boolean =>
  chosen.length === 0 || chosen.some((one) => one === value);

const areSame = (a: readonly Order[], b: readonly Order[]): boolean =>
  a.length === b.length && a.every((order, at) => order === b[at]);
