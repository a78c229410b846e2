import { map, type Observable } from "rxjs";
import { type BusinessLineWorkflow, requiresDesignerStep } from "#shared/business/workshop/business-line-workflow.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { type BusinessDate, businessDateRangeInZone } from "#shared/utils/business-date.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { garmentsInStatuses$ } from "#ui/db/workshop/garments-in-shop.ts";

/* The counters beside the garment list's filters. They cover only the lines that have an artisan step. */

interface Workshop extends Branch {
  readonly workflow: BusinessLineWorkflow | undefined;
}

/** How many garments the counter still holds that were taken before the day `from`. */
export function heldBacklog$(
  database: TillDatabase,
  { zone, from, ...workshop }: Workshop & { readonly zone: TradingZone; readonly from: BusinessDate },
): Observable<number> {
  const bound = businessDateRangeInZone(from, zone).from;
  return garmentsToDesign$(database, workshop, "pending").pipe(
    map((garments) => garments.filter((one) => !one.readyForDesignAt && one.createdAt < bound).length),
  );
}

export const returnedFromArtisan$ = (database: TillDatabase, workshop: Workshop): Observable<number> =>
  garmentsToDesign$(database, workshop, "returned_from_designer").pipe(map((garments) => garments.length));

/** The garments that wait for a digital designer to take them. */
export const pooledGarments$ = (database: TillDatabase, workshop: Workshop): Observable<readonly OrderDetail[]> =>
  garmentsToDesign$(database, workshop, "pending").pipe(
    map((garments) => garments.filter(({ readyForDesignAt }) => readyForDesignAt)),
  );

const garmentsToDesign$ = (
  database: TillDatabase,
  { workflow, ...branch }: Workshop,
  status: "pending" | "returned_from_designer",
): Observable<readonly OrderDetail[]> =>
  garmentsInStatuses$(database, branch, [status]).pipe(
    map((rows) =>
      rows.flatMap(({ garment, order }) => (requiresDesignerStep(workflow, order.businessLine) ? garment : [])),
    ),
  );
