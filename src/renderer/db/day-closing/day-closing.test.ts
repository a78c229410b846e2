/*
 * Runs the day-closing reads and writes against a till database with one branch in Dubai, and
 * compares their results with sums worked out by hand. Each test opens its own branch through
 * `openBranch`, whose helpers file, correct, receive and refuse closings. A filed closing is made
 * at this till, a received one is put in as if from head office, and several rules depend on which
 * of the two it is. Payment times are written in UTC while business days follow the branch's zone,
 * so 20:00 in UTC already belongs to the next day.
 */
import { firstValueFrom } from "rxjs";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { deriveDayClosingFigures, type UnlinkedRefund } from "#shared/business/day-closing/closing-figures.ts";
import type { DayClosing } from "#shared/collections/day-closing/day-closing.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import { syncStateId } from "#shared/collections/sync-state/sync-state.schema.ts";
import type { ErrorCode } from "#shared/errors.ts";
import { businessDateInZone, shiftBusinessDate } from "#shared/utils/business-date.ts";
import { money } from "#shared/utils/money.ts";
import { tradingZoneFor } from "#shared/utils/trading-zone.ts";
import {
  cashAfterDay$,
  cashBeforeDay$,
  closingForDay$,
  closingHistory$,
  dayFigures$,
  missedDays$,
  changesSinceClosing$,
  wrongClockTakings$,
} from "#ui/db/day-closing/reads.ts";
import { refuseClosing } from "#ui/db/day-closing/testing.ts";
import { amendDayClosing, type ClosingContext, fileDayClosing, type FilingInput } from "#ui/db/day-closing/writes.ts";
import { newId } from "#ui/db/ids.ts";
import { dismissRefused } from "#ui/db/outbox/outbox.ts";
import { recordPayments } from "#ui/db/payments/record-payments.ts";
import { recordRefunds } from "#ui/db/payments/refunds.ts";
import { voidPayment } from "#ui/db/payments/void-payment.ts";
import { openCashDesk, tender } from "#ui/db/testing/cash-desk.ts";
import { documentFor } from "#ui/db/testing/documents.ts";

const DAY = "2026-03-10";
const TOMORROW = "2026-03-11";
/**
 * Takes fils, of which a hundred make a dirham, so `dirham(100)` is one dirham.
 */
const dirham = (fils: number) => money(fils, "AED");

/** A branch in Dubai, four hours ahead of UTC, with one order of 1,000.40 dirhams. */
async function openBranch() {
  // Cash is rounded down to a multiple of 25 fils, which the first test of the figures relies on.
  const desk = await openCashDesk(100_040, { countryCode: "AE", currencyCode: "AED", cashRounding: "down_to_25" });
  const { database } = desk;
  const context: ClosingContext = { ...desk.context, zone: tradingZoneFor("AE") };
  const { brandId, storeId } = context;
  // Builds a cash receipt of one dirham unless `more` says otherwise. It is not stored yet: the
  // test chooses between insert, bulk insert and restore.
  const payment = (paidAt: string, more: Partial<Payment> = {}) =>
    documentFor("payments", {
      id: newId(),
      brandId,
      storeId,
      type: "payment",
      method: "cash",
      amount: dirham(100),
      paidAt,
      ...more,
    });
  return {
    ...desk,
    context,
    payment,
    // Each call gets a new `clientDayClosingId`, so filing one day twice makes two separate
    // attempts and not a repeat of the first.
    file: (input: Partial<FilingInput> = {}, by = context) =>
      fileDayClosing(database, { clientDayClosingId: newId(), businessDate: DAY, ...input }, by),
    amend: (closingId: string, countedCash: number, reason = "Recounted", by = context) =>
      amendDayClosing(database, { closingId, countedCash, reason }, by),
    day: () => firstValueFrom(closingForDay$(database, { brandId, storeId, businessDate: DAY })),
    // Asks as of the day after `DAY`, because the current day is not listed as missed.
    missed: () => firstValueFrom(missedDays$(database, { ...context, today: TOMORROW })),
    history: async () => (await firstValueFrom(closingHistory$(database, context))).rows.map(({ id }) => id),
    /** A closing that head office already has, so it has no outbox row. */
    receive: async (more: Partial<DayClosing> = {}) => {
      const closing = documentFor("day_closings", { id: newId(), brandId, storeId, businessDate: DAY, ...more });
      // Stops the test here if the sample document is not accepted, and not later at a figure that
      // is hard to explain.
      expect((await database.day_closings.restore([closing])).refused).toEqual([]);
      return closing;
    },
    refuse: (closing: DayClosing, code: ErrorCode) => refuseClosing(database, closing, code),
  };
}

