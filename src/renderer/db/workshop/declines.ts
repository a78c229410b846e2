import { map } from "rxjs";
import { declinersSince, quarantineThreshold } from "#shared/business/workshop/assignment.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { keptForSession } from "#ui/db/branch-reads.ts";

/** The work that digital designers handed back to the pool at a branch, by the garment's id and the oldest first. */
export type PoolDeclines = ReadonlyMap<string, readonly DesignerAssignment[]>;

export interface DeclineFacts {
  /** Since the garment was last sent to the pool. */
  readonly decliners: number;
  readonly quarantined: boolean;
  /** The newest first. */
  readonly reasons: readonly string[];
}

export const declines$ = keptForSession<PoolDeclines>((database, branch) =>
  database.designer_assignments
    .find({
      selector: { ...branch, outcome: "released", endedAt: { $gt: "" } },
      index: ["brandId", "storeId", "outcome", "endedAt"],
      sort: { endedAt: "asc" },
    })
    .$.pipe(map((spells) => groupBy(spells, ({ orderDetailId }) => orderDetailId))),
);

/** When each garment was last sent to the pool, by its id. */
type PoolingWindows = ReadonlyMap<string, string | undefined>;

export const poolingWindows = (garments: readonly OrderDetail[]): PoolingWindows =>
  new Map(garments.map(({ id, readyForDesignAt }) => [id, readyForDesignAt]));

/** By the garment's id. */
export function summariseDeclines(
  declines: PoolDeclines,
  eligibleDesigners: number,
  windows: PoolingWindows,
): ReadonlyMap<string, DeclineFacts> {
  const threshold = quarantineThreshold(eligibleDesigners);
  return new Map(
    [...declines].map(([garmentId, spells]) => {
      const decliners = declinersSince(spells, windows.get(garmentId));
      const reasons = spells.flatMap(({ notes }) => (notes?.trim() ? notes : [])).reverse();
      return [garmentId, { decliners, quarantined: decliners >= threshold, reasons }];
    }),
  );
}
