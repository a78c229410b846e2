import { map, type Observable } from "rxjs";
import { type BusinessLineWorkflow, requiresDesignerStep } from "#shared/business/workshop/business-line-workflow.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { type BusinessDate, businessDateRangeInZone } from "#shared/utils/business-date.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { garmentsInStatuses$ } from "#ui/db/workshop/garments-in-shop.ts";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";

/* The counters beside the garment list's filters. They cover only the lines that have an artisan step. */

export interface GarmentCount {
  /** A lower bound when `capped`. */
  readonly count: number;
  readonly capped: boolean;
}

interface PooledGarments {
  readonly garments: readonly OrderDetail[];
  readonly capped: boolean;
}

interface Workshop extends Branch {
  readonly workflow: BusinessLineWorkflow | undefined;
}

const BACKLOG_CEILING = 200;
const POOL_CEILING = 200;

/** The garments that the counter still holds and that were taken before the day `from`. */
export function heldBacklog$(
  database: TillDatabase,
  { zone, from, ...workshop }: Workshop & { readonly zone: TradingZone; readonly from: BusinessDate },
): Observable<GarmentCount> {
  const bound = businessDateRangeInZone(from, zone).from;
  return garmentsInStatuses$(database, workshop, ["pending"]).pipe(
    map((rows) => rows.filter(({ garment }) => !garment.readyForDesignAt && garment.createdAt < bound)),
    map((rows) => countOf(rows, workshop)),
  );
}

export const returnedFromArtisan$ = (database: TillDatabase, workshop: Workshop): Observable<GarmentCount> =>
  garmentsInStatuses$(database, workshop, ["returned_from_designer"]).pipe(map((rows) => countOf(rows, workshop)));

/** The garments that wait for a digital designer to take them. */
export const pooledGarments$ = (database: TillDatabase, workshop: Workshop): Observable<PooledGarments> =>
  garmentsInStatuses$(database, workshop, ["pending"]).pipe(
    map((rows) => rows.filter(({ garment }) => garment.readyForDesignAt)),
    map((rows) => newestOnDesignerLines(rows, workshop, POOL_CEILING)),
  );

function countOf(rows: readonly GarmentWithOrder[], workshop: Workshop): GarmentCount {
  const { garments, capped } = newestOnDesignerLines(rows, workshop, BACKLOG_CEILING);
  return { count: garments.length, capped };
}

/** One more than the ceiling is kept. Other lines go first, so that their garments cannot fill it. */
function newestOnDesignerLines(oldestFirst: readonly GarmentWithOrder[], { workflow }: Workshop, ceiling: number) {
  const rows = oldestFirst.filter(({ order }) => requiresDesignerStep(workflow, order.businessLine));
  const newest = rows.slice(-(ceiling + 1)).reverse();
  return { garments: newest.map(({ garment }) => garment), capped: rows.length > ceiling };
}
