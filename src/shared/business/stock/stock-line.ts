import { goodsLineAmount } from "#shared/business/orders/order-figures.ts";
import {
  composeGoodsLine,
  figureIssuesOf,
  isShopifyLinked,
  type SaleSource,
  snapshotOf,
  type StockIssue,
  type StockIssueCode,
} from "#shared/business/stock/goods-verdicts.ts";
import { precisionOf } from "#shared/business/stock/inventory-settings.ts";
import { resolveVariantPrice } from "#shared/business/stock/variants.ts";
import type { GoodsLine, OrderCloth } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { DraftCloth, DraftGoods, StockOverride } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { ProductUnit } from "#shared/constants/products.ts";
import { type Money, money } from "#shared/utils/money.ts";
import { subtractStockQuantities, sumStockQuantities, toThousandths } from "#shared/utils/quantities.ts";
import { multiplyDivide } from "#shared/utils/whole-numbers.ts";

/** A line that leaves this much or less in stock says so. */
export const GOODS_LOW_LEFT = 2;

type StockLineState =
  /** Not on sale, or refused for any reason but stock. */
  | "unavailable"
  /** The stock has not been read yet. */
  | "checking"
  /** Beyond stock, and nobody has approved it. */
  | "blocked"
  /** Beyond stock, and beyond what was approved. */
  | "reblocked"
  | "untracked"
  | "approved"
  /** Beyond stock, for a product that may be sold anyway. */
  | "warn"
  | "ok";

/** Goods, or the cloth of a garment: what it is, what it costs, and whether it may be sold. */
export interface StockLine {
  readonly orderDetailId: string;
  /** Of cloth. */
  readonly kind?: DraftCloth["kind"] | undefined;
  /** Empty for own cloth; so is `title`, also while the product is unknown. */
  readonly variantId: string;
  readonly title: string;
  readonly variantLabel?: string | undefined;
  readonly sku?: string;
  readonly unit: ProductUnit;
  readonly precision: number;
  readonly quantity: number;
  /** The quantity of this variant on the whole order. */
  readonly onTicket: number;
  readonly tracked: boolean;
  /** `null` when untracked, `undefined` while it is being read. */
  readonly onHand?: number | null | undefined;
  /** What the branch would hold after this order, possibly less than 0. */
  readonly after?: number | undefined;
  readonly unitPrice?: Money;
  readonly compareAtPrice?: Money;
  /** In minor units. */
  readonly gross: number;
  readonly discount: number;
  readonly amount: number;
  readonly state: StockLineState;
  /** The order's approval for this variant, needed or not. */
  readonly approval?: StockOverride | undefined;
  readonly issues: readonly StockIssue[];
  /** What the order stores: one of these, or none while the product is unknown. */
  readonly goodsLine?: GoodsLine;
  readonly cloth?: OrderCloth;
  /** The movement that would undo the sale. Only a tracked variant has one. */
  readonly saleCancelMovementId?: string | undefined;
}

export interface StockSources {
  /** Returns `undefined` if the variant or its product is deleted. Does not check whether it is on sale. */
  readonly sourceOf: (variantId: string) => SaleSource | undefined;
  /** Returns `undefined` while the stock is being read. */
  readonly onHandOf: (variantId: string) => number | undefined;
  readonly currencyCode: CurrencyCode;
  readonly online: boolean;
}

export interface StockItem {
  readonly orderDetailId: string;
  /** The draft's goods or cloth. */
  readonly drawn: Partial<DraftCloth>;
  /** The quantity of the same variant on the order's other lines. */
  readonly alreadyOnTicket?: number;
  readonly override?: StockOverride | undefined;
  /** In an amendment: the garment's present cloth. */
  readonly stored?: OrderCloth | undefined;
  /** In an amendment: how much of this variant goes back to the stock first. */
  readonly puttingBack?: number | undefined;
}

/** Cloth of the customer has no variant, length or movements. */
interface DrawnItem extends StockItem {
  readonly drawn: DraftGoods & Partial<DraftCloth>;
}

