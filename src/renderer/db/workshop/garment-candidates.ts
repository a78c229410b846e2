import { combineLatest, concat, map, type Observable, of, switchMap, takeWhile } from "rxjs";
import { isInShop } from "#shared/business/workshop/garment-status.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { ORDER_DETAIL_STATUSES, type OrderDetailStatus } from "#shared/constants/garment-statuses.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { type GarmentNarrowing, garmentTermSelector$ } from "#ui/db/orders/ticket-lookup.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import {
  type Candidates,
  garmentHistory$,
  type HistoryQuery,
  type ClosedStatus,
} from "#ui/db/workshop/garment-history.ts";
import { type DayRange, instantBounds, isChosen, isWithinBounds } from "#ui/db/workshop/garment-rows.ts";
import {
  garmentsInStatuses$,
  garmentsOfTerm$,
  narrow,
  newestFirst,
  orderNumberIn,
} from "#ui/db/workshop/garments-in-shop.ts";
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
  if (orderNumberIn(query.term)) {
    return garmentsOfTerm$(database, query, []).pipe(map((rows) => ({ rows: matching(rows), isCut: false })));
  }
  return garmentTermSelector$(database, query).pipe(
    switchMap((narrowing) => {
      if (!narrowing) return of({ rows: [], isCut: false });
      const history = historyOf(query, statuses, narrowing);
      const inShop$ = garmentsInStatuses$(database, query, statuses.filter(isInShop));
      const read$ = (limit?: number) =>
        combineLatest([inShop$, garmentHistory$(database, history, limit)]).pipe(
          map(([inShop, left]) => ({
            rows: matching(latestOfEach([...narrow(inShop, narrowing), ...left.rows])),
            isCut: left.isCut,
            lastLeft: left.rows.at(-1),
          })),
        );
      if (!areEnough || !history.taken || history.orderIds) return read$();
      // Only rows newer than the last one read count, because unread garments may belong among the older ones.
      const short$ = read$(FIRST_READ).pipe(
        takeWhile(({ rows, isCut, lastLeft }) => !isCut || areEnough(rowsBefore(lastLeft, rows))),
      );
      return concat(short$, read$());
    }),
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
  { orderIds }: GarmentNarrowing,
): HistoryQuery => ({
  brandId,
  storeId,
  statuses: statuses.filter(isClosedStatus),
  sentOnly: release === "released",
  taken: takenRange ? instantBounds(takenRange, zone) : undefined,
  orderIds,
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
