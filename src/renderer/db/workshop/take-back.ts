import { log } from "#bridge/page/client.ts";
import { faultyStepFor, spellKindFor } from "#shared/business/workshop/assignment.ts";
import { canTransitionOrderDetailStatus, isHeldByCutter } from "#shared/business/workshop/garment-status.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import { boundedReason } from "#shared/collections/failure-reason.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { MAX_LONG_TEXT_LENGTH } from "#shared/constants/field-limits.ts";
import { changedElsewhere, type Acting, type Shown } from "#ui/db/acting.ts";
import { refuse } from "#ui/db/refuse.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import {
  type AssignOutcome,
  changeHolder,
  decisionsOnOpenRedo,
  readGarmentWork,
  type GarmentWork,
} from "#ui/db/workshop/change-holder.ts";
import { type Holder, holderOf } from "#ui/db/workshop/reassign-plan.ts";

interface TakeBackOptions extends Shown<Pick<OrderDetail, "designerId">> {
  readonly notes?: string;
}

/** Ends the open spell unpaid, and brings the garment back to the counter. */
export async function takeBackFromDesigner(
  database: TillDatabase,
  garmentId: string,
  context: Acting,
  { notes, seen }: TakeBackOptions = {},
): Promise<AssignOutcome> {
  const work = await readGarmentWork(database, garmentId, context);
  const { garment, openSpell } = work;
  // After a merge a garment can name an artisan whose spell was withdrawn. It could be neither finished nor cancelled.
  if (!openSpell && garment.status !== "with_designer") {
    // Another till has finished the work instead, and the artisan is paid for it.
    if (seen?.designerId && garment.status !== "pending") throw changedElsewhere("order_details", garmentId);
    return { kind: "unchanged" };
  }
  const held = openSpell ?? { ...garment, trialChange: spellKindFor(garment, work.finishedSpells) === "trial_change" };
  if (!canTransitionOrderDetailStatus(garment.status, "pending")) {
    refuse(
      "status",
      "not_returnable",
      "This garment has moved on since the artisan took it, so it cannot simply be taken back.",
    );
  }
  if (seen?.designerId && garment.designerId && garment.designerId !== seen.designerId) {
    throw changedElsewhere("order_details", garmentId);
  }
  const reason = notes?.trim();
  const outcome = await changeHolder(database, work, context, {
    returnToMaker: makerOfRepaired(work, held),
    lapsedDecisionIds: await decisionsOnOpenRedo(database, work),
    // Changes after a trial are for a hand designer, so they must not come up in the digital pool.
    withdrawFromPool: held.trialChange ? garment.readyForDesignAt : undefined,
    notes: reason && notesWith(openSpell?.notes, reason),
  });
  if (outcome.kind === "assigned") {
    log.info("orders", "took a garment back off an artisan", { garmentId, designerId: held.designerId ?? "" });
  }
  return outcome;
}

/** If the two are too long together, the earlier note is cut: nobody has read the new reason yet. */
function notesWith(before: string | undefined, reason: string): string {
  const room = Math.max(0, MAX_LONG_TEXT_LENGTH - reason.length - 1);
  return [before && boundedReason(before, room), reason].filter(Boolean).join("\n");
}

/**
 * Returns the artisan whose finished work the spell was to fix, even if the repair was passed on. Such a garment is
 * still finished: if it became `pending`, it could only continue as new work and be paid again.
 */
function makerOfRepaired(
  { garment, finishedSpells }: GarmentWork,
  spell: Partial<Holder> & Pick<DesignerAssignment, "trialChange" | "faultFix">,
): Holder | undefined {
  if (spell.trialChange || isHeldByCutter(spell)) return undefined;
  const step = faultyStepFor(garment, finishedSpells) ?? (spell.faultFix ? spell : undefined);
  return step && holderOf(step);
}
