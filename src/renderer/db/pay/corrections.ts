import { map, type Observable, of } from "rxjs";
import { redosByOthers } from "#shared/business/pay/corrections.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { DesignerPayCorrection } from "#shared/collections/designer-pay-correction/designer-pay-correction.schema.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { keptForSession } from "#ui/db/branch-reads.ts";
import type { ArtisanAtBranch } from "#ui/db/pay/artisan-work.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Keyed by the id of the step that they fix. */
type StepRedos = ReadonlyMap<string, readonly DesignerAssignment[]>;

type Step = Pick<DesignerAssignment, "id" | "brandId" | "designerId">;

/** For `find` inside a transaction. */
export const correctionsOnStepQuery = ({ id, brandId, designerId }: Step) =>
  ({
    selector: { brandId, designerId, designerAssignmentId: id },
    index: ["brandId", "designerId", "createdAt"],
  }) as const;

/** Withdrawn ones included. */
export const correctionsOnStep = (database: TillDatabase, spell: Step): Promise<readonly DesignerPayCorrection[]> =>
  database.designer_pay_corrections.find(correctionsOnStepQuery(spell)).exec();

/** Oldest first, withdrawn ones included. */
export const branchCorrections$ = keptForSession(
  (database, { brandId, storeId }) =>
    database.designer_pay_corrections.find({
      selector: { brandId, storeId },
      index: ["brandId", "storeId", "createdAt"],
      sort: { createdAt: "asc" },
    }).$,
);

/** Keyed by the id of the spell that they correct. */
export const artisanCorrections$ = (
  database: TillDatabase,
  { brandId, storeId, designerId }: ArtisanAtBranch,
): Observable<ReadonlyMap<string, readonly DesignerPayCorrection[]>> =>
  database.designer_pay_corrections
    .find({
      selector: { brandId, designerId },
      index: ["brandId", "designerId", "createdAt"],
      sort: { createdAt: "asc" },
    })
    .$.pipe(
      map((rows) =>
        groupBy(
          rows.filter((row) => row.storeId === storeId),
          (row) => row.designerAssignmentId,
        ),
      ),
    );

export function stepRedos$(database: TillDatabase, orderDetailIds: readonly string[]): Observable<StepRedos> {
  if (orderDetailIds.length === 0) return of(new Map());
  return database.designer_assignments
    .find({ selector: { orderDetailId: { $in: orderDetailIds } }, index: ["orderDetailId", "outcome"] })
    .$.pipe(
      map((spells) =>
        groupBy(
          [...groupBy(spells, ({ orderDetailId }) => orderDetailId).values()].flatMap(redosByOthers),
          ({ redoOfAssignmentId = "" }) => redoOfAssignmentId,
        ),
      ),
    );
}
