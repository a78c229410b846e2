import { combineLatest, defer, distinctUntilChanged, map, type Observable, of, switchMap } from "rxjs";
import { bareOrderNumber } from "#shared/business/orders/order-rules.ts";
import type { OrderStatus } from "#shared/business/orders/order-status.ts";
import { type Order, orderSchema } from "#shared/collections/order/order.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { ORDER_PAYMENT_STATUSES } from "#shared/constants/catalogue.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { compareInstants } from "#shared/utils/instants.ts";
import { withoutDirectionMarks } from "#shared/utils/text-folding.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { brandCountry } from "#ui/db/customers/phones.ts";
import { customerIdsOfTerm, ticketMatcher } from "#ui/db/customers/search.ts";
import { deviceCodesOnOrders, ORDER_NUMBER_INDEX, ticketIn$, type TicketSearch } from "#ui/db/orders/ticket-lookup.ts";
import { idsWithHandOver$, unfinishedOrders$ } from "#ui/db/orders/unfinished-orders.ts";
import { sameJson } from "#ui/db/store/plain.ts";
import type { Selector } from "#ui/db/store/query.ts";
import { matcherOf, testsOf } from "#ui/db/store/selector.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { type DayRange, instantBounds } from "#ui/db/workshop/garment-rows.ts";

/*
 * Selects the candidate orders for the order list. Each filter uses the index that keeps the read small in a large
 * shop.
 */

/** An empty list means any value. */
export interface OrderFilters {
  readonly paymentStatuses: readonly NonNullable<Order["paymentStatus"]>[];
  readonly businessLines: readonly BusinessLine[];
  readonly workStatuses: readonly OrderStatus[];
  readonly takenByIds: readonly string[];
  readonly range: DayRange | undefined;
}

interface FilteredBranch extends OrderFilters, Branch {
  readonly zone: TradingZone;
}

export interface OrderListQuery extends FilteredBranch, TicketSearch {
  readonly currencyCode: CurrencyCode;
}

export const NO_FILTERS: OrderFilters = {
  paymentStatuses: [],
  businessLines: [],
  workStatuses: [],
  takenByIds: [],
  range: undefined,
};

export const ORDER_LIST_LIMIT = 50;
const CANDIDATE_LIMIT = 400;

/** How many orders are looked at. Work status and taker are filtered in memory, so they need more than are shown. */
export const ceilingOf = ({ workStatuses, takenByIds }: OrderFilters): number =>
  workStatuses.length > 0 || takenByIds.length > 0 ? CANDIDATE_LIMIT : ORDER_LIST_LIMIT;

type Orders$ = Observable<readonly Order[]>;

/** A few more than the list shows, to allow for the rare candidate that turns out to have another status. */
export const FIRST_READ = ORDER_LIST_LIMIT + 10;

/**
 * Emits the orders with the number that was typed, and then the newest of the others. If there are enough, it emits more
 * than the list shows or `ceilingOf` allows, so that the list can say that it is cut short. Of statuses that nearly all
 * orders reach, it reads `FIRST_READ` orders, or all that `ceilingOf` allows.
 */
export function candidateOrders$(database: TillDatabase, query: OrderListQuery, readsAll: boolean): Orders$ {
  const limit = ceilingOf(query) + 1;
  const term = withoutDirectionMarks(query.term).trim();
  if (term !== "") return ofTerm$(database, query, term, limit);
  if (query.workStatuses.length === 0) return newest$(database, query, limit);
  return ofWorkStatuses$(database, query, limit, readsAll ? limit : FIRST_READ);
}

