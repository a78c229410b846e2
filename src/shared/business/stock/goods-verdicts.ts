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
import { isValidAmount, type Money, money } from "#shared/utils/money.ts";
import {
  quantityFitsPrecision,
  subtractStockQuantities,
  sumStockQuantities,
  toThousandths,
} from "#shared/utils/quantities.ts";
import { multiplyDivide } from "#shared/utils/whole-numbers.ts";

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
  readonly branchPrice?: ProductVariantStorePrice | null | undefined;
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
  /** What the garment already has of this cloth. It stays sold at its price, whatever has changed since. */
  readonly held?: HeldCloth | undefined;
}

export type HeldCloth = Pick<GoodsLine, "quantity" | "unitPrice" | "compareAtPrice">;

const refusal = (...codes: StockIssueCode[]): Refusal => ({ ok: false, issues: codes.map((code) => ({ code })) });

/** For cloth too, which is sold like goods. */
export function composeGoodsLine(sale: Sale): GoodsVerdict {
  const amount = amountOf(sale);
  if ("issues" in amount) return amount;
  const { discount } = sale;
  if (discount) {
    const wellFormed = isValidAmount(discount) && discount.amount >= 0 && discount.currencyCode === sale.currencyCode;
    if (!wellFormed) return refusal("discount_shape");
    if (discount.amount > amount.amount) return refusal("discount_exceeds_amount");
  }
  const sold = drawFromStock(sale);
  if (!sold) return refusal("out_of_stock_blocked");
  return { ok: true, line: { goodsLine: sold.goodsLine, unitAmount: amount, quantity: 1 }, notes: sold.notes };
}

/** These goods are also sold in an online shop, so their stock cannot be trusted without a connection. */
export const isShopifyLinked = ({ product, variant }: SaleSource): boolean =>
  Boolean(variant.externalRefs?.shopifyGid) || Boolean(product.externalRefs?.shopifyGid);

/** Whether the sale takes nothing from stock that the garment does not have already. */
export const isHeld = ({ held, quantity }: Sale): boolean => held !== undefined && quantity <= held.quantity;

/** Only cloth that is added to what the garment has costs today's price. The line then has their average. */
function priceOf({ variant, branchPrice, quantity, held }: Sale): ReturnType<typeof resolveVariantPrice> {
  const today = resolveVariantPrice(variant, branchPrice ?? undefined);
  if (!held) return today;
  const { unitPrice: agreed, compareAtPrice } = held;
  if (quantity <= held.quantity) return { price: agreed, ...(compareAtPrice && { compareAtPrice }) };
  const difference = agreed.amount - today.price.amount;
  const share = multiplyDivide(difference, toThousandths(held.quantity), toThousandths(quantity));
  return { price: money(today.price.amount + share, agreed.currencyCode) };
}

function amountOf(sale: Sale): Money | Refusal {
  const { product, variant, quantity, currencyCode } = sale;
  if (!isHeld(sale) && (product.status !== "active" || !variant.active)) return refusal("not_on_sale");

  const { price } = priceOf(sale);
  const precision = precisionOf(product.unit, product.quantityPrecision);
  const codes: StockIssueCode[] = [];
  if (!(quantity > 0 && quantity <= MAX_STOCK_QUANTITY && quantityFitsPrecision(quantity, precision))) {
    codes.push("quantity_shape");
  }
  if (price.currencyCode !== currencyCode) codes.push("currency_mismatch");
  if (codes.length > 0) return refusal(...codes);

  const amount = goodsLineAmount(price, quantity);
  return amount.amount === 0 ? refusal("amount_rounds_to_zero") : amount;
}

/** Returns `undefined` when there is too little stock and nothing allows the sale anyway. */
function drawFromStock(sale: Sale): { goodsLine: GoodsLine; notes: StockWarning[] } | undefined {
  const { product, variant, override } = sale;
  const goodsLine = snapshotOf(sale);
  const onTicket = sumStockQuantities([sale.alreadyOnTicket, sale.quantity]);
  const after = subtractStockQuantities(sale.onHand ?? 0, onTicket);

  if (!variant.tracked || after >= 0) return { goodsLine, notes: [] };
  if (product.sellWhenOutOfStock) return { goodsLine, notes: [{ code: "out_of_stock_warning", after }] };
  if (!override || override.quantity < onTicket) {
    return isHeld(sale) ? { goodsLine, notes: [{ code: "out_of_stock_warning", after }] } : undefined;
  }
  const approval = {
    overrideApprovedById: override.approvedById,
    overrideApprovedByName: override.approvedByName,
    overrideReason: override.reason,
    ...(override.note && { overrideNote: override.note }),
  };
  return { goodsLine: { ...goodsLine, ...approval }, notes: [] };
}

/** What the order stores of the sale, whether it may go ahead or not. */
export function snapshotOf(sale: Sale): GoodsLine {
  const { product, variant, quantity, saleMovementId } = sale;
  const { price, compareAtPrice } = priceOf(sale);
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
