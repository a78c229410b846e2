import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { DesignerPayCorrection } from "#shared/collections/designer-pay-correction/designer-pay-correction.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { PAY_CORRECTION_TYPES } from "#shared/constants/staff-pay.ts";
import { compareInstants } from "#shared/utils/instants.ts";
import { type Money, money, sumMoney } from "#shared/utils/money.ts";

type CorrectionFigure = Pick<DesignerPayCorrection, "type" | "amount" | "cancelledAt">;

const SIGNS = { in: 1, out: -1, none: 0 } as const;

export const isLiveCorrection = ({ cancelledAt }: Pick<DesignerPayCorrection, "cancelledAt">): boolean => !cancelledAt;

export const movesPay = ({ type }: Pick<DesignerPayCorrection, "type">): boolean =>
  PAY_CORRECTION_TYPES[type].direction !== "none";

/** In minor units. */
export const signedCorrectionAmount = ({ type, amount }: CorrectionFigure): number =>
  SIGNS[PAY_CORRECTION_TYPES[type].direction] * amount.amount;

/** In minor units. Withdrawn corrections do not count. */
export const netPayCorrections = (corrections: readonly CorrectionFigure[]): number =>
  corrections.filter(isLiveCorrection).reduce((sum, correction) => sum + signedCorrectionAmount(correction), 0);

export const mayCorrectStep = (spell: Pick<DesignerAssignment, "outcome" | "commissionAmount">): boolean =>
  spell.outcome === "completed" && spell.commissionAmount !== undefined;

/** What the step pays now, in minor units. */
export const correctedStepAmount = (
  spell: Pick<DesignerAssignment, "commissionAmount">,
  corrections: readonly CorrectionFigure[],
): number => (spell.commissionAmount?.amount ?? 0) + netPayCorrections(corrections);

/** What the spells pay together, with their corrections. */
export function earnedBySpells(
  spells: readonly Pick<DesignerAssignment, "id" | "commissionAmount">[],
  correctionsOf: (spellId: string) => readonly CorrectionFigure[],
  currencyCode: CurrencyCode,
): Money {
  const corrected = money(netPayCorrections(spells.flatMap(({ id }) => correctionsOf(id))), currencyCode);
  return sumMoney([...spells.flatMap(({ commissionAmount }) => commissionAmount ?? []), corrected], currencyCode);
}

/**
 * Of one garment's spells, those in which somebody else redid a step, or is redoing it. Left out is a redo that was taken
 * back, or that came back to the step's own artisan, also after being passed on: it leaves no pay to decide. A redo that was
 * passed on counts once, as the spell that began it, because the decision about the first artisan's pay names that one. Its
 * artisan is then whoever had it last.
 */
export function redosByOthers<Spell extends RedoneSpell>(garmentSpells: readonly Spell[]): Spell[] {
  const inOrder = garmentSpells.toSorted(
    (a, b) => compareInstants(a.assignedAt, b.assignedAt) || (a.id < b.id ? -1 : 1),
  );
  return inOrder.flatMap((redo, at) => {
    if (!redo.redoOfAssignmentId) return [];
    const before = inOrder[at - 1];
    if (before?.outcome === "reassigned" && before.redoOfAssignmentId === redo.redoOfAssignmentId) return [];
    const step = garmentSpells.find(({ id }) => id === redo.redoOfAssignmentId);
    const { outcome, designerId, designerName } =
      inOrder.slice(at).find((spell) => spell.outcome !== "reassigned" || spell.faultFix) ?? redo;
    return outcome === "cancelled" || designerId === step?.designerId ? [] : { ...redo, designerId, designerName };
  });
}

type RedoneSpell = Pick<
  DesignerAssignment,
  "id" | "designerId" | "designerName" | "assignedAt" | "outcome" | "redoOfAssignmentId" | "faultFix"
>;

/** Whether somebody else redid a paid step, and no manager has yet decided about its pay. */
export function isPayUndecided(
  faultyStep: Pick<DesignerAssignment, "id" | "designerId" | "commissionAmount">,
  redoSpells: readonly Pick<DesignerAssignment, "id" | "designerId" | "redoOfAssignmentId">[],
  corrections: readonly Pick<DesignerPayCorrection, "designerAssignmentId" | "redoAssignmentId" | "cancelledAt">[],
): boolean {
  const redos = redoSpells.filter(
    ({ redoOfAssignmentId, designerId }) =>
      redoOfAssignmentId === faultyStep.id && designerId !== faultyStep.designerId,
  );
  if (redos.length === 0 || (faultyStep.commissionAmount?.amount ?? 0) <= 0) return false;
  return !corrections.some(
    (correction) =>
      isLiveCorrection(correction) &&
      correction.designerAssignmentId === faultyStep.id &&
      redos.some(({ id }) => id === correction.redoAssignmentId),
  );
}
