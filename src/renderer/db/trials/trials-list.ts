import { combineLatest, map, type Observable } from "rxjs";
import type { BusinessLineWorkflow } from "#shared/business/workshop/business-line-workflow.ts";
import { type TrialBucket, trialListBucket } from "#shared/business/workshop/trials.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { oldestFirst } from "#ui/db/workshop/garments-in-shop.ts";
import { type GarmentWithOrder, withOrders$ } from "#ui/db/workshop/with-orders.ts";

const TRIAL_CANDIDATE_STATUSES = ["pending", "with_designer", "returned_from_designer"] as const;
const TRIALS_CANDIDATE_LIMIT = 400;

export interface TrialRow extends GarmentWithOrder {
  /** The garment's id. */
  readonly id: string;
  readonly bucket: TrialBucket;
}

interface TrialsList {
  /** Due today, or not back from the artisan. The oldest garment first. */
  readonly today: readonly TrialRow[];
  /** The earliest trial day first. */
  readonly missed: readonly TrialRow[];
  readonly capped: boolean;
}

interface TrialsQuery extends Branch {
  readonly workflow: BusinessLineWorkflow | undefined;
  readonly today: BusinessDate;
}

/** Reads only garments whose trial day has come, the latest day first, so that nothing can crowd out today's trials. */
export function trialsList$(database: TillDatabase, query: TrialsQuery): Observable<TrialsList> {
  const { brandId, storeId, today } = query;
  const garments$ = database.order_details.find({
    selector: { brandId, storeId, status: { $in: TRIAL_CANDIDATE_STATUSES }, trialDate: { $lte: today } },
    index: ["brandId", "storeId", "status", "trialDate"],
    sort: { trialDate: "desc" },
    // One above the limit, to detect that the list is capped.
    limit: TRIALS_CANDIDATE_LIMIT + 1,
  }).$;
  return combineLatest([withOrders$(database, garments$), garments$]).pipe(
    map(([candidates, { length }]) => ({ ...tabsOf(candidates, query), capped: length > TRIALS_CANDIDATE_LIMIT })),
  );
}

function tabsOf(candidates: readonly GarmentWithOrder[], { workflow, today }: TrialsQuery) {
  const rows = candidates.toSorted(oldestFirst).flatMap(({ garment, order }) => {
    const bucket = !order.cancelledAt && trialListBucket(garment, workflow, order.businessLine, today);
    return bucket ? { id: garment.id, garment, order, bucket } : [];
  });
  const dayOf = ({ garment }: TrialRow) => garment.trialDate ?? "";
  return {
    today: rows.filter(({ bucket }) => bucket !== "missed"),
    missed: rows.filter(({ bucket }) => bucket === "missed").sort((a, b) => dayOf(a).localeCompare(dayOf(b))),
  };
}
