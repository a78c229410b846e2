import { map, type Observable, switchMap } from "rxjs";
import type { BusinessLineWorkflow } from "#shared/business/workshop/business-line-workflow.ts";
import { type TrialBucket, trialListBucket } from "#shared/business/workshop/trials.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import { compareInstants } from "#shared/utils/instants.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

const TRIAL_CANDIDATE_STATUSES = ["pending", "with_designer", "returned_from_designer"] as const;
export const TRIALS_CANDIDATE_LIMIT = 400;

export interface TrialRow {
  readonly garment: OrderDetail;
  readonly order: Order;
  readonly bucket: TrialBucket;
}

export interface TrialsList {
  /** Due today, or not back from the artisan. The oldest garment first. */
  readonly today: readonly TrialRow[];
  /** The earliest trial day first. */
  readonly missed: readonly TrialRow[];
  readonly capped: boolean;
}

export interface TrialsQuery extends Branch {
  readonly workflow: BusinessLineWorkflow | undefined;
  readonly today: BusinessDate;
}

/** Reads only garments whose trial day has come, the latest day first, so that nothing can crowd out today's trials. */
export function trialsList$(database: TillDatabase, query: TrialsQuery): Observable<TrialsList> {
  const { brandId, storeId, today } = query;
  return database.order_details
    .find({
      selector: { brandId, storeId, status: { $in: TRIAL_CANDIDATE_STATUSES }, trialDate: { $lte: today } },
      index: ["brandId", "storeId", "status", "trialDate"],
      sort: { trialDate: "desc" },
      limit: TRIALS_CANDIDATE_LIMIT,
    })
    .$.pipe(
      switchMap((garments) =>
        database.orders
          .find({ selector: { id: { $in: [...new Set(garments.map(({ orderId }) => orderId))] }, brandId } })
          .$.pipe(map((orders) => listOf(garments, orders, query))),
      ),
    );
}

function listOf(garments: readonly OrderDetail[], orders: readonly Order[], { workflow, today }: TrialsQuery) {
  const ordersById = new Map(orders.map((order) => [order.id, order]));
  const rows = garments
    .toSorted((a, b) => compareInstants(a.createdAt, b.createdAt) || a.detailNumber - b.detailNumber)
    .flatMap((garment) => {
      const order = ordersById.get(garment.orderId);
      const bucket = order && !order.cancelledAt && trialListBucket(garment, workflow, order.businessLine, today);
      return bucket ? { garment, order, bucket } : [];
    });
  const dayOf = ({ garment }: TrialRow) => garment.trialDate ?? "";
  return {
    today: rows.filter(({ bucket }) => bucket !== "missed"),
    missed: rows.filter(({ bucket }) => bucket === "missed").sort((a, b) => dayOf(a).localeCompare(dayOf(b))),
    capped: garments.length >= TRIALS_CANDIDATE_LIMIT,
  };
}
