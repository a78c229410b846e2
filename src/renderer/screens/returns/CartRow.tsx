import { canComeBack, type ReturnableLine } from "#shared/business/returns/returnable-lines.ts";
import { type Money, money } from "#shared/utils/money.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { NumberStepper } from "#ui/components/NumberStepper.tsx";
import { QuantityText } from "#ui/features/goods/QuantityText.tsx";
import type { Cart } from "#ui/screens/returns/useReturnCart.ts";
import { fill, fillNodes } from "#ui/strings/fill.ts";
import { pieceLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface CartRowProps {
  readonly cart: Cart;
  readonly line: ReturnableLine;
}

/** The money that the line loses. */
export function returnedValueOf({ preview }: Cart, { orderDetailId, unitPrice }: ReturnableLine): Money | undefined {
  const values = preview.lineValues.find((one) => one.orderDetailId === orderDetailId);
  return values && money(values.valueBefore - values.valueAfter, unitPrice.currencyCode);
}

/** One goods line of the order, and how much of it comes back. Its height stays: the next line's buttons may be pressed next. */
export function CartRow({ cart, line }: CartRowProps) {
  const t = useStrings();
  const { orderDetailId, unit, unitPrice } = line;
  const pick = cart.lines.find((one) => one.orderDetailId === orderDetailId);
  const value = returnedValueOf(cart, line);
  const quantityText = (quantity: number) => <QuantityText quantity={quantity} unit={unit} />;

  function setQuantity(quantity: number) {
    cart.changePick(orderDetailId, { quantity });
    cart.setToast(undefined);
  }

  return (
    <li
      aria-label={pieceLabel(line)}
      className={cn(
        "flex items-center gap-field rounded-card border bg-card px-group py-field",
        pick && "border-primary",
        !canComeBack(line) && "bg-muted text-muted-foreground",
      )}
    >
      <div className="min-w-0 flex-1">
        <p className="wrap-anywhere font-title">
          <bdi>{line.title}</bdi>
        </p>
        <p className="text-xs text-muted-foreground">
          {line.variantLabel && <bdi>{line.variantLabel}</bdi>}
          {line.variantLabel && " · "}
          <Latin>{line.sku}</Latin>
          {" · "}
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
    </li>
  );
}