/**
 * Reduces lines to method, receipts and refunds in fils, so that a whole list can be compared at
 * once.
 */
const sumsOf = ({ lines }: Pick<DayClosing, "lines">) =>
  lines.map(({ method, receiptsAmount, refundsAmount }) => [method, receiptsAmount.amount, refundsAmount.amount]);

/**
 * Meant for `toMatchObject`: without `params`, only the error code is compared.
 */
const refusal = (code: ErrorCode, params: object = {}) => ({ primary: { code, params } });

test("a return that was recorded a day after its receipt was numbered bears the right day, a sale does not", async () => {
  const { database, context, payment } = await openBranch();
  const returnedAt = `${TOMORROW}T06:00:00.000Z`;
  const recorded = { recordedById: "u", recordedByName: "Ali", storeId: context.storeId } as const;
  // The entry's `returnedAt` equals the `paidAt` of refund number 2 below. That match is what
  // confirms the refund's day.
  const entry = { ...recorded, id: "entry", returnedAt, quantity: 1, reason: "other", disposition: "restock" } as const;
  await database.order_details.insert(documentFor("order_details", { id: "shirt", orderId: "sale", returns: [entry] }));
  // Numbers 2 and 3 lie between 1 and 4, which were both paid on `DAY`, yet they carry times of
  // the next day. The numbering therefore suggests a wrong clock for both, and only the refund has
  // a return that explains its time.
  const numbered = (paymentNumber: number, paidAt: string, more: Partial<Payment> = {}) =>
    payment(paidAt, { deviceCode: "T1", paymentNumber, orderId: "sale", ...more });
  await database.payments.bulkInsert([
    numbered(1, `${DAY}T08:00:00.000Z`),
    numbered(4, `${DAY}T10:00:00.000Z`),
    numbered(2, returnedAt, { type: "refund", amount: dirham(500) }),
    numbered(3, `${TOMORROW}T07:00:00.000Z`, { amount: dirham(700) }),
  ]);
  const taken = (businessDate: string, isToday: boolean) =>
    firstValueFrom(wrongClockTakings$(database, { ...context, businessDate, isToday }));
  // Only the sale of 700 is reported: for `DAY` as cash in the drawer that the figures lack, for
  // the next day as an amount in the figures. The refund of 500 appears in neither.
  const sale = [{ method: "cash", receiptsAmount: dirham(700), refundsAmount: dirham(0) }];
  expect(await taken(DAY, false)).toMatchObject({ inDrawer: sale, inFigures: [] });
  expect(await taken(TOMORROW, true)).toMatchObject({ inDrawer: [], inFigures: sale });
});

