/*
 * Renders a quantity with its unit, and builds the description of a sold line on top of that. The
 * number passes through `formatQuantity` and `Latin`, while the unit's label comes from the
 * strings of the current language.
 */
import type { GoodsLine } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { ProductUnit } from "#shared/constants/products.ts";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { pieceLabel, unitText } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";
import { formatQuantity } from "#ui/utils/amounts.ts";

/** The unit as a word in a sentence. */
export const unitWord = (unit: ProductUnit, t: Strings): string =>
  ({ pcs: t.goodsUnitWordPcs, m: t.goodsUnitWordM, gaz: t.goodsUnitWordGaz, cm: t.goodsUnitWordCm })[unit];

interface QuantityTextProps {
  readonly quantity: number;
  readonly unit: ProductUnit;
  readonly className?: string | undefined;
}

export function QuantityText({ quantity, unit, className }: QuantityTextProps) {
  // An empty label takes the space before it away too, which leaves the bare number. The span does
  // not wrap, so number and label stay on one line.
  const label = unitText(unit, useStrings());
  return (
    <span className={cn("whitespace-nowrap", className)}>
      <Latin>{formatQuantity(quantity)}</Latin>
      {label && ` ${label}`}
    </span>
  );
}

/** Describes a sold line of goods, in two lines of text. */
export function GoodsLineIdentity({ goodsLine }: { readonly goodsLine: GoodsLine }) {
  // The second line reads as sku, quantity and unit price; no total is worked out here.
  const { sku, quantity, unit, unitPrice } = goodsLine;
  return (
    <div className="min-w-0">
      <p className="wrap-anywhere">
        <bdi>{pieceLabel(goodsLine)}</bdi>
      </p>
      <p className="text-xs text-muted-foreground">
        <Latin className="font-mono">{sku}</Latin> · <QuantityText quantity={quantity} unit={unit} /> ×{" "}
        <MoneyText money={unitPrice} />
      </p>
    </div>
  );
}
