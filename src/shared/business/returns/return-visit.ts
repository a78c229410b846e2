import {
  calculateLineTotal,
  type GarmentContribution,
  garmentContributionOf,
  goodsLineAmount,
  keptQuantityOf,
} from "#shared/business/orders/order-figures.ts";
import { deriveOrderTotals, garmentsAsCounted, type OrderTotals } from "#shared/business/orders/order-totals.ts";
import {
  type CountedPayment,
  type PaymentContribution,
  paymentContributionOf,
} from "#shared/business/payments/payment-figures.ts";
import { precisionOf } from "#shared/business/stock/inventory-settings.ts";
import type { GoodsLine } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { MAX_RETURNS_PER_LINE } from "#shared/constants/stock.ts";
import { quantityFitsPrecision } from "#shared/utils/quantities.ts";
import { multiplyDivide, sumOf } from "#shared/utils/whole-numbers.ts";

interface ReturnGarment extends GarmentContribution {
  readonly id: string;
  readonly goodsLine?: Pick<GoodsLine, "quantity" | "unitPrice" | "unit" | "quantityPrecision">;
}

interface ReturnedLine {
  readonly orderDetailId: string;
  readonly entryId: string;
  readonly quantity: number;
}

export interface ExchangeLine {
  readonly goodsLine: Pick<GoodsLine, "quantity" | "unitPrice">;
  /** The returned lines that this piece replaces. */
  readonly returnEntryIds: readonly string[];
}

export interface ReturnProblem {
  readonly code: "not_returnable" | "quantity_shape" | "over_returned" | "too_many_returns";
  readonly orderDetailId: string;
}

/** For "collect", `minimum` must be paid now and may be 0, and `maximum` is all that the customer would owe. */
export type Settlement =
  | { readonly kind: "refund"; readonly amount: number }
  | { readonly kind: "collect"; readonly minimum: number; readonly maximum: number }
  | { readonly kind: "even" };

/** In minor units. */
export interface ReturnVisit {
  readonly paid: number;
  /** Capped at the subtotal. */
  readonly orderDiscountBefore: number;
  /** The part of the order discount that leaves with the returned value that no exchange piece replaces. */
  readonly orderDiscountShare: number;
  readonly returnedValue: number;
  readonly exchangeValue: number;
  /** The change in the tax on top. Negative when some of it is refunded. */
  readonly taxChange: number;
  readonly oldTotal: number;
  readonly newTotal: number;
  readonly lineValues: readonly {
    readonly orderDetailId: string;
    readonly valueBefore: number;
    readonly valueAfter: number;
  }[];
  /** Any problem blocks the visit. A line with a problem is left out of every figure. */
  readonly problems: readonly ReturnProblem[];
  readonly settlement: Settlement;
}

interface Visit {
  readonly currencyCode: CurrencyCode;
  readonly lines: readonly ReturnedLine[];
  readonly exchangeLines: readonly ExchangeLine[];
}

/** Runs `deriveReturnVisit` on stored documents. */
export const previewReturnVisit = (
  order: Pick<Order, "businessLine" | "discount" | "cancelledAt">,
  garments: readonly OrderDetail[],
  payments: readonly CountedPayment[],
  visit: Visit,
): ReturnVisit =>
  deriveReturnVisit({
    ...visit,
    garments: garmentsAsCounted(order, garments).map((garment) => {
      const { goodsLine: _goodsLine, ...contribution } = garmentContributionOf(garment);
      return { ...contribution, id: garment.id, ...(garment.goodsLine && { goodsLine: garment.goodsLine }) };
    }),
    orderDiscount: order.discount?.amount,
    payments: payments.map(paymentContributionOf),
  });

/** Computes the money of a return or exchange from the order's totals before and after it. */
export function deriveReturnVisit(
  visit: Visit & {
    /** By number. */
    readonly garments: readonly ReturnGarment[];
    readonly orderDiscount?: number | undefined;
    readonly payments: readonly PaymentContribution[];
  },
): ReturnVisit {
  const { currencyCode, garments, payments, exchangeLines, orderDiscount = 0 } = visit;
  const { accepted, problems } = checkLines(garments, visit.lines);
  const before = deriveOrderTotals({ currencyCode, garments, payments, orderDiscount });
  const subtotal = before.computedSubtotal.amount;
  const orderDiscountBefore = Math.min(orderDiscount, subtotal);

  const orderDiscountShare =
    subtotal === 0
      ? 0
      : multiplyDivide(orderDiscountBefore, unreplacedValueOf(garments, accepted, exchangeLines), subtotal);

  const pieces = exchangeLines.map((line) => exchangePiece(line, replacedGarmentOf(line, visit.lines, garments)));
  const after = deriveOrderTotals({
    currencyCode,
    garments: [...garments.map((garment) => withReturns(garment, accepted)), ...pieces],
    payments,
    orderDiscount: orderDiscountBefore - orderDiscountShare,
  });
  const lineValues = lineValuesOf(garments, accepted);
  return {
    paid: before.computedAmountPaid.amount,
    orderDiscountBefore,
    orderDiscountShare,
    returnedValue: sumOf(lineValues.map(({ valueBefore, valueAfter }) => valueBefore - valueAfter)),
    exchangeValue: sumOf(pieces.map(({ unitAmount }) => unitAmount)),
    taxChange: after.computedTaxOnTop.amount - before.computedTaxOnTop.amount,
    oldTotal: before.computedTotal.amount,
    newTotal: after.computedTotal.amount,
    lineValues,
    problems,
    settlement: settlementOf(before, after),
  };
}

