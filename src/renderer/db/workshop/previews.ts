import { calculateLineTotal, garmentContributionOf } from "#shared/business/orders/order-figures.ts";
import { earnsPerGarment } from "#shared/business/pay/artisan-pay.ts";
import { correctedStepAmount, mayCorrectStep } from "#shared/business/pay/corrections.ts";
import { calculateSpellEarning, type OneOffTerms, type SpellPayTerms } from "#shared/business/pay/pay-terms.ts";
import { faultFixKind, type FaultFixKind, faultyStepFor } from "#shared/business/workshop/assignment.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import { toAppError } from "#shared/errors.ts";
import { type Money, money } from "#shared/utils/money.ts";
import type { Acting } from "#ui/db/acting.ts";
import { correctionsOnStep } from "#ui/db/pay/corrections.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { requireArtisan, resolveTerms } from "#ui/db/workshop/artisans.ts";
import { isHeldBy, requireAssignable } from "#ui/db/workshop/change-holder.ts";
import { assignmentKindFor, type Fault, faultToFix } from "#ui/db/workshop/resolve-assignment.ts";
import { readWorkNotes } from "#ui/db/workshop/work-notes.ts";

export interface AssignmentPreview {
  readonly garmentId: string;
  readonly detailNumber: number;
  readonly lineTotal: Money;
  readonly quantity: number;
  /** The artisan has the garment already, and keeps it on the terms that it was given on. */
  readonly isHeld?: true;
  readonly terms?: SpellPayTerms;
  /** Why there are no terms. */
  readonly termsProblem?: { readonly field: string; readonly constraint: string };
  readonly earning?: Money;
  readonly currentDesignerName?: string;
}

export interface FaultyStep extends Pick<DesignerAssignment, "id" | "designerId" | "designerName" | "designerRole"> {
  readonly salaried: boolean;
  /** What the step pays after its corrections, in minor units. Absent when it earned nothing. */
  readonly worth?: number;
}

export interface FaultContext {
  readonly kind: FaultFixKind;
  readonly step?: FaultyStep;
  /** What whoever takes the garment next would fix. Absent when there is other work to do. */
  readonly fault?: Fault | undefined;
  /** What was to be put right by the artisan who has the garment, or from whom it was taken back. */
  readonly note?: string | undefined;
  /** Somebody other than the maker has the garment, so the reason is known. */
  readonly isRedoUnderWay?: boolean;
}

/** What the artisan would earn. Checks neither their role nor the right to set a rate. */
export async function previewAssignment(
  database: TillDatabase,
  garmentId: string,
  designerId: string,
  context: Acting,
  { oneOff, recut = false }: { readonly oneOff?: OneOffTerms | undefined; readonly recut?: boolean } = {},
): Promise<AssignmentPreview> {
  const work = await requireAssignable(database, garmentId, context);
  const artisan = await requireArtisan(database, designerId, context);
  const { garment, openSpell } = work;
  const line = {
    garmentId,
    detailNumber: garment.detailNumber,
    lineTotal: money(calculateLineTotal(garmentContributionOf(garment)), context.currencyCode),
    quantity: garment.quantity,
    ...(openSpell && { currentDesignerName: openSpell.designerName }),
  };
  if (isHeldBy(work, designerId)) return { ...line, isHeld: true };
  try {
    const kind = assignmentKindFor(work, designerId, recut);
    const terms = await resolveTerms(database, { kind, artisan, garment }, context, oneOff);
    const earning = calculateSpellEarning({ ...terms, designerRole: artisan.role }, garment);
    return { ...line, terms, ...(earning.kind === "earned" && { earning: earning.amount }) };
  } catch (error) {
    const { code, params } = toAppError(error).primary;
    if (code !== "VALIDATION_FAILED") throw error;
    return {
      ...line,
      termsProblem: { field: String(params["field"] ?? ""), constraint: String(params["constraint"] ?? "") },
    };
  }
}

export async function readFaultContext(
  database: TillDatabase,
  garmentId: string,
  context: Acting,
): Promise<FaultContext> {
  const work = await requireAssignable(database, garmentId, context);
  const { garment, order, workflow, openSpell, finishedSpells } = work;
  const kind = faultFixKind(garment, finishedSpells, workflow, order.businessLine);
  const step = faultyStepFor(garment, finishedSpells);
  if (!step) return { kind };
  const { id, designerId, designerName, designerRole } = step;
  const salaried = !earnsPerGarment(step.compensationModel, designerRole);
  const workNotes = await readWorkNotes(database, [garment]);
  const worth = mayCorrectStep(step) && { worth: correctedStepAmount(step, await correctionsOnStep(database, step)) };
  return {
    kind,
    step: { id, designerId, designerName, designerRole, salaried, ...worth },
    fault: faultToFix(work, false),
    note: workNotes.get(garmentId)?.find(({ kind: of }) => of === "fault")?.text,
    isRedoUnderWay: openSpell?.redoReason !== undefined,
  };
}