export const lineNeedsApproval = ({ state }: Pick<StockLine, "state">): boolean =>
  state === "blocked" || state === "reblocked";

export const lineStopsOrder = (line: Pick<StockLine, "state">): boolean =>
  lineNeedsApproval(line) || line.state === "unavailable";

/** `gate` is why the order may carry no such line at all. */
export function checkStock(item: StockItem, gate: StockIssueCode | undefined, sources: StockSources): StockLine {
  const { orderDetailId, drawn, stored, alreadyOnTicket = 0 } = item;
  const unknown = { ...UNKNOWN, orderDetailId, kind: drawn.kind };
  if (drawn.kind === "own") {
    const note = drawn.note?.trim();
    const own = { ...unknown, cloth: { kind: drawn.kind, ...(note && { note }) } };
    return gate ? refused(own, gate) : { ...own, state: "untracked" };
  }
  if (!isFromStock(item)) return refused(unknown, gate ?? "not_on_sale");

  const { variantId, quantity } = item.drawn;
  const held = stored?.variantId === variantId ? soldGoodsOf(stored) : undefined;
  if (held && quantity <= held.quantity) return checkHeld(held, item, sources);
  const source = sources.sourceOf(variantId);
  if (source) return checkSale(source, held, item, gate, sources);
  const onTicket = sumStockQuantities([alreadyOnTicket, quantity]);
  const gone = held
    ? lineOf({ ...held, quantity }, item.drawn.discountAmount ?? 0, item, sources)
    : { ...unknown, variantId, quantity, onTicket };
  return refused(gone, gate ?? "not_on_sale");
}

const isFromStock = (item: StockItem): item is DrawnItem => {
  const { variantId, quantity, saleMovementId, saleCancelMovementId } = item.drawn;
  return Boolean(variantId && quantity !== undefined && saleMovementId && saleCancelMovementId);
};

/** Cloth that the garment has already stays as it was sold, even if the shop sells it no longer. */
function checkHeld(held: GoodsLine, item: DrawnItem, sources: StockSources): StockLine {
  const { quantity, saleMovementId, discountAmount = 0 } = item.drawn;
  const goodsLine = { ...held, quantity, ...(held.tracked && { saleMovementId }) };
  const line = lineOf(goodsLine, discountAmount, item, sources);
  const [code] = figureIssuesOf(goodsLine, sources.currencyCode, line.cloth?.discount);
  if (code) return refused(line, code);
  const { after } = line;
  const isBackInStock = quantity < held.quantity && after !== undefined && after >= 0;
  const sold = isBackInStock ? withoutApproval(goodsLine) : goodsLine;
  const stored = storedAs(item.drawn.kind, sold, line.cloth?.discount);
  return { ...line, ...stored, state: stateOf(sold, (after ?? 0) < 0) };
}

const withoutApproval = ({
  overrideApprovedById: _id,
  overrideApprovedByName: _name,
  overrideReason: _reason,
  overrideNote: _note,
  ...goodsLine
}: GoodsLine): GoodsLine => goodsLine;

function checkSale(
  source: SaleSource,
  held: GoodsLine | undefined,
  item: DrawnItem,
  gate: StockIssueCode | undefined,
  sources: StockSources,
): StockLine {
  const { alreadyOnTicket = 0, override } = item;
  const { quantity, saleMovementId, discountAmount = 0 } = item.drawn;
  const { currencyCode, online } = sources;
  const branchPrice = held ? priceLonger(held, quantity, source) : source.branchPrice;
  const sale = { ...source, branchPrice, quantity, alreadyOnTicket, override, currencyCode, saleMovementId };

  const line = lineOf(snapshotOf(sale), discountAmount, item, sources);
  if (gate) return refused(line, gate);
  if (!online && isShopifyLinked(source)) return refused(line, "needs_connection");
  if (line.onHand === undefined) return { ...line, state: "checking" };

  const verdict = composeGoodsLine({ ...sale, onHand: line.onHand, discount: line.cloth?.discount });
  if (verdict.ok) {
    const { goodsLine } = verdict.line;
    const state = stateOf(goodsLine, verdict.notes.length > 0);
    return { ...line, ...storedAs(item.drawn.kind, goodsLine, line.cloth?.discount), state };
  }
  const { issues } = verdict;
  const isShort = issues.every(({ code }) => code === "out_of_stock_blocked");
  return { ...line, issues, state: isShort ? (override ? "reblocked" : "blocked") : "unavailable" };
}