function ofTerm$(database: TillDatabase, query: OrderListQuery, term: string, limit: number): Orders$ {
  const { brandId } = query;
  const numbered$ = (deviceCodes: readonly string[], orderNumber: number) =>
    database.orders.find({
      selector: { ...baseSelector(query), deviceCode: { $in: deviceCodes }, orderNumber },
      index: ORDER_NUMBER_INDEX,
    }).$;
  const orderNumber = bareOrderNumber(term);
  const byNumber$ =
    orderNumber === undefined
      ? NONE$
      : defer(() => deviceCodesOnOrders(database, brandId)).pipe(switchMap((codes) => numbered$(codes, orderNumber)));
  const byCustomer$ = defer(() => customerIdsOfTerm(database, { brandId, term })).pipe(
    switchMap((customerIds) => ordersOfCustomers$(database, query, customerIds, limit)),
  );
  // The number 0912 is also how the phones of half a town begin, and their newer orders would push it off the list.
  const byText$ = combineLatest([byNumber$, union$([byCustomer$, ofTickets$(database, query, term)], limit)]).pipe(
    map((lists) => distinct(lists.flat()).slice(0, limit)),
  );
  return ticketIn$(database, { brandId, term }).pipe(
    switchMap((parts) => (parts ? numbered$([parts.deviceCode], parts.orderNumber) : byText$)),
  );
}

/** Finds unfinished orders also by what their ticket says, because the customer may have been renamed since. */
const ofTickets$ = (database: TillDatabase, query: OrderListQuery, term: string): Orders$ =>
  defer(() => brandCountry(database, query.brandId)).pipe(
    switchMap((country) => {
      const isOnTicket = ticketMatcher(term, country);
      const passesFilters = filterOf(query);
      return unfinishedOrders$(database, query).pipe(
        map((rows) => rows.map(({ order }) => order).filter((order) => passesFilters(order) && isOnTicket(order))),
        distinctUntilChanged((before, after) => sameJson(before, after)),
      );
    }),
  );

/** From about this many customers on, some of the branch's newest orders are theirs, and are found sooner that way. */
const MANY_CUSTOMERS = 600;

/** The newest orders of some customers, who can be everybody with a common name or with a phone that begins alike. */
export function ordersOfCustomers$(
  database: TillDatabase,
  query: FilteredBranch,
  customerIds: readonly string[],
  limit: number,
  more?: Selector<"orders">,
): Orders$ {
  if (customerIds.length === 0) return NONE$;
  const theirs = { ...more, customerId: { $in: customerIds } };
  if (customerIds.length > MANY_CUSTOMERS) return newest$(database, query, limit, theirs);
  return database.orders.find({
    selector: { ...baseSelector(query), ...theirs },
    index: ["brandId", "customerId", "createdAt"],
    sort: NEWEST,
    limit,
  }).$;
}

function ofWorkStatuses$(database: TillDatabase, query: OrderListQuery, limit: number, wanted: number): Orders$ {
  const reads = query.workStatuses.map((status) => {
    if (status === "delivered") return finished$(database, query, wanted);
    if (status === "cancelled") return cancelled$(database, query, wanted);
    return unfinished$(database, query, status);
  });
  return union$(reads, limit);
}

function unfinished$(database: TillDatabase, query: OrderListQuery, status: OrderStatus): Orders$ {
  const all$ = unfinishedOrders$(database, query);
  const ofStatus$ =
    status === "partially_delivered"
      ? combineLatest([all$, idsWithHandOver$(database, query)]).pipe(
          map(([all, ids]) => all.filter(({ order }) => ids.has(order.id))),
        )
      : all$.pipe(map((all) => all.filter(({ statusInShop }) => statusInShop === status)));
  return ofStatus$.pipe(map((rows) => rows.map(({ order }) => order).filter(filterOf(query))));
}

/** Nearly every garment is delivered in the end, so these orders are found by having nothing left in the shop. */
const finished$ = (database: TillDatabase, query: OrderListQuery, limit: number): Orders$ =>
  distinctIds$(unfinishedOrders$(database, query), ({ order }) => order.id).pipe(
    switchMap((unfinished) =>
      newest$(database, query, limit, { id: { $nin: [...unfinished] }, cancelledAt: { $exists: false } }),
    ),
  );

