/*
 * Offers a product's variants for choosing, as a table moved through by arrow keys or as a list
 * with number steppers. Counts, selection and stock belong to the caller and come in through
 * `choice`; clicks and keys go back through its callbacks. Both views build their cells from the
 * active option values and look up the matching variant, so a combination without one becomes a
 * disabled button. Only products sold by the piece get controls for a count. Focus is moved by
 * element id, which is derived from the variant id.
 */
import Check from "lucide-react/icons/check";
import Minus from "lucide-react/icons/minus";
import { type KeyboardEvent, useState } from "react";
import type { ProductVariant } from "#shared/collections/product-variant/product-variant.schema.ts";
import type { Product } from "#shared/collections/product/product.schema.ts";
import { MAX_STOCK_QUANTITY } from "#shared/constants/stock.ts";
import type { Money } from "#shared/utils/money.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { NumberStepper } from "#ui/components/NumberStepper.tsx";
import type { OnHandByVariant } from "#ui/db/stock/on-hand.ts";
import {
  combinations,
  gridStep,
  keyOf,
  nameOfValues,
  type OptionValue,
  tabStopsOf,
} from "#ui/features/goods/goods-grid.ts";
import { elsewhereTotal, type OtherBranchesRead } from "#ui/features/goods/other-branches.ts";
import { QuantityText } from "#ui/features/goods/QuantityText.tsx";
import { fill, fillNodes } from "#ui/strings/fill.ts";
import { unitText } from "#ui/strings/labels.ts";
import { useLanguage, useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";
import { formatQuantity } from "#ui/utils/amounts.ts";

/** What the grid and the list show, and what they do. */
export interface VariantChoice {
  readonly product: Product;
  readonly variants: readonly ProductVariant[];
  /**
   * A variant that is missing from this map is shown as 0 on hand.
   */
  readonly onHand: OnHandByVariant;
  readonly elsewhere: OtherBranchesRead;
  /** `undefined` when all variants cost the same. */
  readonly shownPriceOf: (variant: ProductVariant) => Money | undefined;
  /**
   * Pieces chosen so far, by variant id. A missing id reads as 0.
   */
  readonly staged: ReadonlyMap<string, number>;
  readonly selectedId: string | undefined;
  readonly disabled: boolean;
  readonly select: (variantId: string) => void;
  /**
   * Takes a change instead of a number, so the grid can subtract from the latest count while the
   * list replaces it. `oneLess` turns 0 into -1 and the removal keys do not look at the count
   * first, so the lower bound is up to the receiver.
   */
  readonly stage: (variantId: string, change: (count: number) => number) => void;
  readonly press: (variantId: string) => void;
}

interface ChoiceProps {
  readonly label: string;
  readonly choice: VariantChoice;
}

interface Cell {
  readonly key: string;
  readonly name: string;
  /** `undefined` for a combination that is not sold. */
  readonly variant: ProductVariant | undefined;
}

const SOLD = "rounded-control border border-input bg-card hover:border-foreground disabled:opacity-48";
const CHOSEN = "border-primary bg-selected";
const NOT_SOLD = "rounded-control border border-dashed text-xs text-muted-foreground";
const REMOVAL_KEYS = new Set(["Delete", "Backspace", "-"]);

/**
 * The grid and the list share this id, and `focusCell` looks it up in the whole document. Two
 * views of the same variant on one page would therefore clash.
 */
const cellId = (variantId: string) => `goods-cell-${variantId}`;
const focusCell = (variantId: string) => document.getElementById(cellId(variantId))?.focus();
const oneLess = (count: number) => count - 1;

/**
 * Matches by the joined value ids, so a variant's `optionValueIds` must stand in the order of the
 * product's options. The values "slim" and "S" give "slim|S", which a variant with ["S", "slim"]
 * does not match.
 */
function cellOf(values: readonly OptionValue[], { product, variants }: VariantChoice): Cell {
  const key = keyOf(values.map(({ id }) => id));
  const variant = variants.find(({ optionValueIds }) => keyOf(optionValueIds) === key);
  // A product without options has one empty combination. Its joined name is empty, so the
  // product's title names the cell.
  return { key, name: nameOfValues(values) || product.title, variant };
}

/** A column for each value of the last option, and a row for each combination of the others. */
export function VariantGrid({ label, choice }: ChoiceProps) {
  const { t, direction } = useLanguage();
  const { options, unit } = choice.product;
  const isByPiece = unit === "pcs";
  // Stays undefined until a cell gets the focus; up to then the selected variant decides where Tab
  // enters the grid.
  const [focusedId, setFocusedId] = useState<string>();

  // With the options slim/wide and S/M, the columns are S and M and the rows slim and wide. With
  // one option, `rows` is a single row with an empty header, which is not rendered. Without
  // options, one cell remains.
  const columns = combinations(options.slice(-1));
  const rows = combinations(options.slice(0, -1)).map((values) => ({
    key: keyOf(values.map(({ id }) => id)),
    header: nameOfValues(values),
    cells: columns.map((column) => cellOf([...values, ...column], choice)),
  }));
  // Holds the ids in the same rows and columns as the table, with `undefined` for what is not
  // sold, so that key moves and tab stops follow what is on screen.
  const layout = rows.map(({ cells }) => cells.map(({ variant }) => variant?.id));
  // The first stop is the focused or selected cell, or else the first sold one, and it takes the
  // focus on mounting. Further stops exist only for groups of cells that the arrows cannot reach
  // from there.
  const tabStops = tabStopsOf(layout, focusedId ?? choice.selectedId);

  function handleKey(event: KeyboardEvent, variantId: string) {
    // `gridStep` does not know the removal keys and returns `undefined` for them, so the focus
    // stays on the cell after a piece is taken off.
    if (isByPiece && REMOVAL_KEYS.has(event.key)) choice.stage(variantId, oneLess);
    const next = gridStep(layout, variantId, event.key, direction);
    if (next === undefined) return;
    // Arrows, Home and End would otherwise scroll the page or the table. This also holds at an
    // edge, where `next` is the current cell.
    event.preventDefault();
    // By the piece, the selection follows the focus. For a length, moving only changes the focus,
    // and the selection waits for a press.
    if (isByPiece) choice.select(next);
    // The focus handler of the target then stores its id, which moves the tab stop along with it.
    focusCell(next);
  }

  return (
    <div className="min-w-0 overflow-x-auto p-tight">
      <table aria-label={label} className="w-full border-separate border-spacing-near">
        {options.length > 0 && (
          <thead>
            <tr>
              <td />
              {columns.map((column) => (
                <th key={column[0]?.id} scope="col" className="font-label">
                  {nameOfValues(column)}
                </th>
              ))}
            </tr>
          </thead>
        )}
        <tbody>
          {rows.map(({ key, header, cells }) => (
            <tr key={key}>
              {options.length > 1 && (
                <th scope="row" className="w-0 text-start font-label whitespace-nowrap">
                  {header}
                </th>
              )}
              {cells.map(({ key, name, variant }) => (
                <td key={key} className="relative h-22 min-w-20 p-0">
                  {variant ? (
                    <SoldCell
                      {...{ name, variant, choice }}
                      autoFocus={variant.id === tabStops[0]}
                      isTabStop={tabStops.includes(variant.id)}
                      onFocus={() => setFocusedId(variant.id)}
                      onKeyDown={(event) => handleKey(event, variant.id)}
                    />
                  ) : (
                    <button type="button" disabled className={cn(NOT_SOLD, "size-full")}>
                      <span className="sr-only">{name}: </span>
                      {t.goodsNotSold}
                    </button>
                  )}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
      <p className="px-near text-xs text-muted-foreground">{isByPiece ? t.goodsGridKeys : t.goodsGridKeysLength}</p>
    </div>
  );
}

interface SoldCellProps {
  readonly name: string;
  readonly variant: ProductVariant;
  readonly choice: VariantChoice;
  readonly autoFocus: boolean;
  readonly isTabStop: boolean;
  readonly onFocus: () => void;
  readonly onKeyDown: (event: KeyboardEvent) => void;
}

/**
 * The minus button is a sibling laid over the cell, because a button may not contain another
 * button. The stock figures and the badge are hidden from screen readers, which get the same facts
 * as one sentence from `cellLabel`.
 */
function SoldCell({ name, variant, choice, autoFocus, isTabStop, onFocus, onKeyDown }: SoldCellProps) {
  const t = useStrings();
  const { unit } = choice.product;
  const { id, tracked } = variant;
  const onHand = choice.onHand.get(id) ?? 0;
  const count = choice.staged.get(id) ?? 0;
  const price = choice.shownPriceOf(variant);
  const isSelected = id === choice.selectedId;
  return (
    <>
      <button
        type="button"
        id={cellId(id)}
        autoFocus={autoFocus}
        tabIndex={isTabStop ? 0 : -1}
        disabled={choice.disabled}
        {...(unit === "pcs" ? { "aria-current": isSelected } : { "aria-pressed": isSelected })}
        // The bottom is kept free for the minus button.
        className={cn(
          SOLD,
          "grid size-full place-content-center px-near text-xs",
          unit === "pcs" && "pb-6",
          isSelected && CHOSEN,
        )}
        onClick={() => choice.press(id)}
        onFocus={onFocus}
        onKeyDown={onKeyDown}
      >
        <span className="sr-only">{cellLabel(name, variant, choice, t)}</span>
        {tracked ? (
          <span
            aria-hidden
            className={cn(
              "text-lg font-title",
              onHand < 0 && "text-destructive",
              onHand === 0 && "text-muted-foreground",
            )}
          >
            <QuantityText quantity={onHand} unit={unit} />
          </span>
        ) : (
          <span aria-hidden className="text-muted-foreground">
            {t.goodsNotTracked}
          </span>
        )}
        {tracked && (
          <span aria-hidden className="text-2xs text-muted-foreground">
            {choice.elsewhere.kind === "loading" && "…"}
            {choice.elsewhere.kind === "ok" && <Elsewhere variantId={id} choice={choice} />}
          </span>
        )}
        {price && <MoneyText money={price} />}
      </button>
      {count > 0 && (
        <Badge aria-hidden className="pointer-events-none absolute end-1 top-1">
          {count}
        </Badge>
      )}
      {/* There from the start: the next press on the same spot would take the piece off again. */}
      {unit === "pcs" && (
        <Button
          variant="outline"
          size="xs"
          tabIndex={-1}
          disabled={choice.disabled || count === 0}
          aria-label={fill(t.goodsRemoveOne, { name })}
          className="absolute end-1 bottom-1 w-6 px-0 after:-inset-x-reach pointer-events-auto!"
          onClick={() => {
            // Taking off the last piece disables this button, and a disabled button cannot keep
            // the focus. Handing it to the cell lets the keyboard go on from there.
            choice.stage(id, oneLess);
            focusCell(id);
          }}
        >
          <Minus />
        </Button>
      )}
    </>
  );
}

/**
 * Builds the spoken text of a cell. Parts that do not apply are `false` and get filtered out: a
 * tracked variant with nothing staged, while the other branches are still loading, yields just its
 * name and the stock here.
 */
function cellLabel(name: string, { id, tracked }: ProductVariant, choice: VariantChoice, t: Strings): string {
  // The trim removes the space that an empty unit label would leave behind the number.
  const qty = (quantity: number) => ({ qty: `${formatQuantity(quantity)} ${unitText(choice.product.unit, t)}`.trim() });
  const count = choice.staged.get(id) ?? 0;
  const parts = [
    tracked ? fill(t.goodsHere, qty(choice.onHand.get(id) ?? 0)) : t.goodsNotTracked,
    tracked && choice.elsewhere.kind === "ok" && fill(t.goodsElsewhere, qty(elsewhereTotal(choice.elsewhere, id))),
    count > 0 && fill(t.goodsAddN, qty(count)),
  ];
  return `${name}: ${parts.filter(Boolean).join(", ")}`;
}

function Elsewhere({ variantId, choice }: { readonly variantId: string; readonly choice: VariantChoice }) {
  // The grid asks for this only once the read is ok. The list calls `elsewhereTotal` in every
  // state and leaves the text out unless the total is above 0.
  const total = elsewhereTotal(choice.elsewhere, variantId);
  return fillNodes(useStrings().goodsElsewhere, { qty: <QuantityText quantity={total} unit={choice.product.unit} /> });
}

/** For a product with one option. */
export function VariantList({ label, choice }: ChoiceProps) {
  const t = useStrings();
  // With a single option, each combination holds one value, so there is one row for each active
  // value.
  const cells = combinations(choice.product.options).map((values) => cellOf(values, choice));
  return (
    <ul aria-label={label} className="grid gap-near">
      {cells.map(({ key, name, variant }) => (
        <li key={key} className="flex items-center gap-near">
          {variant ? (
            <SoldRow name={name} variant={variant} choice={choice} />
          ) : (
            <button type="button" disabled className={cn(NOT_SOLD, "flex flex-1 justify-between p-field")}>
              <bdi>{name}</bdi> {t.goodsNotSold}
            </button>
          )}
        </li>
      ))}
    </ul>
  );
}

/**
 * Unlike a grid cell, a row has no key handling or tab stops of its own: each enabled row is
 * reached by Tab, and the count is changed in the stepper beside it.
 */
function SoldRow({ name, variant, choice }: Pick<SoldCellProps, "name" | "variant" | "choice">) {
  const t = useStrings();
  const { unit } = choice.product;
  const { id, tracked } = variant;
  const onHand = choice.onHand.get(id) ?? 0;
  const count = choice.staged.get(id) ?? 0;
  const price = choice.shownPriceOf(variant);
  const isSelected = id === choice.selectedId;
  // An emptied box counts as 0, but stays for the new number.
  const [isCounting, setCounting] = useState(false);
  // The stepper shows while there is a count or while the focus is inside it. Moving between its
  // own parts keeps it open, since the blur handler checks where the focus goes.
  const isHidden = count === 0 && !isCounting;
  function setCount(quantity: number) {
    choice.stage(id, () => quantity);
    // Reaching 0 from a stepper button would leave the focus in a part that is about to hide, so
    // it moves to the row. While an input has the focus it stays there: emptying a 3 stages 0, and
    // a 5 typed next stages 5.
    if (quantity === 0 && !(document.activeElement instanceof HTMLInputElement)) focusCell(id);
  }
  return (
    <>
      <button
        type="button"
        id={cellId(id)}
        disabled={choice.disabled}
        {...(unit === "pcs" ? { "aria-current": isSelected } : { "aria-pressed": isSelected })}
        className={cn(
          SOLD,
          "flex min-w-0 flex-1 items-center gap-field px-field py-tight text-start",
          isSelected && CHOSEN,
        )}
        onClick={() => choice.press(id)}
      >
        <span className="grid flex-1">
          <span className="font-label">
            <bdi>{name}</bdi>
          </span>
          <span className="text-xs text-muted-foreground">
            <span className={cn(tracked && onHand < 0 && "text-destructive")}>
              {tracked
                ? fillNodes(t.goodsHere, { qty: <QuantityText quantity={onHand} unit={unit} /> })
                : t.goodsNotTracked}
            </span>
            {tracked && elsewhereTotal(choice.elsewhere, id) > 0 && (
              <>
                {" · "}
                <Elsewhere variantId={id} choice={choice} />
              </>
            )}
          </span>
        </span>
        {price && <MoneyText money={price} />}
        {unit !== "pcs" && isSelected && <Check className="size-4 text-primary" />}
      </button>
      {unit === "pcs" && (
        <div
          // Its room is kept, or the next press on the row would meet the stepper.
          className={cn(isHidden && "invisible")}
          onFocus={() => setCounting(true)}
          onBlur={(event) => setCounting(event.currentTarget.contains(event.relatedTarget))}
        >
          <NumberStepper
            // A text that is no number would go on stopping the dialog out of sight.
            key={String(isHidden)}
            label={fill(t.goodsQtyOf, { name })}
            value={count}
            min={0}
            max={MAX_STOCK_QUANTITY}
            disabled={choice.disabled}
            onChange={setCount}
          />
        </div>
      )}
    </>
  );
}
