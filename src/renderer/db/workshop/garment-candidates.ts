import { combineLatest, concat, distinctUntilChanged, map, type Observable, of, switchMap, takeWhile } from "rxjs";
import { isInShop } from "#shared/business/workshop/garment-status.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { ORDER_DETAIL_STATUSES, type OrderDetailStatus } from "#shared/constants/garment-statuses.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { NO_FILTERS, ordersOfCustomers$ } from "#ui/db/orders/order-candidates.ts";
import { type GarmentNarrowing, garmentTermSelector$ } from "#ui/db/orders/ticket-lookup.ts";
import { sameJson } from "#ui/db/store/plain.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import {
  type Candidates,
  garmentHistory$,
  type HistoryQuery,
  type ClosedStatus,
} from "#ui/db/workshop/garment-history.ts";
import { type DayRange, instantBounds, isChosen, isWithinBounds } from "#ui/db/workshop/garment-rows.ts";
import { garmentsInStatuses$, garmentsOfTicket$, narrow, newestFirst } from "#ui/db/workshop/garments-in-shop.ts";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";

/*
 * Selects the candidates for the garment list. The filters are part of the read, so they are never applied after its
 * limit.
 */

export interface CandidateFilters {
  /** Empty: every status. */
  readonly statuses: readonly OrderDetailStatus[];
  /** "held": pending and not sent to design. "released": sent at some time, and not cancelled. */
  readonly release: "held" | "released" | null;
  readonly takenRange: DayRange | null;
  /** The ids of the pooled garments that are stuck. */
  readonly quarantined: readonly string[] | null;
}

interface CandidateQuery extends CandidateFilters, Branch {
  readonly zone: TradingZone;
  readonly term: string;
}

type Rows = Candidates["rows"];

/** A first, short read of the history usually fills the list. */
const FIRST_READ = 96;

/**
 * Emits every matching garment in the shop, plus the newest of those that have left it, so that old ones never push
 * open work out of the list. Reading the latter stops early once `areEnough` returns true.
 */
export function garmentCandidates$(
  database: TillDatabase,
  query: CandidateQuery,
  areEnough: ((rows: Rows) => boolean) | undefined,
): Observable<Candidates> {
  const statuses = statusesOf(query);
  const matches = matcherOf(query, statuses);
  const matching = (rows: Rows): Rows => rows.filter(({ garment }) => matches(garment)).sort(newestFirst);
  return garmentTermSelector$(database, query).pipe(
    switchMap((narrowing) => {
      if (narrowing.kind === "ticket") {
        const garments$ = garmentsOfTicket$(database, query, narrowing);
        return garments$.pipe(map((rows) => ({ rows: matching(rows), isCut: false })));
      }
      const history = historyOf(query, statuses);
      const inShop$ = garmentsInStatuses$(database, query, statuses.filter(isInShop)).pipe(
        map((rows) => narrow(rows, narrowing)),
      );
      const read$ = (limit?: number) => {
        const history$ =
          narrowing.kind === "all"
            ? garmentHistory$(database, history, limit)
            : historyOfText$(database, query, history, narrowing);
        return combineLatest([inShop$, history$]).pipe(
          map(([inShop, left]) => ({
            rows: matching(latestOfEach([...inShop, ...left.rows])),
            isCut: left.isCut,
            lastLeft: left.rows.at(-1),
          })),
        );
      };
      if (!areEnough || !history.taken || narrowing.kind === "text") return read$();
      // Only rows newer than the last one read count, because unread garments may belong among the older ones.
      const short$ = read$(FIRST_READ).pipe(
        takeWhile(({ rows, isCut, lastLeft }) => !isCut || areEnough(rowsBefore(lastLeft, rows))),
      );
      return concat(short$, read$());
    }),
  );
}

/** Their garments are about as many as are read of the history. */
const ORDER_LIMIT = 200;

/** The garments of the orders with the typed number, and of the customers' newest orders. */
function historyOfText$(
  database: TillDatabase,
  { brandId, storeId, zone }: CandidateQuery,
  history: HistoryQuery,
  { orderIds, customerIds }: Extract<GarmentNarrowing, { kind: "text" }>,
): Observable<Candidates> {
  if (history.statuses.length === 0) return of({ rows: [], isCut: false });
  // A garment can be added to an order on a later day, but never on an earlier one.
  const until = history.taken && { createdAt: { $lt: history.taken.$lt } };
  const branch = { ...NO_FILTERS, brandId, storeId, zone };
  return ordersOfCustomers$(database, branch, customerIds, ORDER_LIMIT + 1, until).pipe(
    map((orders) => orders.map(({ id }) => id)),
    distinctUntilChanged((before, after) => sameJson(before, after)),
    switchMap((ids) =>
      garmentHistory$(database, { ...history, orderIds: [...orderIds, ...ids.slice(0, ORDER_LIMIT)] }).pipe(
        map(({ rows, isCut }) => ({ rows, isCut: isCut || ids.length > ORDER_LIMIT })),
      ),
    ),
  );
}

/** A garment that leaves the shop reaches the two reads one after the other, and is briefly in both. */
function latestOfEach(rows: Rows): GarmentWithOrder[] {
  const byId = new Map<string, GarmentWithOrder>();
  for (const row of rows) {
    const other = byId.get(row.garment.id);
    if (!other || other.garment.version < row.garment.version) byId.set(row.garment.id, row);
  }
  return [...byId.values()];
}

const rowsBefore = (last: Rows[number] | undefined, rows: Rows): Rows =>
  last ? rows.filter(({ garment }) => garment.createdAt > last.garment.createdAt) : [];

const historyOf = (
  { brandId, storeId, release, takenRange, zone }: CandidateQuery,
  statuses: readonly OrderDetailStatus[],
): HistoryQuery => ({
  brandId,
  storeId,
  statuses: statuses.filter(isClosedStatus),
  sentOnly: release === "released",
  taken: takenRange ? instantBounds(takenRange, zone) : undefined,
});

function statusesOf({ statuses, release, quarantined }: CandidateFilters): readonly OrderDetailStatus[] {
  const chosen = keysOf(ORDER_DETAIL_STATUSES).filter((status) => isChosen(statuses, status));
  if (release === "held" || quarantined) return chosen.filter((status) => status === "pending");
  return release === "released" ? chosen.filter((status) => status !== "cancelled") : chosen;
}

const isClosedStatus = (status: OrderDetailStatus): status is ClosedStatus => !isInShop(status);

function matcherOf({ release, takenRange, quarantined, zone }: CandidateQuery, statuses: readonly OrderDetailStatus[]) {
  const bounds = takenRange && instantBounds(takenRange, zone);
  return ({ id, status, readyForDesignAt, createdAt }: OrderDetail): boolean =>
    statuses.includes(status) &&
    (release === null || Boolean(readyForDesignAt) === (release === "released")) &&
    (!bounds || isWithinBounds(createdAt, bounds)) &&
    (!quarantined || quarantined.includes(id));
}