describe("the figures of a close", () => {
  test("equal a day with two tills, voids, refunds and cash rounding, added up by hand", async () => {
    const { database, context, pay, file, ledger } = await openBranch();
    const first = await database.devices.get(context.deviceId ?? "");
    await database.devices.insert(documentFor("devices", { ...first, id: "T2", deviceCode: "T2" }));
    // Refunds and the last payment are recorded at this second till, so the close must add up the
    // whole branch and not one device.
    const secondTill = { ...context, deviceId: "T2" };
    const refund = async ({ id, method }: Payment, amount: number) => {
      const row = { clientPaymentId: newId(), refundsPaymentId: id, method, amount };
      return (await recordRefunds(database, "order", [row], secondTill)).written[0]!;
    };

    const [cash, card] = (await pay(tender("cash", 20_000), tender("card", 30_000))).written;
    // This transfer and the later refund of 1,000 are voided again, so neither may show in any sum
    // below.
    const [mistake] = (await pay(tender("bank_transfer", 7_000))).written;
    await voidPayment(database, mistake!.id, "Wrong method", context);
    await refund(cash!, 2_500);
    await refund(card!, 5_000);
    await voidPayment(database, (await refund(cash!, 1_000)).id, "Not handed out", context);
    // 1,000.40 less the 425.00 held leaves 575.40, which is 575.25 in cash.
    await recordPayments(database, "order", [tender("cash", 57_525, 15)], secondTill);
    expect((await ledger()).balanceDue).toBe(0);

    // The day is read from the first payment's own time in the branch's zone, and not assumed to
    // be `DAY`.
    const businessDate = businessDateInZone(cash!.paidAt, context.zone);
    const unlinkedRefunds = [
      { method: "cash", amount: dirham(300) },
      { method: "card", amount: dirham(900) },
    ] as const;
    const open = await firstValueFrom(dayFigures$(database, { ...context, businessDate, unlinkedRefunds }));
    // Cash receipts are 20,000 + 57,525 = 77,525. Less refunds of 2,500 on tickets and 300 without
    // a sale, that leaves 74,725. No opening float is given here, so none is included.
    expect(open).toMatchObject({ expectedCash: 74_725, cashRefunds: { onTickets: 2_500, noSale: 300 } });

    const closing = await file({ businessDate, unlinkedRefunds, openingFloat: 10_000, countedCash: 84_700 });
    // Card refunds are 5,000 on the ticket and 900 without one. Cash refunds are 2,500 + 300, and
    // the voided transfer leaves zeros.
    expect(sumsOf(closing)).toEqual([
      ["cash", 77_525, 2_800],
      ["card", 30_000, 5_900],
      ["bank_transfer", 0, 0],
    ]);
    // The float of 10,000 raises the expected cash from 74,725 to 84,725. The count of 84,700 is
    // therefore 25 short, which gives a negative variance.
    expect(deriveDayClosingFigures(closing, "AED")).toEqual({
      computedTotalReceipts: dirham(107_525),
      computedTotalRefunds: dirham(8_700),
      computedExpectedCash: dirham(84_725),
      computedEffectiveCountedCash: dirham(84_700),
      computedVariance: dirham(-25),
    });
  });

  test("take the store's own day, and the tax authority's fee with receipts only", async () => {
    const { database, payment, file } = await openBranch();
    // In UTC, 10 March in Dubai runs from 20:00 on the 9th to just before 20:00 on the 10th. The
    // first and fourth payments miss it by a moment on either side, and the fifth belongs to
    // another store.
    await database.payments.bulkInsert([
      payment("2026-03-09T19:59:59.999Z", { amount: dirham(1) }),
      payment("2026-03-09T20:00:00.000Z", { amount: dirham(5_000), posFee: dirham(1) }),
      payment("2026-03-10T19:59:59.999Z", { type: "refund", amount: dirham(6_000), posFee: dirham(1) }),
      payment("2026-03-10T20:00:00.000Z", { amount: dirham(20) }),
      payment("2026-03-10T10:00:00.000Z", { storeId: "other" }),
    ]);
    const closing = await file({ openingFloat: 0, countedCash: 0, notes: "  " });
    // The fee of 1 is added to the receipt, 5,000 + 1, but not to the refund, which stays at
    // 6,000.
    expect(sumsOf(closing)[0]).toEqual(["cash", 5_001, 6_000]);
    // Expected cash may be negative: 5,001 - 6,000 = -999, so a count of 0 is 999 over.
    expect(deriveDayClosingFigures(closing, "AED").computedVariance).toEqual(dirham(999));
    // A float of zero and blank notes are left out of the document, not stored as `0` or as
    // spaces.
    expect(["openingFloat", "notes", "deviceId"].filter((field) => field in closing)).toEqual([]);
  });

  test("hold all payments of the busiest day", async () => {
    const { database, context, payment, file } = await openBranch();
    await database.payments.restore(Array.from({ length: 2500 }, () => payment("2026-03-10T10:00:00.000Z")));
    const figures = await firstValueFrom(dayFigures$(database, { ...context, businessDate: DAY }));
    // 2,500 payments of 100 make 250,000. The live figures and the filed close are both checked,
    // since a read that stopped early would give a smaller sum in either.
    expect([figures.totalReceipts, sumsOf(await file())[0]]).toEqual([250_000, ["cash", 250_000, 0]]);
  });
});

