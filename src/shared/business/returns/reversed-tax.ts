import {
  calculateLineTotal,
  type GarmentContribution,
  garmentContributionOf,
} from "#shared/business/orders/order-figures.ts";
import { sortedByNumber } from "#shared/business/orders/order-rules.ts";
import { deriveOrderTotals } from "#shared/business/orders/order-totals.ts";
import type { ReturnRecord } from "#shared/business/returns/return-record.ts";
import { splitLineTax, type TaxSplit, taxSplitOf } from "#shared/business/tax/tax-arithmetic.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { compareInstants } from "#shared/utils/instants.ts";
import { money } from "#shared/utils/money.ts";
import { multiplyDivide, sumOf } from "#shared/utils/whole-numbers.ts";

/**
 * Returns the value and tax of the taxed goods that were returned, after their own discounts and their share of the
 * order's, or `undefined` when none was taxed. The garments may be from before the visit or from any time after it.
 */
export function reversedTaxOf(record: ReturnRecord, garments: readonly OrderDetail[]): TaxSplit | undefined {
  const { currencyCode, amount: totalBefore } = record.totals.totalBefore;
  const lines = linesBefore(record, garments);
  // The stored order discount shrinks with each visit, so its share is taken from the total that head office recorded.
  const undiscounted = deriveOrderTotals({ currencyCode, garments: [...lines.values()], payments: [] }).computedTotal;
  const afterOrderDiscount = (value: number) =>
    totalBefore < undiscounted.amount ? multiplyDivide(value, totalBefore, undiscounted.amount) : value;

  const splits: TaxSplit[] = [];
  for (const { orderDetailId, entry } of record.entries) {
    const before = lines.get(orderDetailId);
    if (!before?.goodsLine || before.taxRatePercent === undefined || !before.taxPricing) continue;
    const after = { ...before, returns: [...(before.returns ?? []), entry] };
    lines.set(orderDetailId, after);
    const value = afterOrderDiscount(calculateLineTotal(before) - calculateLineTotal(after));
    splits.push(splitLineTax(money(value, currencyCode), before.taxRatePercent, before.taxPricing));
  }
  if (splits.length === 0) return undefined;
  const totalOf = (part: keyof TaxSplit) => sumOf(splits.map((split) => split[part].amount));
  return taxSplitOf(totalOf("excl"), totalOf("tax"), currencyCode);
}

/** Returns the order's lines by id, as they were before this visit. */
function linesBefore(record: ReturnRecord, garments: readonly OrderDetail[]): Map<string, GarmentContribution> {
  const isSinceVisit = (instant: string) => compareInstants(instant, record.occurredAt) >= 0;
  const undone = [
    ...record.entries.map(({ entry }) => entry),
    ...garments.flatMap(({ returns = [] }) => returns.filter(({ returnedAt }) => isSinceVisit(returnedAt))),
  ];
  const undoneIds = new Set(undone.map(({ id }) => id));
  const exchangePieces = new Set(undone.map(({ exchangeForOrderDetailId }) => exchangeForOrderDetailId));
  return new Map(
    sortedByNumber(garments)
      .filter(({ id }) => !exchangePieces.has(id))
      .map((garment) => [
        garment.id,
        garmentContributionOf({ ...garment, returns: garment.returns?.filter(({ id }) => !undoneIds.has(id)) }),
      ]),
  );
}