/**
 * Only the added length costs today's price. An order stores one price for a cloth, so both are mixed into one, which
 * also stays when the cloth is shortened again.
 */
function priceLonger({ unitPrice: agreed, quantity: sold }: GoodsLine, quantity: number, source: SaleSource) {
  const today = resolveVariantPrice(source.variant, source.branchPrice ?? undefined);
  if (today.price.amount === agreed.amount) return today;
  const added = toThousandths(subtractStockQuantities(quantity, sold));
  const rise = multiplyDivide(today.price.amount - agreed.amount, added, toThousandths(quantity));
  return { price: { ...agreed, amount: agreed.amount + rise } };
}

/** Cloth got its discount for its whole length, so it keeps only a share of it when it is shortened. */
export function clothDiscountFor({ quantity: whole = 0, unitPrice, discount }: OrderCloth, quantity: number): number {
  if (!discount || !unitPrice) return 0;
  if (quantity >= whole) return discount.amount;
  const share = multiplyDivide(discount.amount, toThousandths(quantity), toThousandths(whole));
  // Both figures are rounded, so the share can come out above the amount.
  return Math.min(share, goodsLineAmount(unitPrice, quantity).amount);
}

/** The line as the order would store it, with what it costs and what it leaves in stock. */
function lineOf(goodsLine: GoodsLine, discountAmount: number, item: DrawnItem, sources: StockSources) {
  const { orderDetailId, drawn, alreadyOnTicket = 0, override, puttingBack = 0 } = item;
  const { variantId, quantity, unit, quantityPrecision, unitPrice, tracked } = goodsLine;
  const inStock = tracked ? sources.onHandOf(variantId) : null;
  const onHand = typeof inStock === "number" ? sumStockQuantities([inStock, puttingBack]) : inStock;
  const onTicket = sumStockQuantities([alreadyOnTicket, quantity]);
  const gross = quantity > 0 ? goodsLineAmount(unitPrice, quantity).amount : 0;
  const discount = discountAmount > 0 ? money(discountAmount, sources.currencyCode) : undefined;
  return {
    ...UNKNOWN,
    ...goodsLine,
    ...storedAs(drawn.kind, goodsLine, discount),
    orderDetailId,
    kind: drawn.kind,
    precision: precisionOf(unit, quantityPrecision),
    onTicket,
    onHand,
    after: typeof onHand === "number" ? subtractStockQuantities(onHand, onTicket) : undefined,
    approval: override,
    gross,
    discount: Math.min(discountAmount, gross),
    amount: Math.max(0, gross - discountAmount),
    saleCancelMovementId: tracked ? drawn.saleCancelMovementId : undefined,
  };
}

/** Returns `undefined` for the customer's own cloth. */
function soldGoodsOf({ kind: _kind, discount: _discount, note: _note, ...goods }: OrderCloth): GoodsLine | undefined {
  return goods.unitPrice ? (goods as GoodsLine) : undefined;
}

const storedAs = (
  kind: OrderCloth["kind"] | undefined,
  goodsLine: GoodsLine,
  discount: Money | undefined,
): Pick<StockLine, "cloth" | "goodsLine"> =>
  kind ? { cloth: { kind, ...goodsLine, ...(discount && { discount }) } } : { goodsLine };

function stateOf({ tracked, overrideApprovedById }: GoodsLine, isBelowStock: boolean): StockLineState {
  if (!tracked) return "untracked";
  if (overrideApprovedById) return "approved";
  return isBelowStock ? "warn" : "ok";
}

const UNKNOWN = {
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
  issues: [],
} as const;

const refused = (line: Omit<StockLine, "state" | "issues">, code: StockIssueCode): StockLine => ({
  ...line,
  state: "unavailable",
  issues: [{ code }],
});
