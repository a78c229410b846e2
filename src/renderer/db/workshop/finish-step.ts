/*
 * Completes an artisan's work on a garment, with or without shelving it, and previews the pay.
 * Both completing functions check the user's rights, read the garment, settle which spell may be
 * paid and how much, and then hand over to one shared function that runs the saga. The preview and
 * the payment get their figure from the same calculation, so what the screen shows is what is
 * stored as long as the data stays the same. Refusals are thrown before the saga starts, while a
 * failed run comes back as an outcome.
 */
import { log } from "#bridge/page/client.ts";
import { calculateSpellEarning } from "#shared/business/pay/pay-terms.ts";
import { hasDoneAlready } from "#shared/business/workshop/assignment.ts";
import { readyFieldsFor } from "#shared/business/workshop/ready-stamp.ts";
import { canCompleteAndShelve } from "#shared/business/workshop/shelving.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { SagaExecution } from "#shared/collections/saga-execution/saga-execution.schema.ts";
import { isCuttingRole } from "#shared/constants/roles.ts";
import { appError } from "#shared/errors.ts";
import { exceedsMoneyLimit, type Money } from "#shared/utils/money.ts";
import { changedElsewhere, garmentOf, requireCapability, requireSaga, type Acting, type Shown } from "#ui/db/acting.ts";
import { newId, nowAsDateString } from "#ui/db/ids.ts";
import { instantAfterTrials } from "#ui/db/newest-entry.ts";
import { refuse } from "#ui/db/refuse.ts";
import { type FailedRun, failureOf, runSagaWhole } from "#ui/db/sagas/run-at-once.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { requireUsableBin } from "#ui/db/workshop/bins.ts";
import { type CompleteDesignerWorkSagaInput, planCompleteDesignerWork } from "#ui/db/workshop/finish-plan.ts";
import {
  findFinishedSpells,
  findGarment,
  findOpenSpell,
  findOpenSpells,
  readRoutedGarment,
} from "#ui/db/workshop/read-garment.ts";

export interface CompletionPreview extends Pick<DesignerAssignment, "designerName" | "designerRole"> {
  readonly assignmentId: string;
  readonly commission?: Money;
  /** The spell should earn, but has no figure to price it with. */
  readonly unpriced?: true;
}

export type StepCompletionOutcome = { readonly kind: "completed" } | FailedRun;

/** Who would be paid what. `undefined` when no artisan holds the garment. */
export async function previewDesignerCompletion(
  database: TillDatabase,
  garmentId: string,
): Promise<CompletionPreview | undefined> {
  // With no open spell the result is undefined and the garment is not read. If the spell exists
  // but its garment is missing, the preview names the artisan and shows no pay.
  const spell = await findOpenSpell(database, garmentId);
  return spell && previewOf(database, spell, await findGarment(database, garmentId));
}

/** The step whose pay was shown. If another till has finished it since, the next artisan must not be paid in its place. */
type ShownStep = Shown<Pick<CompletionPreview, "assignmentId">>;

/** Closes the open spell with what it earned, and brings the garment back from its artisan. */
export async function completeStep(
  database: TillDatabase,
  garmentId: string,
  context: Acting,
  { seen }: ShownStep = {},
): Promise<StepCompletionOutcome> {
  requireCompleting(context);
  const garment = await garmentOf(database, garmentId);
  // Checked before the spell is looked up, so a garment with another status is refused even if a
  // spell for it is still open.
  if (garment.status !== "with_designer") refuseNotWithDesigner();
  const spell = await requirePayableSpell(database, garment, seen);
  const { designerRole } = spell;
  const outcome = await complete(database, garment, spell, context);
  // A failed run is returned to the caller without this log entry, since the step was not
  // completed.
  if (outcome.kind === "completed") log.info("orders", "an artisan finished a step", { garmentId, designerRole });
  return outcome;
}

export async function completeAndShelveGarment(
  database: TillDatabase,
  garmentId: string,
  shelfId: string,
  context: Acting,
  { seen }: ShownStep = {},
): Promise<StepCompletionOutcome> {
  requireCompleting(context);
  requireCapability(context, "work.shelve", "This action");
  const { garment, order, workflow, brand } = await readRoutedGarment(database, garmentId);
  // Takes the place of the plain status check in completeStep, because shelving also depends on
  // the workflow: a suit that is still with its cutter is refused here.
  if (!canCompleteAndShelve(garment, workflow, order.businessLine)) refuseNotWithDesigner();
  const spell = await requirePayableSpell(database, garment, seen);
  // The bin is checked before the saga starts, so an inactive bin or one of another store leaves
  // the spell open and unpaid.
  await requireUsableBin(database, shelfId, context);
  // The old shelf goes along so that the saga can put it back if the run is undone.
  return complete(database, garment, spell, context, {
    shelf: { id: shelfId, previousShelfId: garment.shelfId },
    ...readyFieldsFor(brand, garment),
  });
}

