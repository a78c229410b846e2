import { correctedStepAmount, isLiveCorrection, mayCorrectStep } from "#shared/business/pay/corrections.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { DesignerPayCorrection } from "#shared/collections/designer-pay-correction/designer-pay-correction.schema.ts";
import type { PayCorrectionType } from "#shared/constants/staff-pay.ts";
import { fieldRefusal } from "#shared/errors.ts";
import { cancelDesignerPayCorrectionSchema, createDesignerPayCorrectionSchema } from "#shared/inputs/designer-pay.ts";
import { money } from "#shared/utils/money.ts";
import { isWholeAndPositive } from "#shared/utils/whole-numbers.ts";
import { notOnTill, changedElsewhere, type Acting, requireCapability } from "#ui/db/acting.ts";
import { createdBy, patchWithAudit } from "#ui/db/audit.ts";
import { checkedInput } from "#ui/db/checked-input.ts";
import { correctionsOnStepQuery } from "#ui/db/pay/corrections.ts";
import { amountText, cancelledBy } from "#ui/db/pay/write-helpers.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export interface PayCorrectionInput {
  /** The same for every attempt at one correction. */
  readonly clientDesignerPayCorrectionId: string;
  readonly spellId: string;
  readonly type: PayCorrectionType;
  /** In minor units. */
  readonly amount: number;
  readonly reason: string;
  /** The redo that this decision is about. Required for `kept`. */
  readonly redoAssignmentId?: string | undefined;
}

const TABLES = ["designer_assignments", "designer_pay_corrections"] as const;

export const assertMayCorrect = (context: Acting): void =>
  requireCapability(context, "designer_pay.correct", "Correcting an artisan’s pay");

/**
 * A second call with the same client id returns the first one's document. A redo that another till has decided about
 * since the user saw it is not decided again.
 */
export async function recordPayCorrection(
  database: TillDatabase,
  input: PayCorrectionInput,
  context: Acting,
): Promise<DesignerPayCorrection> {
  assertMayCorrect(context);
  return database.write(TABLES, function* ({ designer_assignments: spells, designer_pay_corrections: corrections }) {
    const spell = yield* spells.get(input.spellId);
    if (spell?.storeId !== context.storeId) {
      throw notOnTill("That finished garment", "designer_assignments", input.spellId);
    }
    const existing = yield* corrections.find(correctionsOnStepQuery(spell));
    const written = existing.find((row) => row.clientDesignerPayCorrectionId === input.clientDesignerPayCorrectionId);
    if (written) return written;
    const isDecided = existing.some((row) => isLiveCorrection(row) && row.redoAssignmentId === input.redoAssignmentId);
    if (input.redoAssignmentId && isDecided) throw changedElsewhere("designer_assignments", spell.id);
    return yield* corrections.insert(payCorrectionDocument(spell, existing, input, context));
  });
}

/** Checks a correction against its step and the corrections that the step already has. Writes nothing. */
export function payCorrectionDocument(
  spell: DesignerAssignment,
  existing: readonly DesignerPayCorrection[],
  input: Omit<PayCorrectionInput, "spellId">,
  { actor, brandId, storeId, deviceId = "", currencyCode }: Acting,
): DesignerPayCorrection {
  refuseAmount(spell, input);
  const amount = money(input.amount, currencyCode);
  const paysNow = money(correctedStepAmount(spell, existing), currencyCode);
  if (input.type === "deduction" && amount.amount > paysNow.amount) {
    const message = `This garment pays ${amountText(paysNow)} now, so a deduction of ${amountText(amount)} would take it below zero.`;
    throw fieldRefusal("amount", "correction_below_zero", message);
  }
  const { clientDesignerPayCorrectionId, type, reason, redoAssignmentId } = checkedInput(
    createDesignerPayCorrectionSchema,
    { ...input, brandId, storeId, deviceId, designerAssignmentId: spell.id, amount },
  );
  return {
    ...createdBy(actor),
    brandId,
    storeId,
    clientDesignerPayCorrectionId,
    deviceId,
    designerAssignmentId: spell.id,
    orderId: spell.orderId,
    orderDetailId: spell.orderDetailId,
    designerId: spell.designerId,
    designerName: spell.designerName,
    type,
    amount,
    reason,
    ...(redoAssignmentId && { redoAssignmentId }),
  };
}

export async function cancelPayCorrection(
  database: TillDatabase,
  id: string,
  reason: string,
  context: Acting,
): Promise<void> {
  assertMayCorrect(context);
  await database.write(TABLES, function* ({ designer_assignments: spells, designer_pay_corrections: corrections }) {
    const correction = yield* corrections.get(id);
    if (!correction) throw notOnTill("That correction", "designer_pay_corrections", id);
    if (!isLiveCorrection(correction)) {
      throw fieldRefusal("cancelledAt", "correction_already_withdrawn", "That correction has already been withdrawn.");
    }
    const spell = correction.type === "bonus" ? yield* spells.get(correction.designerAssignmentId) : undefined;
    if (spell) {
      const others = (yield* corrections.find(correctionsOnStepQuery(spell))).filter((row) => row.id !== id);
      if (correctedStepAmount(spell, others) < 0) {
        const message = "Withdrawing this bonus would take the garment below zero. Withdraw the deduction first.";
        throw fieldRefusal("cancelledAt", "correction_withdraw_below_zero", message);
      }
    }
    const input = checkedInput(cancelDesignerPayCorrectionSchema, { id, expectedVersion: correction.version, reason });
    yield* patchWithAudit(corrections, id, cancelledBy(context.actor, input.reason), context.actor);
  });
}

function refuseAmount(
  spell: DesignerAssignment,
  { type, amount, redoAssignmentId }: Omit<PayCorrectionInput, "spellId">,
) {
  if (!mayCorrectStep(spell)) {
    const message = "Only a finished garment that earned pay can be corrected — taken-back work is not paid.";
    throw fieldRefusal("designerAssignmentId", "correction_step_not_finished", message);
  }
  if (type === "kept" && (amount !== 0 || !redoAssignmentId)) {
    const message = "Keeping the pay moves no money and answers for a garment somebody else fixed.";
    throw fieldRefusal("amount", "kept_is_zero", message);
  }
  if (type !== "kept" && !isWholeAndPositive(amount)) {
    throw fieldRefusal("amount", "positive", "A correction needs a whole, positive amount.");
  }
}
