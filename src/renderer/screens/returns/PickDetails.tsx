/*
 * Draws the card in which one returned piece gets its reason, its destination and, if wanted, a
 * piece in exchange. The card keeps no picks of its own: it reads the line, the pick and the swap,
 * and sends changes back through cart.changePick and cart.setSwap. Choosing the exchange piece
 * happens elsewhere, after onSwap. On mounting it may scroll itself into view, and it locks its
 * controls while a confirmation is open.
 */
import ArrowRight from "lucide-react/icons/arrow-right";
import { useEffect, useRef } from "react";
import type { ReturnableLine } from "#shared/business/returns/returnable-lines.ts";
import { MAX_STOCK_NOTE_LENGTH } from "#shared/constants/stock.ts";
import { money } from "#shared/utils/money.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Input } from "#ui/components/Input.tsx";
import { QuantityText } from "#ui/features/goods/QuantityText.tsx";
import { type CartLine, needsNote, reasonChange, type ReturnPick } from "#ui/screens/returns/cart.ts";
import { returnedValueOf } from "#ui/screens/returns/CartRow.tsx";
import { DispositionChoice, ReasonChoice } from "#ui/screens/returns/choices.tsx";
import { PriceDifference, WindowChip } from "#ui/screens/returns/pieces.tsx";
import type { Cart } from "#ui/screens/returns/useReturnCart.ts";
import { fill } from "#ui/strings/fill.ts";
import { pieceLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface PickDetailsProps {
  readonly cart: Cart;
  readonly line: ReturnableLine;
  readonly pick: CartLine;
  readonly onSwap: () => void;
}

/** Why a piece comes back, where it goes, and what the customer takes instead. */
export function PickDetails({ cart, line, pick, onSwap }: PickDetailsProps) {
  const t = useStrings();
  const { orderDetailId, windows } = line;
  // Three states follow from this: no swap, a swap with its piece, and a swap whose piece is
  // missing. The last keeps its label, turns the badge to a warning and has no price difference.
  const swap = cart.swaps.get(orderDetailId);
  // Taken away from the replacement's amount below: 12000 against a returned value of 10000 gives
  // 2000, and a cheaper piece gives a negative number. Without a value no difference is shown.
  const value = returnedValueOf(cart, line);
  // Locks the card for as long as a confirmation exists, so the picks can't be changed from here
  // while the dialog asks about them.
  const disabled = cart.confirmation !== undefined;
  const nameOf = (label: string) => `${label} ${pieceLabel(line)}`;
  // Sends the changed fields alone. A new reason is first turned into its set of changes by
  // reasonChange, which also gets the current pick.
  const change = (changes: Partial<ReturnPick>) => cart.changePick(orderDetailId, changes);

  // A scan may open them out of sight. After a press on a quantity, nothing may move.
  const card = useRef<HTMLLIElement>(null);
  useEffect(() => {
    // Focus inside the surrounding section means that the card was opened by a press there, and
    // the scroll is skipped. The scan box lies outside that section, so a scan passes this test.
    // With nearest, a card already in full view stays where it is. The empty dependency list keeps
    // later edits from scrolling again.
    if (!card.current?.closest("section")?.contains(document.activeElement)) {
      card.current?.scrollIntoView({ block: "nearest" });
    }
  }, []);

  // When nothing is missing, undefined drops the data-missing attribute; React would write false
  // out as a value, and a selector on the attribute's presence would still match.
  return (
    <li
      ref={card}
      aria-label={pieceLabel(line)}
      data-missing={!pick.reason || needsNote(pick) || undefined}
      className="grid min-w-0 gap-field rounded-card border border-primary bg-card px-group py-field"
    >
      <div className="flex items-start gap-near">
        <p className="min-w-0 flex-1 wrap-anywhere font-title">
          <bdi>{pieceLabel(line)}</bdi>
        </p>
        <WindowChip verdict={swap ? windows.exchange : windows.return} label={swap ? t.retExchWin : t.retReturnsWin} />
      </div>
      <ReasonChoice
        label={t.retReason}
        name={nameOf(t.retReason)}
        value={pick.reason}
        disabled={disabled}
        onChange={(reason) => change(reasonChange(reason, pick))}
      />
      <DispositionChoice
        label={t.retWhereGoes}
        name={nameOf(t.retWhereGoes)}
        value={pick.disposition}
        disabled={disabled}
        onChange={(disposition) => change({ disposition })}
      />
      {/* One line with and without an exchange: what is below may be pressed next. */}
      <div className="flex min-w-0 items-center gap-near">
        {swap && (
          <Badge variant={swap.piece ? "info" : "warning"} className="min-w-0 shrink">
            <ArrowRight className="mirrored" />
            <bdi className="truncate leading-normal">{swap.label}</bdi> ×{" "}
            <QuantityText quantity={pick.quantity} unit={line.unit} />
          </Badge>
        )}
        {swap?.piece && value && (
          <PriceDifference difference={money(swap.piece.unitAmount.amount - value.amount, value.currencyCode)} />
        )}
        {swap && !swap.piece && (
          <p className="text-xs text-warning">{fill(t.retPieceChanged, { piece: swap.label })}</p>
        )}
        <Button
          variant="outline"
          size="sm"
          aria-label={nameOf(swap ? t.retChange : t.retSwapFor)}
          disabled={disabled}
          onClick={onSwap}
        >
          {swap ? t.retChange : t.retSwapFor}
        </Button>
        {swap && (
          <Button
            variant="ghost"
            size="sm"
            aria-label={nameOf(t.retRemove)}
            disabled={disabled}
            onClick={() => cart.setSwap(orderDetailId, undefined)}
          >
            {t.retRemove}
          </Button>
        )}
      </div>
      {/* The note has its room from the start, or it would push down the next piece's reasons. */}
      <div className="h-control">
        {pick.reason === "other" && (
          <Input
            aria-label={nameOf(t.retOtherNote)}
            placeholder={t.retOtherNote}
            maxLength={MAX_STOCK_NOTE_LENGTH}
            disabled={disabled}
            value={pick.note}
            onValueChange={(note) => change({ note })}
          />
        )}
      </div>
    </li>
  );
}
