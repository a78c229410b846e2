import { log } from "#bridge/page/client.ts";
import {
  needsRateCapability,
  type OneOffTerms,
  type SpellPayTerms,
  trialChangeTerms,
} from "#shared/business/pay/pay-terms.ts";
import { offersTrial } from "#shared/business/workshop/business-line-workflow.ts";
import { canTransitionOrderDetailStatus } from "#shared/business/workshop/garment-status.ts";
import { canOfferNextTrial, isAwaitingTrial, promisedDateFor } from "#shared/business/workshop/trials.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { DesignerPayCorrection } from "#shared/collections/designer-pay-correction/designer-pay-correction.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { RedoReason } from "#shared/constants/catalogue.ts";
import { trialDateProblem } from "#shared/utils/business-date.ts";
import { changedElsewhere, requireCapability, type Acting, type Shown } from "#ui/db/acting.ts";
import { patchWithAudit } from "#ui/db/audit.ts";
import { newClientId, newId } from "#ui/db/ids.ts";
import { instantAfterTrials } from "#ui/db/newest-entry.ts";
import { assertMayCorrect, payCorrectionDocument } from "#ui/db/pay/correct-pay.ts";
import { correctionsOnStep } from "#ui/db/pay/corrections.ts";
import { refuse } from "#ui/db/refuse.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { type Artisan, requireArtisan, resolveTerms } from "#ui/db/workshop/artisans.ts";
import {
  type AssignOutcome,
  changeHolder,
  decisionsOnOpenRedo,
  isHeldBy,
  requireAssignable,
  type GarmentWork,
} from "#ui/db/workshop/change-holder.ts";
import type { NewAssignment } from "#ui/db/workshop/reassign-plan.ts";
import { requireTrialChangeRole, resolveHandOver } from "#ui/db/workshop/resolve-assignment.ts";

export type { AssignOutcome };

export interface FaultHandOver {
  readonly recut?: boolean;
  /** What is wrong with the garment. The artisan reads it. */
  readonly note?: string;
  /** Why somebody other than the maker gets it. */
  readonly redo?: { readonly reason: RedoReason; readonly note?: string };
  readonly payDecision?: PayDecision;
}

interface PayDecision {
  readonly clientDesignerPayCorrectionId: string;
  /** In minor units. Without it, the first artisan keeps the pay. */
  readonly deduct?: number;
  /** The first artisan reads this beside the figure. */
  readonly reason: string;
}

const LOG_LINES = {
  trial_change: "gave trial changes to an artisan",
  fix: "gave a fault back to who made it",
  redo: "gave a fault to somebody else",
} as const;

type Whereabouts = Pick<OrderDetail, "status" | "designerId">;

interface AssignOptions extends Shown<Whereabouts> {
  readonly oneOff?: OneOffTerms | undefined;
  readonly fault?: FaultHandOver | undefined;
}

/** Gives a garment to an artisan, also from another artisan's hands. */
export async function assignDesigner(
  database: TillDatabase,
  garmentId: string,
  designerId: string,
  context: Acting,
  { oneOff, fault = {}, seen }: AssignOptions = {},
): Promise<AssignOutcome> {
  const work = await requireAssignable(database, garmentId, context);
  const artisan = await requireArtisan(database, designerId, context);
  const heldSpell = isHeldBy(work, designerId) ? work.openSpell : undefined;
  // First, because the workshop's rules would say where a garment goes next that has been handed over meanwhile.
  if (seen && !heldSpell && hasMovedOn(seen, work)) throw changedElsewhere("order_details", garmentId);
  const { recut = false } = fault;
  const act = resolveHandOver(work, artisan, recut);
  const redo = act.kind === "redo" && {
    redoOfAssignmentId: act.step.id,
    ...requireRedoReason(fault.redo ?? redoUnderWay(work)),
  };
  if (fault.payDecision && !redo) {
    refuse(
      "payDecision",
      "pay_decision_without_redo",
      "Only a garment given to somebody else to fix asks about the first artisan’s pay.",
    );
  }
  const notes = act.kind === "fix" || act.kind === "redo" ? fault.note?.trim() : undefined;
  if (heldSpell) {
    if (!notes || notes === heldSpell.notes) return { kind: "unchanged" };
    await patchWithAudit(database.designer_assignments, heldSpell.id, { notes }, context.actor);
    return { kind: "assigned" };
  }
  requireMoveToArtisan(work);

  const terms = await resolveTerms(database, { kind: act.kind, artisan, garment: work.garment }, context, oneOff);
  if (needsRateCapability(terms)) {
    requireCapability(context, "work.set_rate", "Setting what an artisan is paid for one garment");
  }
  const newAssignment = { ...spellFor(artisan, terms), ...(redo && { redo }), ...(notes && { notes }) };
  const payDecision =
    act.kind === "redo" && fault.payDecision
      ? await payDecisionFor(database, act.step, newAssignment.id, fault.payDecision, context)
      : undefined;
  // The maker fixes it after all, so any deduction for somebody else's redo is cancelled.
  const lapsedDecisionIds = act.kind === "fix" ? await decisionsOnOpenRedo(database, work) : [];

  const outcome = await changeHolder(database, work, context, { newAssignment, payDecision, lapsedDecisionIds });
  if (outcome.kind === "assigned" && act.kind !== "ordinary") {
    log.info("orders", LOG_LINES[act.kind], {
      garmentId,
      recut,
      ...(payDecision && { payDecision: payDecision.type }),
    });
  }
  return outcome;
}

