import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { ClothKind } from "#shared/constants/products.ts";
import type { TaxPricing } from "#shared/constants/tax.ts";
import { type Money, money } from "#shared/utils/money.ts";
import { SCALE, subtractStockQuantities, sumStockQuantities, toThousandths } from "#shared/utils/quantities.ts";
import { multiplyDivide } from "#shared/utils/whole-numbers.ts";

interface GoodsSold {
  /** In the product's unit. */
  readonly quantity: number;
  readonly unitPrice: Money;
}

interface GoodsReturned {
  readonly quantity: number;
}

/** Only a cloth from the shop's stock has a price. */
interface Cloth {
  readonly kind: ClothKind;
  readonly quantity?: number;
  readonly unitPrice?: Money;
  readonly discount?: Money;
}

interface Figures<Amount> {
  readonly unitAmount: Amount;
  readonly quantity: number;
  readonly discount?: Amount;
  readonly cloth?: Cloth;
  readonly goodsLine?: GoodsSold;
  readonly returns?: readonly GoodsReturned[];
  readonly taxRatePercent?: number;
  readonly taxPricing?: TaxPricing;
}

/** The fields of a stored garment that its price depends on. */
export type PricedGarment = Figures<Money>;

/** What one garment adds to its order's figures, its own amounts in plain minor units. */
export interface GarmentContribution extends Figures<number> {
  readonly isCancelled: boolean;
}

/** The only conversion of a stored garment to figures. Totals, receipts, fiscal lines and commissions all use it. */
export function garmentContributionOf(garment: PricedGarment & { readonly status: string }): GarmentContribution {
  const { unitAmount, quantity, discount, status, cloth, goodsLine, returns, taxRatePercent, taxPricing } = garment;
  return {
    unitAmount: unitAmount.amount,
    quantity,
    ...(discount && { discount: discount.amount }),
    isCancelled: status === "cancelled",
    ...(cloth && { cloth }),
    ...(goodsLine && { goodsLine }),
    ...(returns?.length && { returns }),
    ...(taxRatePercent !== undefined && { taxRatePercent }),
    ...(taxPricing && { taxPricing }),
  };
}

/** The price of a quantity that may be fractional, rounded once to whole minor units, halves up. */
export const goodsLineAmount = (unitPrice: Money, quantity: number): Money =>
  money(multiplyDivide(unitPrice.amount, toThousandths(quantity), SCALE), unitPrice.currencyCode);

export const returnedQuantityOf = (returns: readonly GoodsReturned[] = []): number =>
  sumStockQuantities(returns.map(({ quantity }) => quantity));

/** The quantity of a goods line that has not been returned. */
export const keptQuantityOf = (goodsLine: Pick<GoodsSold, "quantity">, returns?: readonly GoodsReturned[]): number =>
  subtractStockQuantities(goodsLine.quantity, returnedQuantityOf(returns));

/** Whether the customer has brought back all that they bought on this line. */
export const isAllReturned = ({ goodsLine, returns }: Pick<Figures<unknown>, "goodsLine" | "returns">): boolean =>
  goodsLine !== undefined && returns !== undefined && keptQuantityOf(goodsLine, returns) <= 0;

/** The line as it is after its returns, so that its quantity and its amount agree. */
export const keptGoodsOf = <Goods extends Pick<GoodsSold, "quantity">>(
  goodsLine: Goods,
  returns?: readonly GoodsReturned[],
): Goods => ({ ...goodsLine, quantity: Math.max(0, keptQuantityOf(goodsLine, returns)) });

type Line = Pick<GarmentContribution, "unitAmount" | "quantity" | "discount" | "isCancelled" | "goodsLine" | "returns">;

/**
 * A garment's total after its own discount, in minor units, without stock cloth or tax on top. For a goods line with
 * returns, only the quantity kept counts, with its share of the discount.
 */
export function calculateLineTotal(line: Line): number {
  const { unitAmount, quantity, discount = 0, isCancelled, goodsLine, returns } = line;
  if (isCancelled) return 0;
  // Never negative: a merge can combine one terminal's lower quantity with another's discount.
  if (!goodsLine || !returns?.length) return Math.max(0, unitAmount * quantity - discount);

  const kept = keptQuantityOf(goodsLine, returns);
  if (kept <= 0) return 0;
  const keptDiscount = multiplyDivide(discount, toThousandths(kept), toThousandths(goodsLine.quantity));
  // Both figures are rounded, so the discount can come out one minor unit above the amount.
  return Math.max(0, goodsLineAmount(goodsLine.unitPrice, kept).amount - keptDiscount);
}

export const deriveOrderDetailTotals = (
  line: Line,
  currencyCode: CurrencyCode,
): { readonly computedLineTotal: Money } => ({
  computedLineTotal: money(calculateLineTotal(line), currencyCode),
});

/** A garment's total before its own discount, in minor units. */
export const calculateLineGross = (line: Line): number => calculateLineTotal({ ...line, discount: 0 });

type ClothLine = Pick<GarmentContribution, "cloth" | "isCancelled">;

/** The list price of a garment's stock cloth, in minor units. The length is for the whole garment row, not per piece. */
export function calculateClothGross({ cloth, isCancelled }: ClothLine): number {
  if (isCancelled || cloth?.kind !== "stock" || !cloth.unitPrice) return 0;
  return goodsLineAmount(cloth.unitPrice, cloth.quantity ?? 0).amount;
}

export const calculateClothTotal = (line: ClothLine): number =>
  Math.max(0, calculateClothGross(line) - (line.cloth?.discount?.amount ?? 0));

/** A garment or its stock cloth, in minor units before and after its own discount. */
interface OrderLine<Garment> {
  readonly garment: Garment;
  readonly isCloth: boolean;
  readonly gross: number;
  readonly net: number;
  /** The garment's stored rate, when its tax is added on top. */
  readonly ratePercent: number | undefined;
}

/** Each garment followed by its stock cloth: the lines over which totals, receipts and declarations spread a discount. */
export const orderLinesOf = <Garment extends GarmentContribution>(garments: readonly Garment[]): OrderLine<Garment>[] =>
  garments.flatMap((garment) => {
    const common = { garment, ratePercent: garment.taxPricing === "on_top" ? garment.taxRatePercent : undefined };
    const own = { ...common, isCloth: false, gross: calculateLineGross(garment), net: calculateLineTotal(garment) };
    if (garment.cloth?.kind !== "stock") return [own];
    return [own, { ...common, isCloth: true, gross: calculateClothGross(garment), net: calculateClothTotal(garment) }];
  });

/** In minor units; a discount of the whole subtotal is allowed. */
export const orderDiscountExceedsSubtotal = (subtotal: number, discount: number): boolean => discount > subtotal;