test("a payment that is saved just before the close is in it", async () => {
  const { database, payment, file } = await openBranch();
  let saved: string[] = [];
  // The feed tells which of the two writes was saved first. The outcome may differ from round to
  // round, so the expected sum is chosen from this order.
  for (const name of ["payments", "day_closings"] as const) database.feed.subscribe(name, () => saved.push(name));
  for (let steps = 0; steps < 30; steps++) {
    saved = [];
    // Each round uses an earlier day of its own; otherwise the second close would be refused as a
    // duplicate.
    const businessDate = shiftBusinessDate(DAY, -steps);
    const filing = file({ businessDate });
    // Lets the unfinished close run for a growing number of microtasks before the payment is
    // inserted, so that the insert meets it at different stages of its work.
    for (let step = 0; step < steps; step++) await Promise.resolve();
    await database.payments.insert(payment(`${businessDate}T08:00:00.000Z`));
    // The sum must agree with the order of saving: 100 if the payment came first, 0 if the close
    // did. A payment saved first but absent from the close would be lost from the count.
    expect(sumsOf(await filing)[0]).toEqual(["cash", saved[0] === "payments" ? 100 : 0, 0]);
  }
});

test("a closed day lists what was recorded, received or voided after its close", async () => {
  const { database, context, payment, file } = await openBranch();
  const at = (time: string, more?: Partial<Payment>) =>
    database.payments.insert(payment(`${DAY}T${time}:00.000Z`, more));
  const voided = (cancelledAt: string) => (one: Payment) => ({ ...one, cancelledAt });
  const { id: cash } = await at("08:00", { amount: dirham(501) });
  const { id: card } = await at("08:05", { method: "card" });
  const { id: refund } = await at("08:10", { method: "card", type: "refund" });
  const unlinkedRefunds = [{ method: "card", amount: dirham(100) }] as const;
  const filed = await file({ unlinkedRefunds });
  // Only this copy has the fixed closing time; the stored closing keeps its own. The times below
  // are chosen to fall before or after 18:00.
  const closing = { ...filed, closedAt: `${DAY}T18:00:00.000Z` };
  const changes = async (known?: readonly UnlinkedRefund[]) => {
    const asked = { ...context, closing, unlinkedRefunds: known };
    const { missing, voided: gone } = await firstValueFrom(changesSinceClosing$(database, asked));
    return [sumsOf({ lines: missing }), sumsOf({ lines: gone })];
  };
  // The refund of 100 without a ticket is part of the close, so it must not look like a change
  // when the caller does not pass these refunds.
  expect(await changes()).toEqual([[], []]);
  // A payment that has not arrived here was not voided.
  await database.payments.remove(cash);
  expect(await changes()).toEqual([[], []]);
  // It comes back under the same id, so that the next step can void the payment that the close did
  // count.
  await at("08:00", { id: cash, amount: dirham(501) });

  await database.payments.modify(cash, voided(`${DAY}T18:30:00.000Z`));
  // It has the same amount as the payment just voided. The two must not cancel out: 501 is
  // expected in both lists.
  await at("18:31", { amount: dirham(501) });
  // Voided at another till before the close, and heard of after it.
  await database.payments.modify(card, voided(`${DAY}T17:00:00.000Z`));
  await at("19:00", { method: "card", type: "refund" });
  // It was paid before the close but reached this till after it, so it is missing, with its fee:
  // 5,000 + 1.
  await at("07:00", { method: "bank_transfer", amount: dirham(5_000), posFee: dirham(1) });
  // Recorded and voided after the close, so it never changed the day's sum and is in neither list.
  await at("19:30", { method: "bank_transfer", cancelledAt: `${DAY}T19:31:00.000Z` });
  expect(await changes()).toEqual([
    [
      ["cash", 501, 0],
      ["card", 0, 100],
      ["bank_transfer", 5_001, 0],
    ],
    [
      ["cash", 501, 0],
      ["card", 100, 0],
    ],
  ]);
  // The voided card line now has a receipt of 100 and a refund of 100, kept apart and not netted
  // to zero.
  await database.payments.modify(refund, voided(`${DAY}T20:00:00.000Z`));
  expect((await changes())[1]).toContainEqual(["card", 100, 100]);

  // Only beside the refunds without a ticket can one that another till sent late be told from them.
  await at("17:00", { method: "card", type: "refund", amount: dirham(70) });
  // 170 is the refund of 100 from 19:00 plus the late one of 70. The 100 without a ticket is
  // already in the close and is not added.
  expect((await changes(unlinkedRefunds))[0]).toContainEqual(["card", 0, 170]);
});

