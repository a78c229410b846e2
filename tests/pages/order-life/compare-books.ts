/*
 * Builds two records of one order with the same keys: `till` from stored documents, the ledger,
 * closings and the receipt, `own` from the books the test keeps. The order is settled first and
 * read afterwards, so both sides describe the same moment. Lists are matched by position, which is
 * why the goods, payment methods and closed days must keep one order on both sides. A few own
 * figures lean on the till's, such as a total within rounding distance and the sums over printed
 * lines.
 */
import { firstValueFrom } from "rxjs";
import {
  buildDayClosingLines,
  contributionsOf,
  type DayClosingLines,
} from "#shared/business/day-closing/closing-figures.ts";
import { businessDateInZone } from "#shared/utils/business-date.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import { changesSinceClosing$ } from "#ui/db/day-closing/reads.ts";
import { findOrderRecords } from "#ui/db/fiscal/records.ts";
import { settleOrdersAfterSync } from "#ui/db/orders/after-sync.ts";
import { readLedgerOnce } from "#ui/db/pay/ledger.ts";
import { onHandHere } from "#ui/db/stock/on-hand.ts";
import { goodsStockNote$ } from "#ui/db/stock/order-stock.ts";
import { receiptFor } from "#ui/papers/customer-receipt.ts";
import { METHODS } from "./books.ts";
import { type Life, STOCK, TAILOR } from "./life.ts";

/**
 * This order is also that of `goodsOut`, `notedAsSold` and the stock figures after silk, so a
 * change here must be made there as well.
 */
const GOODS = ["belt", "coat"] as const;

