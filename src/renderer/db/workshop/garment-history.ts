import { combineLatest, map, type Observable, of } from "rxjs";
import type { InShopStatus } from "#shared/business/workshop/garment-status.ts";
import type { OrderDetailStatus } from "#shared/constants/garment-statuses.ts";
import { type Branch, keptForSession } from "#ui/db/branch-reads.ts";
import type { Query } from "#ui/db/store/query.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import type { instantBounds } from "#ui/db/workshop/garment-rows.ts";
import { newestFirst } from "#ui/db/workshop/garments-in-shop.ts";
import { type GarmentWithOrder, withOrders$ } from "#ui/db/workshop/with-orders.ts";

/* Delivered and cancelled garments. Their number keeps growing, so only the newest are read. */

export type ClosedStatus = Exclude<OrderDetailStatus, InShopStatus>;

export interface Candidates {
  /** The newest first. */
  readonly rows: readonly GarmentWithOrder[];
  /** True when there are older garments that were not read. */
  readonly isCut: boolean;
}

export interface HistoryQuery extends Branch {
  readonly statuses: readonly ClosedStatus[];
  /** Only garments that were sent to design. */
  readonly sentOnly?: boolean;
  readonly taken?: ReturnType<typeof instantBounds> | undefined;
  readonly orderIds?: readonly string[] | undefined;
}

const CANDIDATE_LIMIT = 400;

export function garmentHistory$(
  database: TillDatabase,
  query: HistoryQuery,
  limit = CANDIDATE_LIMIT,
): Observable<Candidates> {
  const { statuses, sentOnly, taken, orderIds } = query;
  if (statuses.length === 0) return of({ rows: [], isCut: false });
  if (taken || orderIds) return newest$(database, query, limit);
  const kept = sentOnly ? KEPT_SENT : KEPT;
  return combineLatest(statuses.map((status) => kept[status](database, query))).pipe(
    map((reads) => newestOfAll(reads, limit)),
  );
}

/** The newest garments of any date stay in memory, so that a filter that rejects most of them needs no read. */
const keptNewest = (status: ClosedStatus, sentOnly: boolean) =>
  keptForSession((database, branch) => newest$(database, { ...branch, statuses: [status], sentOnly }, CANDIDATE_LIMIT));

const KEPT = { delivered: keptNewest("delivered", false), cancelled: keptNewest("cancelled", false) };
const KEPT_SENT = { delivered: keptNewest("delivered", true), cancelled: keptNewest("cancelled", true) };

function newestOfAll(reads: readonly Candidates[], limit: number): Candidates {
  const rows = reads.flatMap((read) => read.rows).sort(newestFirst);
  return {
    rows: rows.slice(0, limit),
    isCut: rows.length > limit || reads.some(({ isCut }) => isCut),
  };
}

/** Asks for one more than `limit`, to learn whether there are more. */
function newest$(database: TillDatabase, query: HistoryQuery, limit: number): Observable<Candidates> {
  const found$ = database.order_details.find({ ...readOf(query), limit: limit + 1 }).$;
  const rows$ = withOrders$(database, found$.pipe(map((garments) => garments.slice(0, limit))));
  return combineLatest([rows$, found$]).pipe(
    map(([rows, { length }]) => ({ rows: rows.toSorted(newestFirst), isCut: length > limit })),
  );
}

function readOf({ brandId, storeId, statuses, sentOnly, taken, orderIds }: HistoryQuery): Query<"order_details"> {
  const selector = {
    brandId,
    storeId,
    status: { $in: statuses },
    ...(sentOnly && { readyForDesignAt: { $exists: true } }),
    ...(taken && { createdAt: taken }),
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
  if (sentOnly) {
    const index = ["brandId", "storeId", "status", "createdAt", "readyForDesignAt"] as const;
    return { selector, index, sort: { ...sort, readyForDesignAt: "desc" } };
  }
  return { selector, index: ["brandId", "storeId", "status", "createdAt"], sort };
}
