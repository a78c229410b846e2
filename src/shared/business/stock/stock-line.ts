import { goodsLineAmount } from "#shared/business/orders/order-figures.ts";
import {
  composeGoodsLine,
  type GoodsVerdict,
  type HeldCloth,
  isHeld,
  isShopifyLinked,
  type SaleSource,
  snapshotOf,
  type StockIssue,
  type StockIssueCode,
} from "#shared/business/stock/goods-verdicts.ts";
import { precisionOf } from "#shared/business/stock/inventory-settings.ts";
import type { GoodsLine, OrderCloth } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { DraftCloth, StockOverride } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { ProductUnit } from "#shared/constants/products.ts";
import { type Money, money } from "#shared/utils/money.ts";
import { subtractStockQuantities, sumStockQuantities } from "#shared/utils/quantities.ts";

/** A line that leaves this much or less in stock says so. */
export const GOODS_LOW_LEFT = 2;

export type StockLineState =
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

export const lineNeedsApproval = ({ state }: Pick<StockLine, "state">): boolean =>
  state === "blocked" || state === "reblocked";

export const lineStopsOrder = (line: Pick<StockLine, "state">): boolean =>
  lineNeedsApproval(line) || line.state === "unavailable";

/** `gate` is why the order may carry no such line at all. */
export function checkStock(item: StockItem, gate: StockIssueCode | undefined, sources: StockSources): StockLine {
  const { orderDetailId, drawn, alreadyOnTicket = 0, override, stored, puttingBack = 0 } = item;
  const { kind, variantId, quantity, saleMovementId, saleCancelMovementId, discountAmount = 0 } = drawn;
  const unknown = { ...UNKNOWN, orderDetailId, kind };
  if (kind === "own") {
    const note = drawn.note?.trim();
    const own = { ...unknown, cloth: { kind, ...(note && { note }) } };
    return gate ? refused(own, gate) : { ...own, state: "untracked" };
  }
  // Own cloth has none of these, so the schema leaves them optional.
  if (!variantId || quantity === undefined || !saleMovementId || !saleCancelMovementId) {
    return refused(unknown, gate ?? "not_on_sale");
  }

  const onTicket = sumStockQuantities([alreadyOnTicket, quantity]);
  const source = sources.sourceOf(variantId);
  if (!source) return refused({ ...unknown, variantId, quantity, onTicket }, gate ?? "not_on_sale");

  const { product, variant } = source;
  const { currencyCode, online } = sources;
  const inStock = variant.tracked ? sources.onHandOf(variantId) : null;
  const onHand = typeof inStock === "number" ? sumStockQuantities([inStock, puttingBack]) : inStock;
  const discount = discountAmount > 0 ? money(discountAmount, currencyCode) : undefined;
  const draw = { quantity, onHand: onHand ?? null, alreadyOnTicket, override, saleMovementId };
  const sale = { ...source, ...draw, currencyCode, discount, held: heldOf(stored, variantId) };
  const asStored = (goodsLine: GoodsLine) =>
    kind ? { cloth: { kind, ...goodsLine, ...(discount && { discount }) } } : { goodsLine };

  const snapshot = snapshotOf(sale);
  const gross = quantity > 0 ? goodsLineAmount(snapshot.unitPrice, quantity).amount : 0;
  const line = {
    ...unknown,
    ...snapshot,
    ...asStored(snapshot),
    precision: precisionOf(product.unit, product.quantityPrecision),
    onTicket,
    onHand,
    gross,
    discount: Math.min(discountAmount, gross),
    amount: Math.max(0, gross - discountAmount),
    saleCancelMovementId: variant.tracked ? saleCancelMovementId : undefined,
  };
  if (gate) return refused(line, gate);
  if (!online && isShopifyLinked(source) && !isHeld(sale)) return refused(line, "needs_connection");
  if (onHand === undefined) return { ...line, state: "checking" };

  const verdict = composeGoodsLine(sale);
  return {
    ...line,
    ...(verdict.ok ? asStored(verdict.line.goodsLine) : { issues: verdict.issues }),
    after: onHand === null ? undefined : subtractStockQuantities(onHand, onTicket),
    approval: override,
    state: stateOf(verdict, override),
  };
}

function heldOf(stored: OrderCloth | undefined, variantId: string): HeldCloth | undefined {
  const { quantity, unitPrice, compareAtPrice } = stored ?? {};
  return stored?.variantId === variantId && quantity && unitPrice ? { quantity, unitPrice, compareAtPrice } : undefined;
}

function stateOf(verdict: GoodsVerdict, approval: StockOverride | undefined): StockLineState {
  if (!verdict.ok) {
    if (verdict.issues.some(({ code }) => code !== "out_of_stock_blocked")) return "unavailable";
    return approval ? "reblocked" : "blocked";
  }
  const { goodsLine } = verdict.line;
  if (!goodsLine.tracked) return "untracked";
  if (goodsLine.overrideApprovedById) return "approved";
  return verdict.notes.length > 0 ? "warn" : "ok";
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
