/*
 * Turns the cloth of each garment on a ticket into a line to show: its texts, its amounts and a
 * state that says whether the order may go ahead. draftClothItems reads the whole ticket to find
 * what the other garments take of the same variant and which approval applies, so that
 * clothLineViewOf can judge one item without seeing the rest. The line is built in stages, and the
 * first reason that rules the cloth out returns what was gathered so far as unavailable. Only
 * stock cloth that passes those checks reaches checkedLine, where it is weighed against the stock.
 */
import { goodsLineAmount } from "#shared/business/orders/order-figures.ts";
import {
  composeDraftCloth,
  type DraftStockCloth,
  isStockCloth,
  quantityOnTicketExcept,
  ticketOverrideFor,
} from "#shared/business/stock/draft-stock.ts";
import { type ClothIssueCode, isShopifyLinked, type SaleSource } from "#shared/business/stock/goods-verdicts.ts";
import { precisionOf } from "#shared/business/stock/inventory-settings.ts";
import { variantLabelFor } from "#shared/business/stock/variants.ts";
import type { DraftCloth, DraftGarment, StockOverride } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { ProductUnit } from "#shared/constants/products.ts";
import type { Money } from "#shared/utils/money.ts";
import { subtractStockQuantities, sumStockQuantities } from "#shared/utils/quantities.ts";
import { priceOf, saleSourceOf } from "#ui/db/catalogue/goods-catalogue.ts";
import {
  checkedState,
  lineStopsOrder,
  type StockContext,
  type StockLineState,
} from "#ui/features/goods/goods-ticket.ts";

export interface ClothItem {
  readonly orderDetailId: string;
  readonly cloth: DraftCloth;
  /** The quantity of the same variant on the ticket's other lines. */
  readonly alreadyOnTicket: number;
  /**
   * Looked up by variant over the whole ticket, so an approval given on one garment also serves
   * another with the same cloth.
   */
  readonly override?: StockOverride | undefined;
  /** In an amendment: how much of this variant the garment already holds, and gives back. */
  readonly puttingBack?: number | undefined;
}

export interface ClothIssue {
  readonly code: ClothIssueCode;
}

/** One garment's cloth: what it is, what it costs, and whether the ticket may go ahead. */
export interface ClothLineView {
  readonly orderDetailId: string;
  readonly kind: DraftCloth["kind"];
  /** Empty for own cloth; so is `title`, also while the product is unknown. */
  readonly variantId: string;
  readonly title: string;
  readonly variantLabel?: string | undefined;
  readonly sku?: string;
  readonly note?: string;
  readonly unit: ProductUnit;
  readonly precision: number;
  /**
   * This garment's length alone; 0 for own cloth.
   */
  readonly quantity: number;
  /** The quantity of this variant on the whole ticket. */
  readonly onTicket: number;
  /**
   * Also false for a line that was refused before its variant was found.
   */
  readonly tracked: boolean;
  /** `null` when untracked, `undefined` while it is being read. */
  readonly onHand?: number | null | undefined;
  /** What the branch would hold after this ticket, possibly less than 0. */
  readonly after?: number | undefined;
  readonly unitPrice?: Money;
  /** In minor units. */
  readonly gross: number;
  readonly discount: number;
  readonly amount: number;
  readonly state: StockLineState;
  /** The ticket's approval for this variant, needed or not. */
  readonly approval?: StockOverride | undefined;
  /**
   * Filled when the cloth is unavailable or its verdict fails, otherwise empty.
   */
  readonly issues: readonly ClothIssue[];
}

export const clothStopped: (view: ClothLineView) => boolean = lineStopsOrder;

/**
 * Garments without cloth give no item, so match the result to garments by `orderDetailId`, not by
 * position.
 */
export const draftClothItems = (garments: readonly DraftGarment[]): readonly ClothItem[] =>
  garments.flatMap(({ orderDetailId, cloth }): ClothItem[] => {
    if (!cloth) return [];
    if (!isStockCloth(cloth)) return [{ orderDetailId, cloth, alreadyOnTicket: 0 }];
    // With garments of 2 and 3 m of one variant, the first gets 3 here and the second gets 2.
    const alreadyOnTicket = quantityOnTicketExcept(garments, cloth.variantId, orderDetailId);
    return [{ orderDetailId, cloth, alreadyOnTicket, override: ticketOverrideFor(garments, cloth.variantId) }];
  });

interface ClothLineInput extends StockContext {
  readonly item: ClothItem;
  /** Why this ticket may carry no cloth at all. */
  readonly gate: ClothIssueCode | undefined;
}

