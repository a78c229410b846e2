/*
 * Marks a finished spell whose price came from something other than a plain rate, either as quiet
 * text or as a button that opens the details. The checks run from the most specific case down, and
 * a spell that matches none of them gets no mark. The popover is exported for other short labels
 * with a longer reason behind them.
 */
import type { ReactNode } from "react";
import { pieceRateLinesTotal } from "#shared/business/pay/artisan-pay.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import { Popover, PopoverContent, PopoverTitle, PopoverTrigger } from "#ui/components/Popover.tsx";
import { TypedText } from "#ui/components/TypedText.tsx";
import { PieceRateBreakdownList } from "#ui/features/workshop/PieceRateBreakdown.tsx";
import { useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";

/** Says how a finished spell was priced, where that was not the artisan's plain rate. */
export function PayTermsMark({ spell, quantity }: { readonly spell: DesignerAssignment; readonly quantity: number }) {
  const t = useStrings();
  if (spell.outcome !== "completed") return null;
  // A fault fix is named before a trial change, and both come before the rate labels, so a spell
  // that fits several shows one mark.
  if (spell.faultFix) return <Mark text={t.designFaultFixBadge} />;
  if (spell.trialChange) return <Mark text={t.trialChangeBadge} />;
  const label = labelOf(spell, t);
  if (!label) return null;

  // A missing breakdown is treated as no lines, so a label without lines shows its note or stands
  // alone.
  const { pieceRateBreakdown: lines = [], pieceRate, rateIsOneOff } = spell;
  // A note of spaces only becomes empty, and then no popover is offered for it.
  const note = spell.rateNote?.trim() ?? "";
  if (lines.length === 0) {
    return note ? <ReasonPopover label={label} name={t.designRateNoteHeading} reason={note} /> : <Mark text={label} />;
  }
  // A one-off rate wins over the card. Otherwise the lines decide: a total of 120 gives "card", a
  // total of 0 gives "flat".
  const setBy = rateIsOneOff ? "one_off" : pieceRateLinesTotal(lines) > 0 ? "card" : "flat";
  return (
    <ReasonPopover label={label} name={t.designCardShow} reason={note}>
      <PieceRateBreakdownList lines={lines} pieceRate={pieceRate} setBy={setBy} quantity={quantity} />
    </ReasonPopover>
  );
}

interface ReasonPopoverProps {
  readonly label: string;
  /** Follows the label in the accessible name. */
  readonly name: string;
  readonly reason: string;
  readonly children?: ReactNode;
}

export const ReasonPopover = ({ label, name, reason, children }: ReasonPopoverProps) => (
  <Popover>
    <PopoverTrigger
      aria-label={`${label}: ${name}`}
      className="relative rounded-full border bg-card px-near text-xs whitespace-nowrap text-primary hover:border-primary"
    >
      {label}
    </PopoverTrigger>
    <PopoverContent align="start" className="w-80">
      <PopoverTitle>{label}</PopoverTitle>
      {reason && <TypedText text={reason} />}
      {children}
    </PopoverContent>
  </Popover>
);

const Mark = ({ text }: { readonly text: string }) => <span className="text-xs text-muted-foreground">{text}</span>;

/**
 * An agreed price is named first, even if the spell also has a one-off rate or a breakdown. With
 * none of the three the result is undefined, which the caller reads as the plain rate.
 */
function labelOf({ compensationModel, rateIsOneOff, pieceRateBreakdown }: DesignerAssignment, t: Strings) {
  if (compensationModel === "agreed") return t.designAgreedBadge;
  if (rateIsOneOff) return t.designOneOffBadge;
  if (!pieceRateBreakdown) return undefined;
  return pieceRateLinesTotal(pieceRateBreakdown) > 0 ? t.designCardBadge : t.designFlatFallbackBadge;
}
