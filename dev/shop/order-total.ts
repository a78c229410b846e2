/*
 * Adds up an order garment by garment: the garment's own line total plus its cloth, then tax where
 * that garment is priced with tax on top. The discount on the whole order comes off last.
 */
import { calculateLineTotal, garmentContributionOf, goodsLineAmount } from "#shared/business/orders/order-figures.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { toThousandths } from "#shared/utils/quantities.ts";
import { multiplyDivide } from "#shared/utils/whole-numbers.ts";

/** What the customer pays for an order, in minor units. Taxed on top only without a discount on the whole order. */
export function totalOfOrder(order: Pick<Order, "discount">, garments: readonly OrderDetail[]): number {
  const live = garments.filter(({ status }) => status !== "cancelled");
  const sum = live.reduce((total, garment) => {
    const net = calculateLineTotal(garmentContributionOf(garment)) + clothTotalOf(garment);
    const { taxRatePercent = 0, taxPricing } = garment;
    // A net of 50,000 at 9 percent gives 50,000 × 9,000 / 100,000 = 4,500.
    const taxOnTop = taxPricing === "on_top" ? multiplyDivide(net, toThousandths(taxRatePercent), 100_000) : 0;
    return total + net + taxOnTop;
  }, 0);
  // Without a live garment the discount is skipped too, so a fully cancelled order totals zero and
  // not a negative amount.
  return live.length === 0 ? 0 : sum - (order.discount?.amount ?? 0);
}

function clothTotalOf({ cloth }: OrderDetail): number {
  if (!cloth?.unitPrice || cloth.quantity === undefined) return 0;
  return goodsLineAmount(cloth.unitPrice, cloth.quantity).amount - (cloth.discount?.amount ?? 0);
}
