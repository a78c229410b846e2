import { isLiveCorrection } from "#shared/business/pay/corrections.ts";
import { faultyStepFor } from "#shared/business/workshop/assignment.ts";
import { requiresDesignerStep } from "#shared/business/workshop/business-line-workflow.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { SagaExecution } from "#shared/collections/saga-execution/saga-execution.schema.ts";
import { requireSaga, type Acting } from "#ui/db/acting.ts";
import { newId, nowAsDateString } from "#ui/db/ids.ts";
import { correctionsOnStep } from "#ui/db/pay/corrections.ts";
import { refuse } from "#ui/db/refuse.ts";
import { type FailedRun, failureOf, runSagaWhole } from "#ui/db/sagas/run-at-once.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import {
  findFinishedSpells,
  findOpenSpells,
  readRoutedGarment,
  type RoutedGarment,
} from "#ui/db/workshop/read-garment.ts";
import { holderOf, planReassignDesigner, type ReassignDesignerSagaInput } from "#ui/db/workshop/reassign-plan.ts";

/* What giving a garment and taking it back have in common. */

export type AssignOutcome = { readonly kind: "unchanged" } | { readonly kind: "assigned" } | FailedRun;

/** A garment with its order and its spells, as they were when an action began. */
export interface GarmentWork extends RoutedGarment {
  readonly openSpell: DesignerAssignment | undefined;
  readonly rivalSpells: readonly DesignerAssignment[];
  readonly finishedSpells: readonly DesignerAssignment[];
}

export async function requireAssignable(
  database: TillDatabase,
  garmentId: string,
  context: Acting,
): Promise<GarmentWork> {
  const work = await readGarmentWork(database, garmentId, context);
  if (!requiresDesignerStep(work.workflow, work.order.businessLine)) {
    refuse(
      "businessLine",
      "no_designer_step",
      "Work on this line is not routed through an artisan — it is shelved directly.",
    );
  }
  return work;
}

/** Also for a garment whose line has lost its artisan step meanwhile: whoever has it must still be able to give it back. */
export async function readGarmentWork(
  database: TillDatabase,
  garmentId: string,
  context: Acting,
): Promise<GarmentWork> {
  requireSaga(context, "reassign_designer", "Giving a garment to an artisan");
  const [routed, [openSpell, ...rivalSpells], finishedSpells] = await Promise.all([
    readRoutedGarment(database, garmentId),
    findOpenSpells(database, garmentId),
    findFinishedSpells(database, garmentId),
  ]);
  return { ...routed, openSpell, rivalSpells, finishedSpells };
}

/**
 * Giving the garment to who has it already changes nothing. If two tills assigned it, it may disagree with its spell:
 * assigning it again then repairs both.
 */
export const isHeldBy = ({ garment, openSpell, rivalSpells }: GarmentWork, designerId: string): boolean =>
  rivalSpells.length === 0 &&
  openSpell?.designerId === designerId &&
  garment.status === "with_designer" &&
  garment.designerId === designerId;

/** Closes the open spell, if there is one, and writes the change. */
export async function changeHolder(
  database: TillDatabase,
  { garment, openSpell, rivalSpells }: GarmentWork,
  { actor, brandId, storeId }: Acting,
  change: Partial<ReassignDesignerSagaInput>,
): Promise<AssignOutcome> {
  const plan = planReassignDesigner({
    executionId: newId(),
    brandId,
    storeId,
    orderId: garment.orderId,
    orderDetailId: garment.id,
    garmentVersion: garment.version,
    currentAssignment: openSpell,
    rivalAssignments: rivalSpells,
    previousGarmentHolder: holderOf(garment),
    previousStatus: garment.status,
    reassignedById: actor.userId,
    reassignedByName: actor.name,
    now: nowAsDateString(),
    ...change,
  });
  return settle(await runSagaWhole(database, plan, actor.userId));
}

const settle = (run: SagaExecution): AssignOutcome => failureOf(run) ?? { kind: "assigned" };

/** Returns the live decisions on the first artisan's pay whose redo is unfinished, even if the redo was passed on. */
export async function decisionsOnOpenRedo(
  database: TillDatabase,
  { garment, openSpell, finishedSpells }: GarmentWork,
): Promise<readonly string[]> {
  const finished = (spellId: string | undefined) => finishedSpells.find(({ id }) => id === spellId);
  const step = finished(openSpell?.redoOfAssignmentId) ?? faultyStepFor(garment, finishedSpells);
  if (!step) return [];
  return (await correctionsOnStep(database, step))
    .filter((correction) => isLiveCorrection(correction) && correction.type !== "bonus")
    .filter(({ redoAssignmentId }) => redoAssignmentId && !finished(redoAssignmentId))
    .map(({ id }) => id);
}