/** A cancelled sale of goods has no cancelled line, so these orders are found by their `cancelledAt`. */
function cancelled$(database: TillDatabase, query: OrderListQuery, limit: number): Orders$ {
  const stamped$ = database.orders.find({
    selector: { ...baseSelector(query), cancelledAt: { $exists: true } },
    index: ["brandId", "storeId", "createdAt", "cancelledAt"],
    sort: { createdAt: "desc", cancelledAt: "desc" },
    limit,
  }).$;
  return stamped$.pipe(
    switchMap((stamped) => {
      const since = stamped[limit - 1]?.createdAt ?? createdAtBounds(query)?.createdAt.$gte ?? "";
      return unstamped$(database, query, stamped, since).pipe(map((others) => [...stamped, ...others]));
    }),
  );
}

/** An order has no `cancelledAt` when two offline tills each cancelled some of its garments. */
function unstamped$(database: TillDatabase, query: OrderListQuery, stamped: readonly Order[], since: string): Orders$ {
  const { brandId, storeId } = query;
  const createdAt = { ...createdAtBounds(query)?.createdAt, $gte: since };
  const garments$ = database.order_details.find({
    selector: { brandId, storeId, status: "cancelled", createdAt },
    index: ["brandId", "storeId", "status", "createdAt"],
    sort: NEWEST,
    limit: CANDIDATE_LIMIT,
  }).$;
  const known = new Set(stamped.map(({ id }) => id));
  const others$ = garments$.pipe(map((garments) => garments.filter(({ orderId }) => !known.has(orderId))));
  return ofIds$(
    database,
    query,
    distinctIds$(others$, ({ orderId }) => orderId),
  );
}

function newest$(database: TillDatabase, query: FilteredBranch, limit: number, more?: Selector<"orders">): Orders$ {
  const { paymentStatuses, businessLines } = query;
  const selector = { ...baseSelector(query), ...more };
  const read = { selector, sort: NEWEST, limit };
  if (businessLines.length > 0) {
    return database.orders.find({
      ...read,
      selector: { paymentStatus: { $in: ORDER_PAYMENT_STATUSES }, ...selector },
      index: ["brandId", "storeId", "businessLine", "paymentStatus", "createdAt"],
    }).$;
  }
  return paymentStatuses.length > 0
    ? database.orders.find({ ...read, index: ["brandId", "storeId", "paymentStatus", "createdAt"] }).$
    : database.orders.find({ ...read, index: ["brandId", "storeId", "createdAt"] }).$;
}

const distinctIds$ = <Row>(
  rows$: Observable<readonly Row[]>,
  idOf: (row: Row) => string,
): Observable<ReadonlySet<string>> =>
  rows$.pipe(
    map((rows) => new Set(rows.map(idOf))),
    distinctUntilChanged((a, b) => a.size === b.size && [...a].every((id) => b.has(id))),
  );

/** Orders are read by id. The index is named only because this collection requires one. */
const ofIds$ = (database: TillDatabase, query: OrderListQuery, ids$: Observable<ReadonlySet<string>>): Orders$ =>
  ids$.pipe(
    switchMap((ids) =>
      ids.size > 0
        ? database.orders.find({
            selector: { ...baseSelector(query), id: { $in: [...ids] } },
            index: ORDER_NUMBER_INDEX,
          }).$
        : NONE$,
    ),
  );

const union$ = (reads: readonly Orders$[], limit: number): Orders$ =>
  combineLatest(reads).pipe(
    map((lists) =>
      distinct(lists.flat())
        .sort((a, b) => compareInstants(b.createdAt, a.createdAt))
        .slice(0, limit),
    ),
  );

const distinct = (orders: readonly Order[]): Order[] => [...new Map(orders.map((order) => [order.id, order])).values()];

const filterOf = (query: FilteredBranch) => matcherOf(testsOf(orderSchema, baseSelector(query)));

function baseSelector(query: FilteredBranch): Selector<"orders"> {
  const { brandId, storeId, paymentStatuses, businessLines } = query;
  return {
    brandId,
    storeId,
    ...(paymentStatuses.length > 0 && { paymentStatus: { $in: paymentStatuses } }),
    ...(businessLines.length > 0 && { businessLine: { $in: businessLines } }),
    ...createdAtBounds(query),
  };
}

const createdAtBounds = ({ range, zone }: FilteredBranch) => range && { createdAt: instantBounds(range, zone) };

const NEWEST = { createdAt: "desc" } as const;
const NONE$: Orders$ = of([]);
