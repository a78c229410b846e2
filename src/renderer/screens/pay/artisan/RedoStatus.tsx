/*
 * Tells what became of an artisan's pay after somebody else redid their work: kept, deducted, or
 * still to be decided. The decision is not stored on either spell but read from the step's
 * corrections, through the redo id they carry. While it is open, those who may correct pay get the
 * two buttons that settle it, and the caller does the saving.
 */
import { correctedStepAmount, isLiveCorrection, isPayUndecided } from "#shared/business/pay/corrections.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { DesignerPayCorrection } from "#shared/collections/designer-pay-correction/designer-pay-correction.schema.ts";
import { money } from "#shared/utils/money.ts";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { redoReasonText } from "#ui/features/workshop/redo-reason.ts";
import { fill, fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface RedoStatusProps {
  readonly spell: DesignerAssignment;
  /** The spell in which somebody else fixed this one's fault. */
  readonly redo: DesignerAssignment;
  readonly corrections: readonly DesignerPayCorrection[];
  readonly mayCorrect: boolean;
  readonly saving: boolean;
  readonly onDeduct: () => void;
  readonly onKeep: () => void;
}

export function RedoStatus({ spell, redo, corrections, mayCorrect, saving, onDeduct, onKeep }: RedoStatusProps) {
  const t = useStrings();
  const name = redo.designerName;
  const first = spell.designerName;
  // Only a live correction counts, so a withdrawn deduction is no longer shown as the decision.
  const decision = corrections.find((row) => isLiveCorrection(row) && row.redoAssignmentId === redo.id);
  // Passes this one redo alone, so the answer does not depend on other redos of the same step.
  const isUndecided = isPayUndecided(spell, [redo], corrections);
  const reason = redoReasonText(redo.redoReason, redo.redoNote, first, t);
  // Stays undefined for a spell without a commission amount, and the help line that quotes the sum
  // is then left out.
  const worthNow =
    spell.commissionAmount && money(correctedStepAmount(spell, corrections), spell.commissionAmount.currencyCode);

  // "kept" and "deduction" have their own wording. Anything else, including no decision at all,
  // falls through to the last line, where `isUndecided` chooses between asking for a decision and
  // just naming who did the redo.
  function state() {
    if (decision?.type === "kept") return fill(t.faultRedoneKept, { name });
    if (decision?.type === "deduction") {
      return fillNodes(t.faultRedoneDeducted, { name, first, amount: <MoneyText money={decision.amount} /> });
    }
    return fill(isUndecided ? t.faultRedoneUndecided : t.faultRedoneBy, { name });
  }

  return (
    <div className="mt-tight max-w-80 text-xs wrap-anywhere text-muted-foreground">
      <p className={cn(isUndecided && "font-label text-warning")}>{state()}</p>
      {reason && <p>{fill(t.faultRedoneReason, { reason })}</p>}
      {isUndecided && worthNow && (
        <p>{fillNodes(t.faultUndecidedHelp, { name: first, amount: <MoneyText money={worthNow} /> })}</p>
      )}
      {isUndecided && mayCorrect && (
        <div className="my-tight flex flex-wrap gap-near">
          <Button variant="outline" size="xs" disabled={saving} onClick={onDeduct}>
            {fill(t.faultActionDeduct, { name: first })}
          </Button>
          <Button variant="outline" size="xs" disabled={saving} onClick={onKeep}>
            {fill(t.faultActionKeep, { name: first })}
          </Button>
        </div>
      )}
    </div>
  );
}
