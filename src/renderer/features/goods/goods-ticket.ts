import { goodsLineAmount } from "#shared/business/orders/order-figures.ts";
import {
  composeDraftGoods,
  type GoodsGarment,
  isGoodsGarment,
  quantityOnTicketExcept,
  ticketOverrideFor,
} from "#shared/business/stock/draft-stock.ts";
import {
  type ClothVerdict,
  type GoodsIssueCode,
  type GoodsVerdict,
  isShopifyLinked,
  type Refusal,
  type SaleSource,
} from "#shared/business/stock/goods-verdicts.ts";
import { precisionOf } from "#shared/business/stock/inventory-settings.ts";
import { variantLabelFor } from "#shared/business/stock/variants.ts";
import type { DraftGarment, StockOverride } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { ProductUnit } from "#shared/constants/products.ts";
import type { Money } from "#shared/utils/money.ts";
import { subtractStockQuantities, sumStockQuantities } from "#shared/utils/quantities.ts";
import { type GoodsCatalogue, priceOf, saleSourceOf } from "#ui/db/catalogue/goods-catalogue.ts";
import type { OnHandByVariant } from "#ui/db/stock/on-hand.ts";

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

export interface GoodsTicketLine {
  readonly garment: GoodsGarment;
  readonly orderDetailId: string;
  readonly variantId: string;
  readonly quantity: number;
  /** Empty while the product is unknown. */
  readonly title: string;
  readonly unit: ProductUnit;
  readonly precision: number;
  readonly variantLabel?: string;
  readonly sku?: string;
  /** The quantity of this variant on the whole ticket. */
  readonly onTicket: number;
  readonly tracked: boolean;
  /** `null` when untracked, absent while it is being read. */
  readonly onHand?: number | null;
  readonly unitPrice?: Money;
  readonly compareAtPrice?: Money;
  /** In minor units. */
  readonly amount: number;
  readonly state: StockLineState;
  /** What the branch would hold after this ticket, possibly less than 0. */
  readonly after?: number;
  /** The ticket's approval for this variant, needed or not. */
  readonly approval?: StockOverride;
  readonly issues: Refusal<GoodsIssueCode>["issues"];
}

export interface StockContext {
  readonly catalogue: GoodsCatalogue;
  /** `undefined` while it is being read. */
  readonly onHand: OnHandByVariant | undefined;
  readonly currencyCode: CurrencyCode;
  readonly online: boolean;
}

export const lineNeedsApproval = ({ state }: { readonly state: StockLineState }): boolean =>
  state === "blocked" || state === "reblocked";

export const lineStopsOrder = (line: { readonly state: StockLineState }): boolean =>
  lineNeedsApproval(line) || line.state === "unavailable";

/** The inventory switch and the business line are not looked at here: the commit checks both. */
export const goodsTicketLines = (
  garments: readonly DraftGarment[],
  context: StockContext,
): readonly GoodsTicketLine[] => garments.filter(isGoodsGarment).map((garment) => lineOf(garment, garments, context));

function lineOf(garment: GoodsGarment, garments: readonly DraftGarment[], context: StockContext): GoodsTicketLine {
  const { catalogue, currencyCode, online } = context;
  const { orderDetailId } = garment;
  const { variantId, quantity } = garment.goods;
  const onTicket = sumStockQuantities([quantity, quantityOnTicketExcept(garments, variantId, orderDetailId)]);
  const known = { garment, orderDetailId, variantId, quantity, onTicket };
  const source = saleSourceOf(catalogue, variantId);
  if (!source) {
    const blank = { title: "", unit: "pcs", precision: 0, tracked: false, onHand: null, amount: 0 } as const;
    return { ...known, ...blank, state: "unavailable", issues: [{ code: "not_on_sale" }] };
  }
  const line = { ...known, ...describe(source, quantity, context) };
  if (!online && isShopifyLinked(source)) {
    return { ...line, state: "unavailable", issues: [{ code: "needs_connection" }] };
  }
  const { onHand } = line;
  if (onHand === undefined) return { ...line, state: "checking", issues: [] };

  const verdict = composeDraftGoods({ garment, garments, source, onHand, currencyCode });
  const approval = ticketOverrideFor(garments, variantId);
  return {
    ...line,
    after: onHand === null ? undefined : subtractStockQuantities(onHand, onTicket),
    approval,
    state: checkedState(verdict, approval),
    issues: verdict.ok ? [] : verdict.issues,
  };
}

/** What the check of goods or of a garment's cloth means for the line. `approval` is the ticket's for the variant. */
export function checkedState(
  verdict: GoodsVerdict | ClothVerdict,
  approval: StockOverride | undefined,
): StockLineState {
  if (!verdict.ok) {
    if (verdict.issues.some(({ code }) => code !== "out_of_stock_blocked")) return "unavailable";
    return approval ? "reblocked" : "blocked";
  }
  const sold = "line" in verdict ? verdict.line.goodsLine : verdict.cloth;
  if (!sold.tracked) return "untracked";
  if (sold.overrideApprovedById) return "approved";
  return verdict.notes.length > 0 ? "warn" : "ok";
}

function describe({ product, variant }: SaleSource, quantity: number, { catalogue, onHand }: StockContext) {
  const { price, compareAtPrice } = priceOf(catalogue, variant);
  return {
    title: product.title,
    unit: product.unit,
    precision: precisionOf(product.unit, product.quantityPrecision),
    variantLabel: variantLabelFor(product, variant),
    sku: variant.sku,
    tracked: variant.tracked,
    onHand: variant.tracked ? onHand && (onHand.get(variant.id) ?? 0) : null,
    unitPrice: price,
    compareAtPrice,
    amount: goodsLineAmount(price, quantity).amount,
  };
}