test("a payment that was voided, and never was in the close, is in neither list", async () => {
  const { database, context, payment, file } = await openBranch();
  const at = (time: string, more?: Partial<Payment>) =>
    database.payments.insert(payment(`${DAY}T${time}:00.000Z`, more));
  const other = { deviceCode: "T2" };
  await at("08:00");
  await at("09:00", other);
  // The close holds the two payments of 100 above. What follows arrives after it, though with
  // times from before 18:00.
  const closing = { ...(await file()), closedAt: `${DAY}T18:00:00.000Z` };
  const changes = async () => {
    const { missing, voided } = await firstValueFrom(changesSinceClosing$(database, { ...context, closing }));
    return [sumsOf({ lines: missing }), sumsOf({ lines: voided })];
  };
  const voidIt = (id: string) =>
    database.payments.modify(id, (one) => ({ ...one, cancelledAt: `${DAY}T18:01:00.000Z` }));

  // The other till was offline, or its clock is ahead and the payment was voided just before the close.
  const late = await at("17:00", { ...other, amount: dirham(1201) });
  expect(await changes()).toEqual([[["cash", 1201, 0]], []]);
  // The void is later than the close, but the close never had these 1,201, so the payment leaves
  // one list without entering the other.
  await voidIt(late.id);
  expect(await changes()).toEqual([[], []]);
  await at("17:10", { ...other, amount: dirham(800) });
  expect(await changes()).toEqual([[["cash", 800, 0]], []]);
  // Unlike 1,201, an amount of 60 would fit into the 200 that the close holds. It still must not
  // be taken for a counted payment that was voided.
  const { id } = await at("17:20", { ...other, amount: dirham(60) });
  await voidIt(id);
  expect(await changes()).toEqual([[["cash", 800, 0]], []]);
});

test("a count is short of late cash that was there when it was made, and not of what came in afterwards", async () => {
  const { database, context, payment, receive, amend } = await openBranch();
  const take = (time: string, amount: number, more?: Partial<Payment>) =>
    database.payments.insert(payment(`${DAY}T${time}:00.000Z`, { amount: dirham(amount), ...more }));
  // The sample close holds 1 already.
  await take("16:00", 1);
  const { id } = await receive({ closedAt: `${DAY}T18:00:00.000Z` });
  const changes = async () => {
    // The closing is read again each time, so that the correction made further down is taken into
    // account.
    const [closing] = (await database.day_closings.find().exec()) as [DayClosing];
    const { cashAtCount, cashAfterCount } = await firstValueFrom(
      changesSinceClosing$(database, { ...context, closing }),
    );
    return [cashAtCount, cashAfterCount];
  };
  await take("18:30", 5290);
  await take("18:40", 700, { type: "refund" });
  // Both came in after the count at 18:00: 5,290 less the refund of 700 is 4,590, and the count
  // itself lacks nothing.
  expect(await changes()).toEqual([0, 4590]);
  // Another till was offline.
  await take("17:00", 1100);
  // Paid at 17:00, this cash was already in a drawer at the time of the count, so it goes to the
  // first number and leaves the second as it was.
  expect(await changes()).toEqual([1100, 4590]);
  await amend(id, 5690);
  // The correction is a newer count, made when this cash had come in. The 4,590 therefore moves to
  // the first number: 1,100 + 4,590 = 5,690.
  expect(await changes()).toEqual([5690, 0]);
});

test("the cash that lies in the drawers beside a day's own is that of the later days that were not closed before today", async () => {
  const { database, context, payment, receive } = await openBranch();
  const FRIDAY = "2026-03-13";
  // 22:00 in UTC is two o'clock in Dubai, on the next day.
  const night = (day: string, more: Partial<Payment>) =>
    database.payments.insert(payment(`${day}T22:00:00.000Z`, more));
  // This is the day's own cash, which the result must leave out, as the 0 below shows.
  await database.payments.insert(payment(`${DAY}T10:00:00.000Z`, { amount: dirham(9000) }));
  const cashAfterDay = (unlinkedRefunds: readonly UnlinkedRefund[] = []) =>
    firstValueFrom(cashAfterDay$(database, { ...context, businessDate: DAY, today: FRIDAY, unlinkedRefunds }));
  expect(await cashAfterDay()).toBe(0);
  await night(DAY, { amount: dirham(500), posFee: dirham(1) });
  await night(DAY, { amount: dirham(70), method: "card" });
  await night(DAY, { amount: dirham(80), cancelledAt: `${DAY}T22:05:00.000Z` });
  await night(TOMORROW, { amount: dirham(2000) });
  await night("2026-03-12", { amount: dirham(40), type: "refund" });
  // 501 with the fee, plus 2,000, less the refund of 40 makes 2,461. The card payment and the
  // voided one add nothing.
  expect(await cashAfterDay()).toBe(2461);
  const thursdayNight = "2026-03-12T19:00:00.000Z";
  await receive({ businessDate: "2026-03-12", closedAt: thursdayNight });
  // Closing the 12th takes out its 2,000 and leaves 501 - 40 = 461. The 600 refunded without a
  // ticket then bring it to -139, so the result may be negative.
  expect(await cashAfterDay([{ method: "cash", amount: dirham(600) }])).toBe(-139);
  await receive({ businessDate: FRIDAY, closedAt: `${FRIDAY}T19:00:00.000Z` });
  // Friday is today here, and closing it does not take out its refund of 40: the result is 461
  // again without the 600.
  expect(await cashAfterDay()).toBe(461);
  await receive({ businessDate: TOMORROW, closedAt: thursdayNight });
  // With the 11th closed too, its 501 are gone and only today's refund is left.
  expect(await cashAfterDay()).toBe(-40);
});