type TrialRoundRefusal = "not_awaiting" | "not_offered" | "at_limit" | "after_ready";

/** Records that a trial asked for changes, and gives the garment to the artisan who is to make them, unpaid. */
export async function giveForTrialChanges(
  database: TillDatabase,
  garmentId: string,
  designerId: string,
  context: Acting,
  input: { readonly note: string; readonly nextTrialDate?: string | undefined },
): Promise<AssignOutcome | { readonly kind: "refused"; readonly reason: TrialRoundRefusal }> {
  const work = await requireAssignable(database, garmentId, context);
  const { garment, order, workflow } = work;
  const { nextTrialDate } = input;
  if (!isAwaitingTrial(garment, workflow, order.businessLine)) return { kind: "refused", reason: "not_awaiting" };
  const note = input.note.trim();
  if (!note) refuse("note", "trial_note_required", "Say what the trial asked to change.");
  const reason = nextTrialDate && nextTrialRefusal(work, nextTrialDate);
  if (reason) return { kind: "refused", reason };
  const artisan = await requireArtisan(database, designerId, context);
  requireTrialChangeRole(work, artisan);
  requireMoveToArtisan(work);

  const { userId: byId, name: byName } = context.actor;
  const entry = {
    id: newId(),
    at: instantAfterTrials(garment),
    byId,
    byName,
    outcome: "changes",
    note,
    ...(nextTrialDate && { nextTrialDate }),
  } as const;
  const outcome = await changeHolder(database, work, context, {
    newAssignment: spellFor(artisan, trialChangeTerms(artisan, context.currencyCode)),
    garmentTrials: { trials: [...(garment.trials ?? []), entry], ...(nextTrialDate && { trialDate: nextTrialDate }) },
  });
  if (outcome.kind === "assigned") {
    log.info("orders", "recorded trial changes", { garmentId, nextTrial: Boolean(nextTrialDate) });
  }
  return outcome;
}

function nextTrialRefusal({ garment, order, workflow }: GarmentWork, date: string): TrialRoundRefusal | undefined {
  if (!offersTrial(workflow, order.businessLine)) return "not_offered";
  if (!canOfferNextTrial(garment, workflow, order.businessLine)) return "at_limit";
  return trialDateProblem(date, promisedDateFor(garment, order));
}

const hasMovedOn = (seen: Whereabouts, { garment: { status, designerId } }: GarmentWork): boolean =>
  seen.status !== status || seen.designerId !== designerId;

function requireMoveToArtisan({ garment: { status } }: GarmentWork): void {
  if (status === "with_designer" || canTransitionOrderDetailStatus(status, "with_designer")) return;
  refuse("status", "not_assignable", "This garment cannot go to an artisan from where it is now.");
}

/** Why the redo was given out that is now being passed on. What was decided about the first artisan's pay stays too. */
const redoUnderWay = ({ openSpell }: GarmentWork): FaultHandOver["redo"] =>
  openSpell?.redoReason && {
    reason: openSpell.redoReason,
    ...(openSpell.redoNote && { note: openSpell.redoNote }),
  };

function requireRedoReason(redo: FaultHandOver["redo"]) {
  const message = "Say why somebody else is fixing this garment.";
  if (!redo) refuse("redoReason", "redo_reason_required", message);
  const redoNote = redo.note?.trim();
  if (redo.reason === "other" && !redoNote) refuse("redoNote", "redo_note_required", message);
  return { redoReason: redo.reason, ...(redoNote && { redoNote }) };
}

const spellFor = ({ id, name, role }: Artisan, terms: SpellPayTerms): NewAssignment => ({
  id: newId(),
  clientDesignerAssignmentId: newClientId(),
  designerId: id,
  designerName: name,
  designerRole: role,
  terms,
});

async function payDecisionFor(
  database: TillDatabase,
  step: DesignerAssignment,
  redoAssignmentId: string,
  { deduct, ...decision }: PayDecision,
  context: Acting,
): Promise<DesignerPayCorrection> {
  assertMayCorrect(context);
  if (!context.deviceId) {
    refuse("deviceId", "required", "This terminal is not paired, so it cannot record a pay decision.");
  }
  const type = deduct === undefined ? "kept" : "deduction";
  const existing = await correctionsOnStep(database, step);
  return payCorrectionDocument(step, existing, { ...decision, type, amount: deduct ?? 0, redoAssignmentId }, context);
}