const requireCompleting = (context: Acting) =>
  requireSaga(context, "complete_designer_work", "Completing a designer’s work");

function refuseNotWithDesigner(): never {
  refuse("status", "not_with_designer", "This garment is not with a designer, so there is no work to complete.");
}

/**
 * The commission key must be present even when its value is undefined, so a spell that did not go
 * through the pricing below does not fit this type.
 */
type PayableSpell = DesignerAssignment & { readonly commission: Money | undefined };

async function requirePayableSpell(
  database: TillDatabase,
  garment: OrderDetail,
  seen: ShownStep["seen"],
): Promise<PayableSpell> {
  // Two entries are enough: the first is the spell to pay, and a second one means that it is
  // unclear who should be paid.
  const [spell, rival] = await findOpenSpells(database, garment.id);
  if (!spell) {
    throw appError("RECORD_NOT_FOUND", "No designer is currently holding that garment.", {
      collection: "designer_assignments",
      id: garment.id,
    });
  }
  // Two tills assigned it to different artisans: the screen shows the garment's artisan, but the spell's would be paid.
  if (rival || (garment.designerId && garment.designerId !== spell.designerId)) refuseNotWithDesigner();
  // If the screen showed spell A and the open one is now B, this stops B from being paid on a
  // confirmation meant for A.
  if (seen && seen.assignmentId !== spell.id) throw changedElsewhere("order_details", garment.id);
  const preview = await previewOf(database, spell, garment);
  refuseUnpriced(preview);
  // A spell without commission counts as 0 here and passes, so unpaid repairs can still be
  // completed.
  if (exceedsMoneyLimit(preview.commission?.amount ?? 0)) {
    refuse("commissionAmount", "earning_too_large", "The pay for this work is too large to record.");
  }
  return { ...spell, commission: preview.commission };
}

function refuseUnpriced({ unpriced }: CompletionPreview): void {
  if (!unpriced) return;
  refuse(
    "commissionRate",
    "unpriced_spell",
    "No rate is recorded for this artisan’s work on this garment, so it cannot be priced. Record their rate, then take the garment back and give it to them again.",
  );
}

async function previewOf(
  database: TillDatabase,
  spell: DesignerAssignment,
  garment: OrderDetail | undefined,
): Promise<CompletionPreview> {
  // A till that was offline may have opened this spell for work that another till has finished and paid.
  const isRepeat = hasDoneAlready(spell, await findFinishedSpells(database, spell.orderDetailId));
  // A repeat has no earning at all, which differs from an unpriced one: it gets neither commission
  // nor the unpriced mark, and so completes without pay instead of being refused.
  const earning = !garment || isRepeat ? undefined : calculateSpellEarning(spell, garment);
  return {
    assignmentId: spell.id,
    designerName: spell.designerName,
    designerRole: spell.designerRole,
    ...(earning?.kind === "earned" && { commission: earning.amount }),
    ...(earning?.kind === "unpriced" && { unpriced: true }),
  };
}

async function complete(
  database: TillDatabase,
  garment: OrderDetail,
  spell: PayableSpell,
  { actor }: Acting,
  shelving?: Pick<CompleteDesignerWorkSagaInput, "shelf" | "readyAtFrom" | "previousReadyAt">,
): Promise<StepCompletionOutcome> {
  // The versions come from the records that the checks were made on, so a change made since then
  // fails the run. markCut is false once cutAt is set, which lets a re-cut keep the date of the
  // first cut.
  const plan = planCompleteDesignerWork({
    executionId: newId(),
    assignment: { id: spell.id, version: spell.version, commissionAmount: spell.commission },
    orderDetailId: garment.id,
    garmentVersion: garment.version,
    markCut: isCuttingRole(spell.designerRole) && !garment.cutAt,
    completedById: actor.userId,
    completedByName: actor.name,
    // Changes count as made only if they end after their trial, which a clock that was ahead may have stamped.
    now: spell.trialChange ? instantAfterTrials(garment) : nowAsDateString(),
    ...shelving,
  });
  return completionOutcome(await runSagaWhole(database, plan, actor.userId));
}

/**
 * A run without a failure counts as completed.
 */
const completionOutcome = (run: SagaExecution): StepCompletionOutcome => failureOf(run) ?? { kind: "completed" };
