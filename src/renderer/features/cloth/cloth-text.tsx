/*
 * Writes a garment's cloth as short texts for the form and as entries for an order's list of
 * garments. Lines still being drafted and cloth already stored have different shapes, so both are
 * brought to one loose shape and worded by railEntry. The callers then add whether the entry stops
 * the order, which railEntry can't know. Amounts in the list are before discount, while
 * clothAmountText gives the amount after it.
 */
import type { ReactNode } from "react";
import { calculateClothGross } from "#shared/business/orders/order-figures.ts";
import { lineStopsOrder, type StockLine } from "#shared/business/stock/stock-line.ts";
import type { OrderCloth } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { ProductUnit } from "#shared/constants/products.ts";
import { type Money, money } from "#shared/utils/money.ts";
import { QuantityText } from "#ui/features/goods/QuantityText.tsx";
import { fill, fillNodes } from "#ui/strings/fill.ts";
import { pieceLabel, unitText } from "#ui/strings/labels.ts";
import type { Strings } from "#ui/strings/string-table.ts";
import { formatAmount, formatMoney, formatQuantity } from "#ui/utils/amounts.ts";

/** For the header of the form's cloth row. */
export function clothSummaryText(
  view: StockLine | undefined,
  choice: Pick<OrderCloth, "kind"> | undefined,
  t: Strings,
): string {
  // The choice is looked at before the view, so no cloth and own cloth are worded at once, and
  // only stock cloth waits for its view.
  if (!choice) return t.clothSummaryNone;
  if (choice.kind === "own") return t.clothSummaryOwn;
  if (!view) return t.loading;
  // A unit without a text would leave a space at the end, which trim removes: "2 " becomes "2".
  const len = `${formatQuantity(view.quantity)} ${unitText(view.unit, t)}`.trim();
  return fill(t.clothSummaryStock, { name: nameOf(view), len });
}

/** What the cloth costs, after its discount. */
export const clothAmountText = (
  cloth: Pick<StockLine, "kind" | "unitPrice" | "amount"> | undefined,
): string | undefined =>
  cloth?.kind === "stock" && cloth.unitPrice ? formatAmount(cloth.amount, cloth.unitPrice.currencyCode) : undefined;

/** The price of a metre, or of whatever the cloth is sold by. */
export function unitPriceText(unitPrice: Money, unit: ProductUnit | undefined, t: Strings): string {
  const price = formatMoney(unitPrice);
  const length = unit && unitText(unit, t);
  // Both a missing unit and one whose text is empty get the wording for a single piece.
  return length ? fill(t.clothPerUnit, { price, unit: length }) : fill(t.clothEachUnit, { price });
}

/** A garment's cloth in an order's list of garments. */
export interface ClothRailEntry {
  readonly label: ReactNode;
  /** Before its discount, which counts among the order's. */
  readonly amount?: Money;
  readonly discount?: ReactNode;
  /** It keeps the order from being taken. */
  readonly stopped: boolean;
}

/**
 * Keyed by the garment's id; a garment without cloth has no entry, so a lookup may give undefined.
 */
export const clothRailEntries = (
  lines: readonly { readonly cloth?: StockLine | undefined }[],
  t: Strings,
): ReadonlyMap<string, ClothRailEntry> =>
  new Map(
    lines.flatMap(({ cloth }) =>
      cloth
        ? [
            [
              cloth.orderDetailId,
              { ...railEntry({ ...cloth, note: cloth.cloth?.note }, t), stopped: lineStopsOrder(cloth) },
            ],
          ]
        : [],
    ),
  );

export function storedClothRailEntry(cloth: OrderCloth, t: Strings): ClothRailEntry {
  // The stored cloth holds no gross of its own, so it is worked out from what was sold.
  const gross = calculateClothGross({ cloth, isCancelled: false });
  // Committed cloth has nothing left to hold up.
  return { ...railEntry({ ...cloth, gross, discount: cloth.discount?.amount ?? 0 }, t), stopped: false };
}

/**
 * Most fields are optional because stored cloth may lack them; railEntry fills the gaps.
 */
interface RailCloth extends Pick<StockLine, "kind" | "gross" | "discount" | "variantLabel"> {
  readonly note?: string | undefined;
  readonly title?: string;
  readonly sku?: string;
  readonly quantity?: number;
  readonly unit?: ProductUnit;
  readonly unitPrice?: Money;
}

function railEntry(cloth: RailCloth, t: Strings): Omit<ClothRailEntry, "stopped"> {
  const { note, quantity = 0, unit = "pcs", unitPrice, gross, discount, variantLabel } = cloth;
  // Own cloth returns early with a label alone, as it has no price.
  if (cloth.kind === "own") {
    return { label: note ? fillNodes(t.clothRailOwnNamed, { name: <bdi>{note}</bdi> }) : t.clothRailOwn };
  }
  const label = fillNodes(t.clothRailLine, {
    name: <bdi>{pieceLabel({ title: nameOf(cloth), variantLabel })}</bdi>,
    len: <QuantityText quantity={quantity} unit={unit} />,
    price: unitPrice ? <span className="whitespace-nowrap">{formatMoney(unitPrice)}</span> : "",
  });
  // The currency comes from the unit price, so without one no amount can be given.
  if (!unitPrice) return { label };
  const { currencyCode } = unitPrice;
  // The discount stands beside the amount and isn't taken off it: 3000 with 500 named separately.
  // At 0 the key is left out.
  return {
    label,
    amount: money(gross, currencyCode),
    ...(discount > 0 && { discount: fillNodes(t.clothRailDiscount, { amt: formatAmount(discount, currencyCode) }) }),
  };
}

/**
 * `||` rather than `??`, so that an empty title also falls back to the SKU.
 */
const nameOf = ({ title, sku = "" }: Pick<RailCloth, "title" | "sku">): string => title || sku;
