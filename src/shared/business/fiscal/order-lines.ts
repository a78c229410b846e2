import { garmentContributionOf, keptGoodsOf, orderLinesOf } from "#shared/business/orders/order-figures.ts";
import { sortedByNumber } from "#shared/business/orders/order-rules.ts";
import {
  type LineTaxRule,
  lineTaxRule,
  onFbrInvoice,
  type ProductTaxOverride,
} from "#shared/business/tax/line-rule.ts";
import { ticketTaxOnTop } from "#shared/business/tax/tax-arithmetic.ts";
import type { OrderCloth } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { BUSINESS_LINES, type BusinessLine } from "#shared/constants/business-lines.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { MAX_SHORT_TEXT_LENGTH } from "#shared/constants/field-limits.ts";
import type { TaxSettings } from "#shared/schema/tax-blocks.ts";
import { type Money, money } from "#shared/utils/money.ts";

/** The parts of a declared line that are the same for every share of it. */
export interface FiscalItem extends LineTaxRule {
  readonly key: string;
  readonly name: string;
  readonly quantity: number;
}

export interface OrderFiscalLine extends FiscalItem {
  /** After its own discount and its share of the order's, with the tax on top. */
  readonly value: Money;
  /** Only where a rate above 0 is added on top. */
  readonly onTopTax?: Money;
}

export interface TaxedOrder {
  readonly businessLine: BusinessLine;
  readonly tax: TaxSettings;
  readonly garments: readonly OrderDetail[];
  readonly orderDiscount?: Money | undefined;
  /** By product id. */
  readonly productOverrides?: ReadonlyMap<string, ProductTaxOverride> | undefined;
}

/**
 * Returns the order's garments, goods and stock cloth with their values; a cancelled one is worth 0. The declared rate
 * and code are today's, while tax on top uses the rate stored on the garment.
 */
export function orderFiscalLines(order: TaxedOrder & { readonly currencyCode: CurrencyCode }): OrderFiscalLine[] {
  const { currencyCode } = order;
  const garments = sortedByNumber(order.garments).map((stored) => ({ ...garmentContributionOf(stored), stored }));
  const { lines } = ticketTaxOnTop(orderLinesOf(garments), order.orderDiscount?.amount);
  return lines.map(({ garment, isCloth, ratePercent = 0, base, tax }) => ({
    ...itemOf(order, garment.stored, isCloth),
    value: money(base + tax, currencyCode),
    ...(ratePercent > 0 && { onTopTax: money(tax, currencyCode) }),
  }));
}

/** A garment or a line of goods, of an order or of a draft. */
export interface SoldLine {
  readonly goodsLine?: object | undefined;
  readonly cloth?: Pick<OrderCloth, "kind"> | undefined;
}

/** False when all of the order is owed to other authorities: no payment for it is declared, or charged the POS fee. */
export function hasFbrLine(tax: TaxSettings, businessLine: BusinessLine, lines: readonly SoldLine[]): boolean {
  const goodsAreDeclared = onFbrInvoice(lineTaxRule(tax, "retail").authority);
  return lines.some(({ goodsLine, cloth }) => {
    if (goodsLine) return goodsAreDeclared;
    const onShopCloth = cloth?.kind === "stock";
    const { authority } = lineTaxRule(tax, businessLine, undefined, { onShopCloth });
    return onFbrInvoice(authority) || (onShopCloth && goodsAreDeclared);
  });
}

/** The keys of the lines whose tax was added on top. */
export const onTopFiscalKeys = (
  garments: readonly Pick<OrderDetail, "id" | "taxPricing" | "taxRatePercent">[],
): Set<string> =>
  new Set(
    garments
      .filter(({ taxPricing, taxRatePercent = 0 }) => taxPricing === "on_top" && taxRatePercent > 0)
      .flatMap(({ id }) => [id, clothKeyOf(id)]),
  );

const clothKeyOf = (garmentId: string) => `${garmentId}:cloth`;

function itemOf(order: TaxedOrder, garment: OrderDetail, isCloth: boolean): FiscalItem {
  const { id, goodsLine, cloth } = garment;
  if (isCloth && cloth) return { key: clothKeyOf(id), quantity: cloth.quantity ?? 0, ...goodsItemOf(order, cloth) };
  if (goodsLine) {
    const { quantity } = keptGoodsOf(goodsLine, garment.returns);
    return { key: id, quantity, ...goodsItemOf(order, goodsLine) };
  }
  return {
    key: id,
    name: `${BUSINESS_LINES[order.businessLine].name} #${garment.detailNumber}`,
    quantity: Math.max(0, Math.trunc(garment.quantity)),
    ...lineTaxRule(order.tax, order.businessLine, undefined, { onShopCloth: cloth?.kind === "stock" }),
  };
}

function goodsItemOf(
  { tax, productOverrides }: TaxedOrder,
  { productId = "", title = "", variantLabel }: Pick<OrderCloth, "productId" | "title" | "variantLabel">,
) {
  // Truncated, because title and label together can exceed the record's limit, and the record would be refused.
  const name = (variantLabel ? `${title} / ${variantLabel}` : title).slice(0, MAX_SHORT_TEXT_LENGTH);
  return { name, ...lineTaxRule(tax, "retail", productOverrides?.get(productId)) };
}
