import { goodsLineAmount } from "#shared/business/orders/order-figures.ts";
import { precisionOf } from "#shared/business/stock/inventory-settings.ts";
import { resolveVariantPrice, variantLabelFor } from "#shared/business/stock/variants.ts";
import type { GoodsLine } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { StockOverride } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { ProductVariantStorePrice } from "#shared/collections/product-variant-store-price/product-variant-store-price.schema.ts";
import type { ProductVariant } from "#shared/collections/product-variant/product-variant.schema.ts";
import type { Product } from "#shared/collections/product/product.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { MAX_STOCK_QUANTITY } from "#shared/constants/stock.ts";
import { isValidAmount, type Money } from "#shared/utils/money.ts";
import { quantityFitsPrecision, subtractStockQuantities, sumStockQuantities } from "#shared/utils/quantities.ts";

/** Why goods or cloth cannot be sold. */
export type StockIssueCode =
  | "not_on_sale"
  | "quantity_shape"
  | "amount_rounds_to_zero"
  | "currency_mismatch"
  | "out_of_stock_blocked"
  | "inventory_off"
  | "not_retail"
  | "needs_connection"
  | "cloth_off"
  | "not_production"
  | "discount_shape"
  | "discount_exceeds_amount";

export interface StockIssue {
  readonly code: StockIssueCode;
}

interface Refusal {
  readonly ok: false;
  readonly issues: readonly StockIssue[];
}

/** The line is sold although it exceeds the stock. `after` is the resulting stock, which is negative. */
export interface StockWarning {
  readonly code: "out_of_stock_warning";
  readonly after: number;
}

export type GoodsVerdict =
  | Refusal
  | {
      readonly ok: true;
      /** The row's quantity is always 1. The quantity sold is in `goodsLine`. */
      readonly line: { readonly goodsLine: GoodsLine; readonly unitAmount: Money; readonly quantity: 1 };
      readonly notes: readonly StockWarning[];
    };

export interface SaleSource {
  readonly product: Product;
  readonly variant: ProductVariant;
  readonly branchPrice?: Pick<ProductVariantStorePrice, "price" | "compareAtPrice"> | null | undefined;
}

export interface Sale extends SaleSource {
  readonly quantity: number;
  /** `null` for a variant that is not tracked. */
  readonly onHand: number | null;
  /** The quantity of the same variant on the order's other lines. */
  readonly alreadyOnTicket: number;
  readonly override?: StockOverride | undefined;
  readonly currencyCode: CurrencyCode;
  readonly saleMovementId: string;
  /** Cloth can have one of its own. */
  readonly discount?: Money | undefined;
}

const refusal = (...codes: StockIssueCode[]): Refusal => ({ ok: false, issues: codes.map((code) => ({ code })) });

/** For cloth too, which is sold like goods. */
export function composeGoodsLine(sale: Sale): GoodsVerdict {
  const { product, variant, currencyCode } = sale;
  if (product.status !== "active" || !variant.active) return refusal("not_on_sale");
  const codes = figureIssuesOf(snapshotOf(sale), currencyCode, sale.discount);
  if (codes.length > 0) return refusal(...codes);
  const sold = drawFromStock(sale);
  if (!sold) return refusal("out_of_stock_blocked");
  const { unitPrice, quantity } = sold.goodsLine;
  const unitAmount = goodsLineAmount(unitPrice, quantity);
  return { ok: true, line: { goodsLine: sold.goodsLine, unitAmount, quantity: 1 }, notes: sold.notes };
}

/** These goods are also sold in an online shop, so their stock cannot be trusted without a connection. */
export const isShopifyLinked = ({ product, variant }: SaleSource): boolean =>
  Boolean(variant.externalRefs?.shopifyGid) || Boolean(product.externalRefs?.shopifyGid);

/** What is wrong with a line's quantity, price or discount. */
export function figureIssuesOf(
  { unit, quantityPrecision, quantity, unitPrice }: GoodsLine,
  currencyCode: CurrencyCode,
  discount: Money | undefined,
): StockIssueCode[] {
  const codes: StockIssueCode[] = [];
  const precision = precisionOf(unit, quantityPrecision);
  if (!(quantity > 0 && quantity <= MAX_STOCK_QUANTITY && quantityFitsPrecision(quantity, precision))) {
    codes.push("quantity_shape");
  }
  if (unitPrice.currencyCode !== currencyCode) codes.push("currency_mismatch");
  if (codes.length > 0) return codes;

  const { amount } = goodsLineAmount(unitPrice, quantity);
  if (amount === 0) return ["amount_rounds_to_zero"];
  if (!discount) return [];
  const isWellFormed = isValidAmount(discount) && discount.amount >= 0 && discount.currencyCode === currencyCode;
  if (!isWellFormed) return ["discount_shape"];
  return discount.amount > amount ? ["discount_exceeds_amount"] : [];
}

/** Returns `undefined` when there is too little stock and nothing allows the sale anyway. */
function drawFromStock(sale: Sale): { goodsLine: GoodsLine; notes: StockWarning[] } | undefined {
  const { product, variant, override } = sale;
  const goodsLine = snapshotOf(sale);
  const onTicket = sumStockQuantities([sale.alreadyOnTicket, sale.quantity]);
  const after = subtractStockQuantities(sale.onHand ?? 0, onTicket);

  if (!variant.tracked || after >= 0) return { goodsLine, notes: [] };
  if (product.sellWhenOutOfStock) return { goodsLine, notes: [{ code: "out_of_stock_warning", after }] };
  if (!override || override.quantity < onTicket) return undefined;
  const approval = {
    overrideApprovedById: override.approvedById,
    overrideApprovedByName: override.approvedByName,
    overrideReason: override.reason,
    ...(override.note && { overrideNote: override.note }),
  };
  return { goodsLine: { ...goodsLine, ...approval }, notes: [] };
}

/** What the order stores of the sale, whether it may go ahead or not. */
export function snapshotOf(sale: SaleSource & Pick<Sale, "quantity" | "saleMovementId">): GoodsLine {
  const { product, variant, branchPrice, quantity, saleMovementId } = sale;
  const { price, compareAtPrice } = resolveVariantPrice(variant, branchPrice ?? undefined);
  const variantLabel = variantLabelFor(product, variant);
  return {
    variantId: variant.id,
    productId: product.id,
    title: product.title,
    ...(variantLabel && { variantLabel }),
    sku: variant.sku,
    unit: product.unit,
    quantityPrecision: product.quantityPrecision,
    quantity,
    unitPrice: price,
    ...(compareAtPrice && { compareAtPrice }),
    tracked: variant.tracked,
    ...(variant.tracked && { saleMovementId }),
    ...(product.taxCategory && { taxCategory: product.taxCategory }),
  };
}