/** What the till shows, prints, counts, declares and closes for the order, beside what the test wrote down itself. */
export async function compareBooks(life: Life, salesTaxPercent: number) {
  const { database, till, books, view, orderId } = life;
  // As once all is sent.
  const rows = ["orders", ...books.lines.keys()].map((id, at) =>
    at === 0 ? `orders|${orderId}` : `order_details|${id}`,
  );
  // Awaited before the reads below, so that they show whatever it settles. The first row names the
  // order and the others its lines.
  await settleOrdersAfterSync(database, rows, await life.context());
  const { order, garments, payments, totals } = await view();
  const brand = (await database.brands.get(till.brandId))!;
  const fiscalRecords = await findOrderRecords(database, till.brandId, orderId);
  const paper = receiptFor({ brand, language: "en", fiscalRecords, view: { order, garments, payments, totals } });
  const lines = [...books.lines.values()];
  const live = lines.filter(({ state }) => state !== "cancelled");
  // Damaged pieces stay gone even though their line no longer counts them. With three live belts
  // and none damaged this gives [3, 0], so 997 belts and 1000 coats are expected on hand.
  const goodsOut = GOODS.map(
    (id) => books.damaged[id] + sumOf(live.map(({ goods, pieces }) => (goods === id ? pieces : 0))),
  );
  // Sorted by date because the books list their closed days in the order they were added, and the
  // two are compared by position.
  const closings = await database.day_closings
    .find({
      selector: { brandId: till.brandId, storeId: till.storeId },
      index: ["brandId", "storeId", "businessDate"],
      sort: { businessDate: "asc" },
    })
    .exec();

  const scope = await life.context();
  const stockNote = await firstValueFrom(goodsStockNote$(database, orderId));

  const total = totals.computedTotal.amount;
  // A worth of 1000 at 8 percent gives 1080. With tax, two garments allow a difference of 4, and
  // within it `own.total` takes over the till's figure; without tax the two must be equal.
  const ownTotal = books.worth * (1 + salesTaxPercent / 100);
  // Tax on top is rounded for each garment and its cloth.
  const isNear = Math.abs(total - ownTotal) <= (salesTaxPercent > 0 ? garments.length * 2 : 0);
  // Forgiven money lowers the debt but was never received. Of 1000, with 700 held and 300
  // forgiven, nothing is due and the order filters as paid, yet only 700 is received.
  const paid = books.held() + books.forgiven;
  // Forgiven money does not count here. Until the order is settled, or where the tier is not 3,
  // `declared` is false on both sides.
  const isSettled = books.held() === total && lines.every(({ state }) => state !== "open");
  const isDeclared = brand.fbrTier === 3 && isSettled;

  return {
    till: {
      total,
      received: totals.computedMoneyReceived.amount,
      due: totals.computedBalanceDue.amount,
      filteredAs: order.paymentStatus,
      drawer: takingsOf(buildDayClosingLines(contributionsOf(payments), brand.currencyCode)),
      closedDays: closings.map(({ lines }) => takingsOf(lines)),
      closedDaysNow: await Promise.all(
        closings.map(async (closing) => {
          const { missing, voided } = await firstValueFrom(changesSinceClosing$(database, { ...scope, closing }));
          // All three lists follow METHODS, so one index means one method. A day closed at 500,
          // with 200 missing and 50 voided, now stands at 650.
          const [closed, later, gone] = [closing.lines, missing, voided].map(takingsOf);
          return closed!.map((amount, at) => amount + later![at]! - gone![at]!);
        }),
      ),
      owedToTailor: await owedToTailor(life),
      stock: await Promise.all(
        ["silk", "belt", "coat"].map((variantId) => onHandHere(database, { ...till, variantId })),
      ),
      notedAsSold: GOODS.map((id) =>
        sumOf(
          (stockNote?.lines ?? []).map((line) => (line.variantId === id && line.state === "sold" ? line.quantity : 0)),
        ),
      ),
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
      drawer: METHODS.map((method) => books.inDrawer(method)),
      closedDays: [...books.closedDays.values()],
      closedDaysNow: [...books.closedDays.keys()].map((day) => books.takingsOf(day)),
      owedToTailor: books.wage,
      stock: [
        // Cloth that was worked on does not go back.
        STOCK -
          sumOf(lines.map(({ state, isSewn, cloth }) => (state === "cancelled" && !isSewn ? 0 : (cloth?.length ?? 0)))),
        ...goodsOut.map((pieces) => STOCK - pieces),
      ],
      notedAsSold: goodsOut,
      printedGross: sumOf(paper.lines.map(({ lineTotal }) => printed(lineTotal))),
      printedPayable:
        printed(paper.totals.grossTotal) - printed(paper.totals.discount) + printed(paper.taxSummary?.tax),
      declared: isDeclared && total,
    },
  };
}

/**
 * Drops signs, currency letters and grouping commas, then counts in hundredths: "1,080.50" becomes
 * 108050. A minus is dropped too, and an absent amount counts as zero. Rounding removes the
 * floating point remainder.
 */
const printed = (amount = "0"): number => Math.round(Number(amount.replace(/[^\d.]/g, "")) * 100);

/**
 * A credit takes back what was declared: an invoice of 1000 and a credit of 300 leave 700.
 */
const declaredBy = ({ kind, lines }: Awaited<ReturnType<typeof findOrderRecords>>[number]): number =>
  (kind === "credit" ? -1 : 1) * sumOf(lines.map((line) => line.total.amount));

/**
 * Gives one figure for each method, zero where the closing has no line for it, so that lists can
 * be compared and added by index.
 */
const takingsOf = (lines: DayClosingLines) =>
  METHODS.map((method) => {
    const line = lines.find((one) => one.method === method);
    // Net takings: 500 in and 200 back give 300, and more refunds than receipts give a negative
    // figure.
    return line ? line.receiptsAmount.amount - line.refundsAmount.amount : 0;
  });

async function owedToTailor({ database, context }: Life): Promise<number> {
  const acting = await context();
  // The date is taken in the shop's zone, since around midnight it differs from the UTC date.
  const today = businessDateInZone(new Date().toISOString(), acting.zone);
  const ledger = await readLedgerOnce(database, { ...acting, calendarSystem: "gregorian", today });
  return ledger?.balances.find(({ user }) => user.id === TAILOR)?.owed.amount ?? 0;
}
