import { goodsLineAmount } from "#shared/business/orders/order-figures.ts";
import type { SaleSource } from "#shared/business/stock/goods-verdicts.ts";
import { precisionOf } from "#shared/business/stock/inventory-settings.ts";
import type { PaymentMethod } from "#shared/constants/payments.ts";
import { exceedsMoneyLimit, type Money } from "#shared/utils/money.ts";
import { type GoodsCatalogue, priceOf, saleSourceOf } from "#ui/db/catalogue/goods-catalogue.ts";
import type { ReturnPick } from "#ui/screens/returns/cart.ts";
import { variantForCode } from "#ui/screens/returns/find-sale.ts";

interface RefundPiece extends SaleSource {
  /** Today's price at this branch. */
  readonly price: Money;
  readonly precision: number;
}

export interface RefundDetails extends Pick<ReturnPick, "quantity" | "reason" | "note" | "disposition"> {
  readonly piece: RefundPiece;
  /** In minor units; `undefined` while the box is empty. */
  readonly unitPrice: number | undefined;
  readonly method: PaymentMethod;
}

export function pieceForCode(code: string, catalogue: GoodsCatalogue): RefundPiece | "unknown" | "not_on_sale" {
  const variant = variantForCode(catalogue, code);
  if (!variant) return "unknown";
  const product = saleSourceOf(catalogue, variant.id)?.product;
  if (product?.status !== "active" || !variant.active) return "not_on_sale";
  const precision = precisionOf(product.unit, product.quantityPrecision);
  return { product, variant, precision, price: priceOf(catalogue, variant).price };
}

export const refundTotal = ({ piece, unitPrice = 0, quantity }: RefundDetails): Money =>
  goodsLineAmount({ ...piece.price, amount: unitPrice }, quantity);

export function priceProblem(details: RefundDetails): "zero" | "high" | "too_large" | undefined {
  const { piece, unitPrice = 0 } = details;
  if (unitPrice <= 0) return "zero";
  if (unitPrice > piece.price.amount) return "high";
  return exceedsMoneyLimit(refundTotal(details).amount) ? "too_large" : undefined;
}
