import { type ComponentProps, useMemo, useRef, useState } from "react";
import type { ReturnableLine } from "#shared/business/returns/returnable-lines.ts";
import type { ProductVariant } from "#shared/collections/product-variant/product-variant.schema.ts";
import { cn } from "#ui/components/cn.ts";
import { Field } from "#ui/components/Field.tsx";
import { Input } from "#ui/components/Input.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import {
  SEARCH_HINT_PADDING,
  SEARCH_SHORTCUT,
  SearchShortcutHint,
  useSearchShortcut,
} from "#ui/components/search-shortcut.tsx";
import { priceOf } from "#ui/db/catalogue/goods-catalogue.ts";
import { gridStep } from "#ui/features/goods/goods-grid.ts";
import { QuantityText } from "#ui/features/goods/QuantityText.tsx";
import { sourceLabel } from "#ui/screens/returns/cart.ts";
import { type ExchangeCell, exchangeGrid, otherPieces } from "#ui/screens/returns/exchange-choices.ts";
import { PriceDifference } from "#ui/screens/returns/pieces.tsx";
import type { StockedShop } from "#ui/screens/returns/shop.ts";
import { fillNodes } from "#ui/strings/fill.ts";
import { useLanguage, useStrings } from "#ui/strings/language.tsx";

interface OptionsProps {
  readonly shop: StockedShop;
  readonly line: ReturnableLine;
  readonly chosenId: string | undefined;
  readonly onChoose: (variantId: string) => void;
}

const OPTION = [
  "rounded-control border border-input bg-card hover:border-foreground",
  "aria-pressed:border-primary aria-pressed:bg-selected aria-pressed:inset-ring aria-pressed:inset-ring-primary",
];
const CELL = "grid h-14 w-full place-content-center px-near text-center text-xs whitespace-nowrap";
const NO_OPTION = "rounded-control border border-dashed text-muted-foreground";

const cellId = (key: string) => `exchange-cell-${key}`;

/**
 * The same product in its other variants. The arrow keys also stop on cells that cannot be chosen: if they skipped them,
 * a variant that is alone in its row and column would be out of reach.
 */
export function SameProductGrid(props: OptionsProps) {
  const { t, direction } = useLanguage();
  const { shop, line, chosenId, onChoose } = props;
  const { catalogue } = shop;
  const { variantId: returnedId, unit, unitPrice } = line;
  const grid = useMemo(() => exchangeGrid(catalogue, { variantId: returnedId, unit }), [catalogue, returnedId, unit]);
  const [focusedKey, setFocusedKey] = useState<string>();
  if (!grid) return null;

  const layout = grid.rows.map(({ cells }) => cells.map(({ key }) => cellId(key)));
  const allCells = grid.rows.flatMap(({ cells }) => cells);
  const choosable = allCells.filter(({ variant }) => variant && variant.id !== returnedId);
  const tabStop =
    allCells.find(({ key }) => key === focusedKey) ??
    choosable.find(({ variant }) => variant?.id === chosenId) ??
    choosable[0];

  function focusPropsOf(cell: ExchangeCell): ComponentProps<"button"> {
    const id = cellId(cell.key);
    return {
      id,
      tabIndex: cell === tabStop ? 0 : -1,
      onFocus: () => setFocusedKey(cell.key),
      onKeyDown(event) {
        const next = gridStep(layout, id, event.key, direction);
        if (next === undefined) return;
        event.preventDefault();
        document.getElementById(next)?.focus();
      },
    };
  }

  function cellOf(cell: ExchangeCell) {
    const { name, variant } = cell;
    if (!variant || variant.id === returnedId) {
      return (
        <button type="button" {...focusPropsOf(cell)} aria-disabled className={cn(CELL, NO_OPTION)}>
          <span className="sr-only">{name}: </span>
          {variant ? <b className="font-title">{t.retThisOne}</b> : t.retNotSold}
          {variant && <MoneyText money={unitPrice} />}
        </button>
      );
    }
    const { id } = variant;
    const amount = priceOf(catalogue, variant).price.amount - unitPrice.amount;
    return (
      <button
        type="button"
        {...focusPropsOf(cell)}
        aria-pressed={id === chosenId}
        className={cn(CELL, OPTION)}
        onClick={() => onChoose(id)}
      >
        <span className="sr-only">{name}: </span>
        <StockHere {...props} variant={variant} />
        <PriceDifference difference={{ ...unitPrice, amount }} />
      </button>
    );
  }

  return (
    <div className="relative scroll-ps-28 overflow-x-auto">
      <table aria-label={line.title} className="w-full border-separate border-spacing-near">
        {grid.columns.length > 0 && (
          <thead>
            <tr>
              {grid.hasRowHeaders && <td />}
              {grid.columns.map((name) => (
                <th key={name} scope="col" className="font-label">
                  {name}
                </th>
              ))}
            </tr>
          </thead>
        )}
        <tbody>
          {grid.rows.map(({ name, cells }) => (
            <tr key={name}>
              {grid.hasRowHeaders && (
                <th
                  scope="row"
                  className="sticky start-0 w-0 bg-popover px-tight text-start font-label whitespace-nowrap"
                >
                  {name}
                </th>
              )}
              {cells.map((cell) => (
                <td key={cell.key} className="min-w-28 p-0">
                  {cellOf(cell)}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}

export function OtherProducts(props: OptionsProps) {
  const t = useStrings();
  const { shop, line, chosenId, onChoose } = props;
  const { catalogue, onHand } = shop;
  const { variantId, unit } = line;
  const box = useRef<HTMLInputElement>(null);
  const [search, setSearch] = useState("");
  useSearchShortcut(box, { passThroughWhenFocused: false });
  const pieces = useMemo(
    () => otherPieces(catalogue, onHand, { variantId, unit }, search),
    [catalogue, onHand, variantId, unit, search],
  );
  return (
    <>
      <Field label={t.retOtherProducts}>
        <div className="relative">
          <Input
            ref={box}
            aria-keyshortcuts={SEARCH_SHORTCUT.ariaKeyShortcuts}
            autoComplete="off"
            placeholder={t.retPickSearch}
            className={search === "" ? SEARCH_HINT_PADDING : undefined}
            value={search}
            onValueChange={setSearch}
          />
          <SearchShortcutHint visible={search === ""} />
        </div>
      </Field>
      {search.trim() && pieces.length === 0 && <p className="text-muted-foreground">{t.retPickNoMatch}</p>}
      <ul aria-label={t.retOtherProducts} className="grid gap-tight empty:hidden">
        {pieces.map((source) => (
          <li key={source.variant.id}>
            <button
              type="button"
              aria-pressed={source.variant.id === chosenId}
              className={cn(OPTION, "flex min-h-button w-full items-center gap-field px-field text-start")}
              onClick={() => onChoose(source.variant.id)}
            >
              <span className="min-w-0 flex-1 font-label">
                <bdi>{sourceLabel(source)}</bdi>
              </span>
              <StockHere {...props} variant={source.variant} />
              <MoneyText money={priceOf(catalogue, source.variant).price} className="min-w-32 text-right" />
            </button>
          </li>
        ))}
      </ul>
    </>
  );
}

function StockHere({ shop, line, variant }: OptionsProps & { readonly variant: ProductVariant }) {
  const t = useStrings();
  const quantity = shop.onHand.get(variant.id) ?? 0;
  if (!variant.tracked) return <span>{t.goodsNotTracked}</span>;
  return (
    <span className={cn(quantity <= 0 && "text-muted-foreground")}>
      {fillNodes(t.retHere, { n: <QuantityText quantity={quantity} unit={line.unit} /> })}
    </span>
  );
}