test("the cash from before a day that no count has came in after the last close, or on days since that were not closed", async () => {
  const { database, context, payment, receive, amend } = await openBranch();
  const cashBefore = (businessDate: string) => firstValueFrom(cashBeforeDay$(database, { ...context, businessDate }));
  const [THURSDAY, LATER] = ["2026-03-12", "2026-03-26"];
  const take = (paidAt: string, amount: number, more: Partial<Payment> = {}) =>
    database.payments.insert(payment(paidAt, { amount: dirham(amount), ...more }));
  await take(`${DAY}T10:00:00.000Z`, 9000);
  // Without any earlier close there is nothing to carry over from, so the 9,000 are not reported.
  expect(await cashBefore(TOMORROW)).toBe(0);
  const { id } = await receive({ closedAt: `${DAY}T18:00:00.000Z` });
  expect(await cashBefore(TOMORROW)).toBe(0);
  await take(`${DAY}T18:30:00.000Z`, 5290);
  await take(`${DAY}T18:30:00.000Z`, 70, { method: "card" });
  await take(`${TOMORROW}T10:00:00.000Z`, 300, { type: "refund" });
  // Wednesday finds the 5,290 that came in after the close. Thursday also has Wednesday's refund,
  // as that day is open: 5,290 - 300 = 4,990. The card payment is left out.
  expect([await cashBefore(DAY), await cashBefore(TOMORROW), await cashBefore(THURSDAY)]).toEqual([0, 5290, 4990]);
  // Sixteen days after the last close, nothing is carried over any more.
  expect(await cashBefore(LATER)).toBe(0);
  // 14,290 is 9,000 + 5,290: the new count includes the late cash, so only Wednesday's refund of
  // 300 is still uncounted.
  await amend(id, 14_290);
  expect([await cashBefore(TOMORROW), await cashBefore(THURSDAY)]).toEqual([0, -300]);
  // This close was made after the refund and so covers it, which leaves nothing for Thursday.
  await receive({ businessDate: TOMORROW, closedAt: `${THURSDAY}T05:00:00.000Z` });
  expect([await cashBefore(DAY), await cashBefore(THURSDAY)]).toEqual([0, 0]);
});

test("a day that was closed offline lists the refunds without a ticket that its close lacks", async () => {
  const { database, context, payment, file } = await openBranch();
  await database.payments.insert(payment(`${DAY}T08:00:00.000Z`));
  // Filed without `unlinkedRefunds`, so the 30 that are passed afterwards must show up as missing.
  const closing = await file();
  const unlinkedRefunds = [{ method: "cash", amount: dirham(30) }] as const;
  expect(await firstValueFrom(changesSinceClosing$(database, { ...context, closing, unlinkedRefunds }))).toMatchObject({
    missing: [{ method: "cash", refundsAmount: { amount: 30 } }],
    voided: [],
  });
});

