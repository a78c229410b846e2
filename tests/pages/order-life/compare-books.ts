import { buildDayClosingLines, contributionsOf } from "#shared/business/day-closing/closing-figures.ts";
import { PAYMENT_METHODS } from "#shared/constants/payments.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import { findOrderRecords } from "#ui/db/fiscal/records.ts";
import { onHandHere } from "#ui/db/stock/on-hand.ts";
import { receiptFor } from "#ui/papers/customer-receipt.ts";
import { type Life, STOCK } from "./acts.ts";

/** What the till shows, prints, counts, declares and closes for the order, beside what the test wrote down itself. */
export async function compareBooks({ database, till, books, view, orderId }: Life, salesTaxPercent: number) {
  const { order, garments, payments, totals } = await view();
  const brand = (await database.brands.get(till.brandId))!;
  const fiscalRecords = await findOrderRecords(database, till.brandId, orderId);
  const paper = receiptFor({ brand, language: "en", fiscalRecords, view: { order, garments, payments, totals } });
  const lines = [...books.lines.values()];

  const total = totals.computedTotal.amount;
  const ownTotal = books.worth * (1 + salesTaxPercent / 100);
  // Tax on top is rounded for each garment and its cloth.
  const isNear = Math.abs(total - ownTotal) <= (salesTaxPercent > 0 ? garments.length * 2 : 0);
  const paid = books.held() + books.forgiven;
  const isSettled = books.held() === total && lines.every(({ state }) => state !== "open");
  const isDeclared = brand.fbrTier === 3 && isSettled && !books.isDiscountedLate;

  return {
    till: {
      total,
      received: totals.computedMoneyReceived.amount,
      due: totals.computedBalanceDue.amount,
      filteredAs: order.paymentStatus,
      drawer: buildDayClosingLines(contributionsOf(payments), brand.currencyCode).map(
        ({ method, receiptsAmount, refundsAmount }) => [method, receiptsAmount.amount - refundsAmount.amount],
      ),
      silk: await onHandHere(database, { ...till, variantId: "silk" }),
      printedGross: printed(paper.totals.grossTotal),
      printedPayable: printed(paper.totals.payable),
      declared: isDeclared && sumOf(fiscalRecords.map(declaredBy)),
    },
    own: {
      total: isNear ? total : ownTotal,
      received: books.held(),
      // A cancelled order takes no payments, so nobody could take a debt.
      due: order.cancelledAt ? 0 : Math.max(0, total - paid),
      filteredAs: paid >= total ? "paid" : paid > 0 ? "partially_paid" : "unpaid",
      drawer: keysOf(PAYMENT_METHODS).map((method) => [method, books.held(method) + feesOf(payments, method)]),
      silk: STOCK - sumOf(lines.map(({ state, cloth }) => (state === "cancelled" ? 0 : (cloth?.length ?? 0)))),
      printedGross: sumOf(paper.lines.map(({ lineTotal }) => printed(lineTotal))),
      printedPayable:
        printed(paper.totals.grossTotal) - printed(paper.totals.discount) + printed(paper.taxSummary?.tax),
      declared: isDeclared && total,
    },
  };
}

const printed = (amount = "0"): number => Math.round(Number(amount.replace(/[^\d.]/g, "")) * 100);

const declaredBy = ({ kind, lines }: Awaited<ReturnType<typeof findOrderRecords>>[number]): number =>
  (kind === "credit" ? -1 : 1) * sumOf(lines.map((line) => line.total.amount));

/** The FBR's fee goes into the drawer, but pays nothing of the order. */
const feesOf = (payments: Awaited<ReturnType<Life["view"]>>["payments"], method: string): number =>
  sumOf(payments.map((one) => (one.method === method && !one.cancelledAt ? (one.posFee?.amount ?? 0) : 0)));