/**
 * Leaving out the state and issues makes the compiler insist that each way out of the functions
 * below supplies them.
 */
type UncheckedLine = Omit<ClothLineView, "state" | "issues">;

/**
 * The order of the checks decides which reason is shown: a gate wins over a missing product, and a
 * missing product over a missing connection.
 */
export function clothLineViewOf(input: ClothLineInput): ClothLineView {
  const { item, gate, catalogue, online } = input;
  const { cloth } = item;
  const blank = blankLine(item);
  if (cloth.kind === "own") {
    // A note of nothing but spaces counts as none, and its key is left out.
    const note = cloth.note?.trim();
    const own = { ...blank, ...(note && { note }) };
    return gate ? unavailable(own, gate) : { ...own, state: "untracked", issues: [] };
  }
  if (!isStockCloth(cloth)) return unavailable(blank, gate ?? "not_on_sale");

  const { variantId, quantity } = cloth;
  // Set before the catalogue is asked, so a variant that is gone still shows its id and length.
  const drawn = { ...blank, variantId, quantity, onTicket: sumStockQuantities([item.alreadyOnTicket, quantity]) };
  const source = saleSourceOf(catalogue, variantId);
  if (!source) return unavailable(drawn, gate ?? "not_on_sale");

  // Described before the gate is applied, so cloth that is switched off keeps its title and price.
  const line = { ...drawn, ...describe(cloth, source, input) };
  if (gate) return unavailable(line, gate);
  if (!online && isShopifyLinked(source)) return unavailable(line, "needs_connection");
  return checkedLine(line, cloth, source, input);
}

function describe(cloth: DraftStockCloth, { product, variant }: SaleSource, input: ClothLineInput) {
  const { catalogue, onHand, item } = input;
  const { price } = priceOf(catalogue, variant);
  // A length of 0 or less never reaches the price calculation and costs 0.
  const gross = cloth.quantity > 0 ? goodsLineAmount(price, cloth.quantity).amount : 0;
  // Capped so that the amount can't fall below 0: 700 off 500 becomes 500 off. The cloth itself
  // keeps the 700.
  const discount = Math.min(cloth.discountAmount ?? 0, gross);
  // `onHand` has three outcomes: null when the variant isn't counted, undefined while the stock is
  // being read, otherwise a number. A variant missing from the map counts as 0, and what an
  // amended garment gives back is added, so 4 with 2 put back is 6.
  return {
    title: product.title,
    variantLabel: variantLabelFor(product, variant),
    sku: variant.sku,
    unit: product.unit,
    precision: precisionOf(product.unit, product.quantityPrecision),
    tracked: variant.tracked,
    onHand: variant.tracked ? onHand && sumStockQuantities([onHand.get(variant.id) ?? 0, item.puttingBack ?? 0]) : null,
    unitPrice: price,
    gross,
    discount,
    amount: gross - discount,
  };
}

function checkedLine(
  line: UncheckedLine,
  cloth: DraftStockCloth,
  source: SaleSource,
  { item, currencyCode }: ClothLineInput,
): ClothLineView {
  const { onHand } = line;
  // Must come before the verdict, as there is no stock to judge against yet.
  if (onHand === undefined) return { ...line, state: "checking", issues: [] };
  const { alreadyOnTicket, override } = item;
  // Takes the cloth as drafted, not the capped line, so that too large a discount is still
  // noticed.
  const verdict = composeDraftCloth({ cloth, source, onHand, alreadyOnTicket, override, currencyCode });
  // `after` subtracts the whole ticket's quantity, not just this garment's: 4 on hand and 5 on the
  // ticket give -1.
  return {
    ...line,
    after: onHand === null ? undefined : subtractStockQuantities(onHand, line.onTicket),
    approval: override,
    state: checkedState(verdict, override),
    issues: verdict.ok ? [] : verdict.issues,
  };
}

/**
 * `onHand` is null here because undefined would mean that the stock is still being read.
 */
const blankLine = ({ orderDetailId, cloth }: ClothItem): UncheckedLine => ({
  orderDetailId,
  kind: cloth.kind,
  variantId: "",
  title: "",
  unit: "pcs",
  precision: 0,
  quantity: 0,
  onTicket: 0,
  tracked: false,
  onHand: null,
  gross: 0,
  discount: 0,
  amount: 0,
});

const unavailable = (line: UncheckedLine, code: ClothIssueCode): ClothLineView => ({
  ...line,
  state: "unavailable",
  issues: [{ code }],
});