test("filing refuses a cashier, a future day, bad amounts and a day that is closed either way", async () => {
  const { context, file, receive } = await openBranch();
  const cashier: ClosingContext = { ...context, user: { ...context.user, role: "cashier" } };
  await expect(file({}, cashier)).rejects.toMatchObject(refusal("CAPABILITY_REQUIRED"));
  await expect(file({ businessDate: "2999-01-01" })).rejects.toMatchObject(
    refusal("VALIDATION_FAILED", { constraint: "future_business_date" }),
  );
  await expect(file({ countedCash: -1 })).rejects.toMatchObject(refusal("VALIDATION_FAILED"));
  // A closing received from another till gives a different error than one filed here, which is
  // refused as a duplicate below.
  await receive({ businessDate: TOMORROW, deviceId: "T2" });
  await expect(file({ businessDate: TOMORROW })).rejects.toMatchObject(refusal("INVARIANT_VIOLATED"));
  // Both start before either has finished. Exactly one may win, or the day would have two
  // closings.
  expect(await Promise.allSettled([file(), file()])).toMatchObject([
    { status: "fulfilled" },
    { reason: refusal("DUPLICATE") },
  ]);
});

test("takings that add up to more than a close can hold are refused by name", async () => {
  const { database, payment, file } = await openBranch();
  // Each payment can be stored by itself; only their sum goes over the limit, so the refusal has
  // to come from the close.
  for (const fils of [1e12, 1])
    await database.payments.insert(payment(`${DAY}T08:00:00.000Z`, { amount: dirham(fils) }));
  await expect(file()).rejects.toMatchObject(refusal("VALIDATION_FAILED", { constraint: "takings_too_large" }));
});

test("a correction counts even after one from a clock that was ahead, and the twenty-first is refused", async () => {
  const { database, context, receive, amend } = await openBranch();
  const ahead = { amendedAt: "2999-01-01T00:00:00.000Z", amendedById: "u", amendedByName: "Ali", reason: "Recounted" };
  // Nineteen corrections with one and the same future time, counting 0 to 18. The last in the list
  // wins, hence 18.
  const { id } = await receive({
    amendments: Array.from({ length: 19 }, (_, index) => ({ ...ahead, countedCash: dirham(index) })),
  });
  const count = async () =>
    deriveDayClosingFigures((await database.day_closings.get(id))!, "AED").computedEffectiveCountedCash?.amount;
  expect(await count()).toBe(18);

  const cashier: ClosingContext = { ...context, user: { ...context.user, role: "cashier" } };
  // None of these three attempts may use up a place in the list: the next correction must still
  // succeed as the twentieth.
  await expect(amend(id, 5, "Mine", cashier)).rejects.toMatchObject(refusal("CAPABILITY_REQUIRED"));
  await expect(amend(id, 5, " ")).rejects.toMatchObject(refusal("VALIDATION_FAILED"));
  await expect(amend("gone", 5)).rejects.toMatchObject(refusal("RECORD_NOT_FOUND"));
  await amend(id, 700);
  // The new count wins although the earlier corrections carry a time in 2999. Choosing by the
  // latest clock time alone would leave it at 18.
  expect(await count()).toBe(700);
  await expect(amend(id, 5)).rejects.toMatchObject(refusal("VALIDATION_FAILED", { constraint: "too_many_amendments" }));
});

test("a day with any payment is missed until it is closed, however long ago it was", async () => {
  const { database, context, payment, receive } = await openBranch();
  const daysAgo = (days: number) => `${shiftBusinessDate(TOMORROW, -days)}T10:00:00.000Z`;
  // The days are counted back from 11 March, which is today in this test. Day 14 has two payments
  // and must be listed once, and yesterday has only a voided one.
  await database.payments.bulkInsert([
    ...[400, 14, 14, 13, 2, 0].map((days) => payment(daysAgo(days))),
    payment(daysAgo(1), { cancelledAt: daysAgo(1) }),
    // Still 11 March in Dubai, which is today.
    payment("2026-03-10T20:00:00.000Z"),
  ]);
  // Closes the days 13 and 2, one of them from another till, so neither is missed.
  await receive({ businessDate: "2026-02-26" });
  await receive({ businessDate: "2026-03-09", deviceId: "T2" });

  let missed: readonly string[] = [];
  // One subscription stays open to the end, so the later steps check that a new payment or closing
  // changes the list by itself.
  const following = missedDays$(database, { ...context, today: TOMORROW }).subscribe((days) => (missed = days));
  onTestFinished(() => following.unsubscribe());
  // 400 days ago is still listed. `DAY` is listed too, though its only payment was voided; today
  // is not, despite having payments.
  await vi.waitFor(() => expect(missed).toEqual(["2025-02-04", "2026-02-25", DAY]));
  await database.payments.insert(payment("2026-03-01T10:00:00.000Z"));
  await vi.waitFor(() => expect(missed).toEqual(["2025-02-04", "2026-02-25", "2026-03-01", DAY]));
  await receive({ businessDate: "2025-02-04" });
  await vi.waitFor(() => expect(missed).toEqual(["2026-02-25", "2026-03-01", DAY]));
});