/** Returns the line whose tax snapshot an exchange piece inherits. */
export function replacedGarmentOf<Garment extends { readonly id: string }>(
  { returnEntryIds }: Pick<ExchangeLine, "returnEntryIds">,
  lines: readonly ReturnedLine[],
  garments: readonly Garment[],
): Garment | undefined {
  const replaced = lines.find(({ entryId }) => returnEntryIds.includes(entryId));
  return garments.find(({ id }) => id === replaced?.orderDetailId);
}

/** Checked in order, because several lines of a visit may return goods from the same order line. */
function checkLines(garments: readonly ReturnGarment[], lines: readonly ReturnedLine[]) {
  const accepted: ReturnedLine[] = [];
  const problems: ReturnProblem[] = [];
  for (const line of lines) {
    const garment = garments.find(({ id }) => id === line.orderDetailId);
    const code = garment ? problemOf(withReturns(garment, accepted), line.quantity) : "not_returnable";
    if (code) problems.push({ code, orderDetailId: line.orderDetailId });
    else accepted.push(line);
  }
  return { accepted, problems };
}

function problemOf(
  { goodsLine, isCancelled, returns = [] }: ReturnGarment,
  quantity: number,
): ReturnProblem["code"] | undefined {
  if (!goodsLine || isCancelled) return "not_returnable";
  const precision = precisionOf(goodsLine.unit, goodsLine.quantityPrecision);
  if (!(quantity > 0 && quantityFitsPrecision(quantity, precision))) return "quantity_shape";
  if (quantity > keptQuantityOf(goodsLine, returns)) return "over_returned";
  return returns.length >= MAX_RETURNS_PER_LINE ? "too_many_returns" : undefined;
}

const withReturns = (garment: ReturnGarment, lines: readonly ReturnedLine[]): ReturnGarment => ({
  ...garment,
  returns: [...(garment.returns ?? []), ...lines.filter(({ orderDetailId }) => orderDetailId === garment.id)],
});

const lineValuesOf = (garments: readonly ReturnGarment[], lines: readonly ReturnedLine[]): ReturnVisit["lineValues"] =>
  garments
    .filter(({ id }) => lines.some(({ orderDetailId }) => orderDetailId === id))
    .map((garment) => ({
      orderDetailId: garment.id,
      valueBefore: calculateLineTotal(garment),
      valueAfter: calculateLineTotal(withReturns(garment, lines)),
    }));

/** Each piece replaces the returned goods that it is given for, up to its own price. */
function unreplacedValueOf(
  garments: readonly ReturnGarment[],
  lines: readonly ReturnedLine[],
  exchangeLines: readonly ExchangeLine[],
): number {
  const unreplaced = new Map(
    lines.map((line, index) => {
      const [value] = lineValuesOf(
        garments.map((garment) => withReturns(garment, lines.slice(0, index))),
        [line],
      );
      return [line.entryId, value ? value.valueBefore - value.valueAfter : 0];
    }),
  );
  for (const { goodsLine, returnEntryIds } of exchangeLines) {
    let price = goodsLineAmount(goodsLine.unitPrice, goodsLine.quantity).amount;
    for (const entryId of returnEntryIds) {
      const value = unreplaced.get(entryId) ?? 0;
      const replaced = Math.min(price, value);
      unreplaced.set(entryId, value - replaced);
      price -= replaced;
    }
  }
  return sumOf([...unreplaced.values()]);
}

function exchangePiece({ goodsLine }: ExchangeLine, replaced: ReturnGarment | undefined): GarmentContribution {
  const { taxRatePercent, taxPricing } = replaced ?? {};
  return {
    unitAmount: goodsLineAmount(goodsLine.unitPrice, goodsLine.quantity).amount,
    quantity: 1,
    isCancelled: false,
    ...(taxRatePercent !== undefined && taxPricing && { taxRatePercent, taxPricing }),
  };
}

/** What the visit adds to the total must be paid now; an older debt may stay. */
function settlementOf(before: OrderTotals, after: OrderTotals): Settlement {
  const maximum = after.computedBalanceDue.amount;
  if (maximum > 0) {
    const added = after.computedTotal.amount - before.computedTotal.amount;
    return { kind: "collect", minimum: Math.min(Math.max(0, added), maximum), maximum };
  }
  const { amount } = after.computedOverpaidAmount;
  return amount > 0 ? { kind: "refund", amount } : { kind: "even" };
}
