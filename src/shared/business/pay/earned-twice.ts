import { correctedStepAmount, isLiveCorrection } from "#shared/business/pay/corrections.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { DesignerPayCorrection } from "#shared/collections/designer-pay-correction/designer-pay-correction.schema.ts";
import { isCuttingRole } from "#shared/constants/roles.ts";

/** Equal for spells that did the same work: cutting a garment, making it, or redoing one step. */
export const workKeyOf = ({ orderDetailId, designerRole, redoOfAssignmentId }: DesignerAssignment): string =>
  redoOfAssignmentId ?? (isCuttingRole(designerRole) ? `${orderDetailId} cut` : orderDetailId);

/**
 * Whether the step still pays, and no manager has reviewed it against another spell (by a deduction or by keeping the
 * pay).
 */
export const paysWithoutReview = (spell: DesignerAssignment, corrections: readonly DesignerPayCorrection[]): boolean =>
  correctedStepAmount(spell, corrections) > 0 &&
  !corrections.some((correction) => isLiveCorrection(correction) && correction.redoAssignmentId);
