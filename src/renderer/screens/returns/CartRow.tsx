import ArrowRight from "lucide-react/icons/arrow-right";
import { useEffect, useRef } from "react";
import { canComeBack, type ReturnableLine } from "#shared/business/returns/returnable-lines.ts";
import { MAX_STOCK_NOTE_LENGTH } from "#shared/constants/stock.ts";
import { type Money, money } from "#shared/utils/money.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { Input } from "#ui/components/Input.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { NumberStepper } from "#ui/components/NumberStepper.tsx";
import { QuantityText } from "#ui/features/goods/QuantityText.tsx";
import { reasonChange, type ReturnPick } from "#ui/screens/returns/cart.ts";
import { DispositionChoice, ReasonChoice } from "#ui/screens/returns/choices.tsx";
import { PriceDifference, WindowChip } from "#ui/screens/returns/pieces.tsx";
import type { Cart } from "#ui/screens/returns/useReturnCart.ts";
import { fill, fillNodes } from "#ui/strings/fill.ts";
import { pieceLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface CartRowProps {
  readonly cart: Cart;
  readonly line: ReturnableLine;
  readonly onSwap: () => void;
}

/** One goods line of the order. It expands once some of it is being returned. */
export function CartRow(props: CartRowProps) {
  const t = useStrings();
  const { cart, line } = props;
  const { orderDetailId, unit, unitPrice } = line;
  const pick = cart.lines.find((one) => one.orderDetailId === orderDetailId);
  const values = cart.preview.lineValues.find((one) => one.orderDetailId === orderDetailId);
  const value = values && money(values.valueBefore - values.valueAfter, unitPrice.currencyCode);
  const quantityText = (quantity: number) => <QuantityText quantity={quantity} unit={unit} />;

  // A scan may open a row that is out of sight.
  const row = useRef<HTMLLIElement>(null);
  const isOpen = pick !== undefined;
  useEffect(() => {
    if (isOpen) row.current?.scrollIntoView({ block: "nearest" });
  }, [isOpen]);

  function setQuantity(quantity: number) {
    cart.changePick(orderDetailId, { quantity });
    cart.setToast(undefined);
  }

  return (
    <li
      ref={row}
      aria-label={pieceLabel(line)}
      className={cn(
        "grid gap-field rounded-card border bg-card px-group py-field",
        pick && "border-primary",
        !canComeBack(line) && "bg-muted text-muted-foreground",
      )}
    >
      <div className="flex items-center gap-field">
        <div className="min-w-0 flex-1">
          <p className="wrap-anywhere font-title">
            <bdi>{line.title}</bdi>
          </p>
          <p className="text-xs text-muted-foreground">
            {line.variantLabel && <bdi>{line.variantLabel}</bdi>}
            {line.variantLabel && " · "}
            <Latin>{line.sku}</Latin>
          </p>
          <p className="text-xs text-muted-foreground">
            {fillNodes(t.retSoldQty, { q: quantityText(line.soldQuantity), p: <MoneyText money={unitPrice} /> })}
            {line.returnedQuantity > 0 && (
              <> · {fillNodes(t.retAlreadyBack, { q: quantityText(line.returnedQuantity) })}</>
            )}
          </p>
        </div>
        {!canComeBack(line) && <Badge variant="outline">{t.retTicketAllReturned}</Badge>}
        {/* Another till may return the rest meanwhile; the pick must still be able to go back to 0. */}
        {(canComeBack(line) || pick) && (
          <NumberStepper
            label={fill(t.retAddLine, { piece: pieceLabel(line) })}
            value={pick?.quantity ?? 0}
            min={0}
            max={Math.max(0, line.keptQuantity)}
            precision={line.precision}
            disabled={cart.confirmation !== undefined}
            onChange={setQuantity}
          />
        )}
        <p className="min-w-36 text-right">
          {value ? <MoneyText sign="−" money={value} /> : <span className="text-muted-foreground">—</span>}
        </p>
      </div>
      {pick && <PickDetails {...props} pick={pick} value={value} />}
    </li>
  );
}

function PickDetails(props: CartRowProps & { readonly pick: ReturnPick; readonly value: Money | undefined }) {
  const t = useStrings();
  const { cart, line, pick, value, onSwap } = props;
  const { orderDetailId, windows } = line;
  const swap = cart.swaps.get(orderDetailId);
  const disabled = cart.confirmation !== undefined;
  const nameOf = (label: string) => `${label} ${pieceLabel(line)}`;
  const change = (changes: Partial<ReturnPick>) => cart.changePick(orderDetailId, changes);
  return (
    <div className="grid gap-field border-t pt-field">
      <ReasonChoice
        label={t.retReason}
        name={nameOf(t.retReason)}
        value={pick.reason}
        disabled={disabled}
        onChange={(reason) => change(reasonChange(reason))}
      />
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
      <div className="flex flex-wrap items-end gap-field">
        <DispositionChoice
          label={t.retWhereGoes}
          name={nameOf(t.retWhereGoes)}
          value={pick.disposition}
          disabled={disabled}
          onChange={(disposition) => change({ disposition })}
        />
        <div className={cn("flex min-h-segmented flex-auto flex-wrap items-center gap-near", swap && "basis-full")}>
          {swap && (
            <Badge variant={swap.piece ? "info" : "warning"} className="max-w-full">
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
          <span className="ms-auto">
            <WindowChip
              verdict={swap ? windows.exchange : windows.return}
              label={swap ? t.retExchWin : t.retReturnsWin}
            />
          </span>
        </div>
      </div>
    </div>
  );
}
