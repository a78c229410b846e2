import { concat, map, type Observable, of, switchMap, takeWhile } from "rxjs";
import { isInShop } from "#shared/business/workshop/garment-status.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { ORDER_DETAIL_STATUSES, type OrderDetailStatus } from "#shared/constants/garment-statuses.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { type GarmentNarrowing, garmentTermSelector$ } from "#ui/db/orders/ticket-lookup.ts";
import type { Query } from "#ui/db/store/query.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { type DayRange, instantBounds, isChosen, isWithinBounds } from "#ui/db/workshop/garment-rows.ts";
import { CANDIDATE_LIMIT, garmentsOfTerm$, newestFirst, ticketIn } from "#ui/db/workshop/garments-in-shop.ts";
import { type GarmentWithOrder, withOrders$ } from "#ui/db/workshop/with-orders.ts";

/* Which garments the garment list looks at. The conditions that decide are part of the read, never applied after its cut. */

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

type Rows = readonly GarmentWithOrder[];

/** A first, short read of the history usually fills the list. */
const FIRST_READ = 96;

/** The newest first. The history is read up to `CANDIDATE_LIMIT`, or less far where `areEnough` is given and holds. */
export function garmentCandidates$(
  database: TillDatabase,
  query: CandidateQuery,
  areEnough: ((rows: Rows) => boolean) | undefined,
): Observable<Rows> {
  const statuses = statusesOf(query);
  if (statuses.length === 0) return of([]);
  const inShop = statuses.filter(isInShop);
  if (inShop.length === statuses.length || ticketIn(query.term)) {
    const matches = matcherOf(query, statuses);
    return garmentsOfTerm$(database, query, inShop).pipe(
      map((rows) => rows.filter(({ garment }) => matches(garment)).sort(newestFirst)),
    );
  }
  return garmentTermSelector$(database, query).pipe(
    switchMap((narrowing) => {
      if (!narrowing) return of([]);
      const newest$ = (limit: number) =>
        withOrders$(database, database.order_details.find({ ...historyRead(query, statuses, narrowing), limit }).$);
      if (narrowing.orderIds || !areEnough) return newest$(CANDIDATE_LIMIT);
      return concat(newest$(FIRST_READ).pipe(takeWhile(areEnough)), newest$(CANDIDATE_LIMIT));
    }),
    map((rows) => rows.toSorted(newestFirst)),
  );
}

function statusesOf({ statuses, release, quarantined }: CandidateFilters): readonly OrderDetailStatus[] {
  const chosen = keysOf(ORDER_DETAIL_STATUSES).filter((status) => isChosen(statuses, status));
  if (release === "held" || quarantined) return chosen.filter((status) => status === "pending");
  return release === "released" ? chosen.filter((status) => status !== "cancelled") : chosen;
}

function matcherOf({ release, takenRange, quarantined, zone }: CandidateQuery, statuses: readonly OrderDetailStatus[]) {
  const bounds = takenRange && instantBounds(takenRange, zone);
  return ({ id, status, readyForDesignAt, createdAt }: OrderDetail): boolean =>
    statuses.includes(status) &&
    (release === null || Boolean(readyForDesignAt) === (release === "released")) &&
    (!bounds || isWithinBounds(createdAt, bounds)) &&
    (!quarantined || quarantined.includes(id));
}

function historyRead(
  { brandId, storeId, release, takenRange, zone }: CandidateQuery,
  statuses: readonly OrderDetailStatus[],
  { orderIds }: GarmentNarrowing,
): Query<"order_details"> {
  const selector = {
    brandId,
    storeId,
    status: { $in: statuses },
    ...(release === "released" && { readyForDesignAt: { $exists: true } }),
    ...(takenRange && { createdAt: instantBounds(takenRange, zone) }),
  };
  const sort = { createdAt: "desc" } as const;
  if (orderIds) {
    return {
      selector: { ...selector, orderId: { $in: orderIds } },
      index: ["orderId", "detailNumber"],
      sort,
      scans: true,
    };
  }
  if (release === "released") {
    const index = ["brandId", "storeId", "status", "createdAt", "readyForDesignAt"] as const;
    return { selector, index, sort: { ...sort, readyForDesignAt: "desc" } };
  }
  return { selector, index: ["brandId", "storeId", "status", "createdAt"], sort };
}