test("the history stops at the newest 400 closes, and a period reaches the older ones", async () => {
  const { database, context, receive } = await openBranch();
  // The loop includes both ends and makes 401 closings, one more than the history shows.
  for (let days = 0; days <= 400; days++) await receive({ businessDate: shiftBusinessDate(DAY, -days) });
  const newest = await firstValueFrom(closingHistory$(database, context));
  expect([newest.rows.length, newest.rows[0]?.businessDate, newest.atCeiling]).toEqual([400, DAY, true]);
  // 400 days before `DAY` is 3 February 2025, the one closing that the list above leaves out.
  const range = { from: "2025-01-01", to: "2025-02-03" };
  expect(await firstValueFrom(closingHistory$(database, { ...context, range }))).toMatchObject({
    rows: [{ businessDate: "2025-02-03" }],
    atCeiling: false,
  });
});

describe("a close that head office refused", () => {
  test.each([
    ["refused", false, false],
    ["dismissed", true, false],
    ["dismissed, corrected and refused again", true, true],
  ])("leaves its day open: %s", async (_what, isDismissed, isCorrected) => {
    const { database, payment, file, amend, refuse, day, missed, history } = await openBranch();
    await database.payments.insert(payment("2026-03-10T10:00:00.000Z"));
    const refused = await file();
    // Until head office refuses it, the filed close counts and the day is not missed.
    expect(await missed()).toEqual([]);
    await refuse(refused, "CAPABILITY_REQUIRED");
    if (isDismissed) await dismissRefused(database, syncStateId("day_closings", refused.id));
    if (isCorrected) {
      // The correction is a new write to a closing that was refused. It must not make the closing
      // valid again when it is refused as well.
      await amend(refused.id, 500);
      await refuse(refused, "CAPABILITY_REQUIRED");
    }

    expect(await day()).toMatchObject({ closing: null, wasRefused: true });
    expect([await missed(), await history()]).toEqual([[DAY], []]);
    const again = await file();
    // The new close is shown without any trace of the refused one, so the day can be closed again
    // after a refusal.
    expect(await day()).toMatchObject({ closing: { id: again.id }, lostHere: false, ambiguous: false });
  });

  test("as a duplicate keeps the day closed, and the closing that was kept is shown instead", async () => {
    const { file, refuse, receive, amend, day, history } = await openBranch();
    await refuse(await file(), "DUPLICATE");
    // A duplicate means that head office has another closing for the day, so filing again is
    // refused even before that one arrives here.
    await expect(file()).rejects.toMatchObject(refusal("DUPLICATE"));
    const { id } = await receive();
    // Correcting the kept closing at this till does not change which one is shown, nor that the
    // till's own was lost.
    await amend(id, 500);
    expect(await day()).toMatchObject({ closing: { id }, lostHere: true, ambiguous: false });
    expect(await history()).toEqual([id]);
  });

  test("differs from a refused correction, which is still reported after a dismissal", async () => {
    const { database, refuse, receive, amend, day, history } = await openBranch();
    const closing = await receive();
    await amend(closing.id, 500);
    // A correction that is merely waiting to be sent is not yet reported as refused.
    expect((await day()).correctionRefused).toBe(false);
    await refuse(closing, "CAPABILITY_REQUIRED");
    expect(await day()).toMatchObject({ closing: { id: closing.id }, correctionRefused: true });
    expect(await history()).toEqual([closing.id]);
    await dismissRefused(database, syncStateId("day_closings", closing.id));
    // Dismissing the refusal must not hide that the corrected count did not reach head office.
    expect(await day()).toMatchObject({ closing: { id: closing.id }, correctionRefused: true });
  });
});

test("two closings that head office holds are reported as ambiguous", async () => {
  const { receive, day } = await openBranch();
  await receive({ id: "b", deviceId: "T1" });
  await receive({ id: "a", deviceId: "T2" });
  // "a" is shown although it was received second, so the choice does not depend on the order of
  // arrival.
  expect(await day()).toMatchObject({ closing: { id: "a" }, ambiguous: true });
});
