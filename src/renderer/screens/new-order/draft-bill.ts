/*
 * Turns the garments of a draft and their prices into bill lines, and the bill lines into the
 * figures on the screen. draftBill walks the draft and takes each line from the priced garments or
 * from the goods; billFigures adds up the result and its tax. Amounts travel as plain numbers and
 * become money only inside billFigures. No state is kept here.
 */
import { draftOrderTotals, type DraftTotals, type DraftTotalsOptions } from "#shared/business/orders/order-totals.ts";
import type { ComposedGarment } from "#shared/business/pricing/compose-garment.ts";
import type { DraftGarment } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { PricingTier } from "#shared/constants/catalogue.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { money } from "#shared/utils/money.ts";
import type { ClothLineView } from "#ui/features/cloth/cloth-lines.ts";
import type { GoodsTicketLine } from "#ui/features/goods/goods-ticket.ts";
import { type DraftTaxRows, draftTaxRows, type PreBillGarment } from "#ui/papers/pre-bill.ts";
import { salesTaxRateText } from "#ui/papers/wording.ts";

/** A garment of the draft that is not a goods line, priced and checked. */
export interface WorkGarment {
  readonly garment: DraftGarment;
  /** "normal" on a business line that no longer has rush prices, whatever the garment says. */
  readonly tier: PricingTier;
  readonly result: ComposedGarment;
}

interface PricedLines {
  readonly composed: readonly WorkGarment[];
  readonly goods: readonly GoodsTicketLine[];
  readonly cloth: ReadonlyMap<string, ClothLineView>;
}

interface BillLine extends PreBillGarment {
  readonly orderDetailId: string;
}

/** The priced lines in the draft's order. Totals and papers are made from this one list, so they agree to the digit. */
export const draftBill = (garments: readonly DraftGarment[], { composed, goods, cloth }: PricedLines): BillLine[] =>
  garments.flatMap(({ orderDetailId }): BillLine | [] => {
    // Garments and goods come in two separate lists, so a line is matched by its id and not by its
    // position.
    const work = composed.find(({ garment }) => garment.orderDetailId === orderDetailId);
    if (work) return ticketGarmentOf(work, cloth.get(orderDetailId));
    const line = goods.find((one) => one.orderDetailId === orderDetailId);
    // flatMap drops the empty list. A line that is in neither list, or goods without a price, is
    // therefore missing from the bill, which can be shorter than the draft.
    return (line && ticketGoodsOf(line)) ?? [];
  });

const ticketGarmentOf = ({ garment, tier, result }: WorkGarment, cloth: ClothLineView | undefined): BillLine => ({
  orderDetailId: garment.orderDetailId,
  applied: result.appliedAttributes,
  quantity: garment.quantity,
  pricingTier: tier,
  unitAmount: result.unitAmount.amount,
  notes: garment.notes || undefined,
  cloth: cloth && clothForPrint(cloth),
});

function ticketGoodsOf(line: GoodsTicketLine): BillLine | undefined {
  const { orderDetailId, title, variantLabel, unit, quantity, unitPrice, compareAtPrice, amount } = line;
  if (!unitPrice) return undefined;
  // The amount already covers the whole line, so it is billed once: 3 pieces at 200 give 600 times
  // 1. With a quantity of 3 here they would count as 1800. The real quantity travels in goods.
  return {
    orderDetailId,
    applied: [],
    quantity: 1,
    pricingTier: "normal",
    unitAmount: amount,
    goods: { title, variantLabel, unit, quantity, unitPrice, compareAtPrice },
  };
}

function clothForPrint(view: ClothLineView): BillLine["cloth"] {
  const { kind, note, title, variantLabel, sku = "", unit, quantity, unitPrice, discount } = view;
  // Cloth of this kind has no price to print, so just the kind goes along, and the note if it is
  // not empty.
  if (kind === "own") return { kind, ...(note && { note }) };
  if (!unitPrice) return undefined;
  // The discount is a bare number and borrows its currency from the unit price: a price of 100 IRT
  // and a discount of 30 give 30 IRT. A discount of zero leaves the field out.
  return {
    kind,
    title,
    variantLabel,
    sku,
    unit,
    quantity,
    unitPrice,
    ...(discount > 0 && { discount: { ...unitPrice, amount: discount } }),
  };
}

/** What the rail and the payment dialog show, in minor units. */
interface BillFigures extends DraftTotals {
  readonly taxExcl: number | undefined;
  readonly taxByRate: readonly { readonly rate: string; readonly tax: number }[] | undefined;
}

export function billFigures(
  bill: readonly BillLine[],
  currencyCode: CurrencyCode,
  options: DraftTotalsOptions,
): BillFigures {
  const lines = bill.map((line) => ({ ...line, unitAmount: money(line.unitAmount, currencyCode) }));
  const totals = draftOrderTotals(lines, currencyCode, options);
  // Without tax on top the rows are not worked out, and taxExcl and taxByRate stay undefined.
  const rows: DraftTaxRows = totals.taxOnTop > 0 ? draftTaxRows(bill, currencyCode, options) : { tax: 0 };
  const taxByRate = rows.byRate?.map(({ ratePercent, tax }) => ({ rate: salesTaxRateText(ratePercent), tax }));
  // The tax must follow the spread, or the taxOnTop of the totals would replace it.
  return { ...totals, taxOnTop: rows.tax, taxExcl: rows.excl, taxByRate };
}
