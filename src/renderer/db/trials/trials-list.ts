import { map, type Observable } from "rxjs";
import type { BusinessLineWorkflow } from "#shared/business/workshop/business-line-workflow.ts";
import { type TrialBucket, trialListBucket } from "#shared/business/workshop/trials.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { garmentsInStatuses$ } from "#ui/db/workshop/garments-in-shop.ts";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";

const TRIAL_CANDIDATE_STATUSES = ["pending", "with_designer", "returned_from_designer"] as const;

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
}

interface TrialsQuery extends Branch {
  readonly workflow: BusinessLineWorkflow | undefined;
  readonly today: BusinessDate;
}

/** Every trial that is due or was missed, however many: nobody would call a customer who is left out. */
export const trialsList$ = (database: TillDatabase, query: TrialsQuery): Observable<TrialsList> =>
  garmentsInStatuses$(database, query, TRIAL_CANDIDATE_STATUSES).pipe(map((candidates) => tabsOf(candidates, query)));

function tabsOf(candidates: readonly GarmentWithOrder[], { workflow, today }: TrialsQuery): TrialsList {
  const rows = candidates.flatMap(({ garment, order }) => {
    const bucket = !order.cancelledAt && trialListBucket(garment, workflow, order.businessLine, today);
    return bucket ? { id: garment.id, garment, order, bucket } : [];
  });
  const dayOf = ({ garment }: TrialRow) => garment.trialDate ?? "";
  return {
    today: rows.filter(({ bucket }) => bucket !== "missed"),
    missed: rows.filter(({ bucket }) => bucket === "missed").sort((a, b) => dayOf(a).localeCompare(dayOf(b))),
  };
}
