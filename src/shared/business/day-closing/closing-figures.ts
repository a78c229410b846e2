import type { DayClosing } from "#shared/collections/day-closing/day-closing.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { PAYMENT_METHODS, PAYMENT_TYPES, type PaymentMethod, type PaymentType } from "#shared/constants/payments.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { compareInstants, isAfter, isAtOrAfter } from "#shared/utils/instants.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import { type Money, money } from "#shared/utils/money.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";

export type DayClosingLines = DayClosing["lines"];
type Amendment = NonNullable<DayClosing["amendments"]>[number];

/** One movement of money, in minor units. It excludes cash rounding, because that money never reached the drawer. */
export interface ClosingContribution {
  readonly method: PaymentMethod;
  readonly type: PaymentType;
  readonly amount: number;
  readonly posFee?: number;
  readonly cancelledAt?: string;
}

export const contributionsOf = (
  payments: readonly Pick<Payment, "method" | "type" | "amount" | "posFee" | "cancelledAt">[],
): ClosingContribution[] =>
  payments.map(({ method, type, amount, posFee, cancelledAt }) => ({
    method,
    type,
    amount: amount.amount,
    ...(posFee && { posFee: posFee.amount }),
    ...(cancelledAt && { cancelledAt }),
  }));

/** The fields that a day closing needs from a refund given without a ticket. */
export type UnlinkedRefund = Pick<Payment, "method" | "amount">;

export const unlinkedContributionsOf = (refunds: readonly UnlinkedRefund[] = []): ClosingContribution[] =>
  refunds.map(({ method, amount }) => ({ method, type: "refund", amount: amount.amount }));

/** What was taken and paid back with each method that was used. */
export const usedLinesOf = (payments: readonly Payment[], currencyCode: CurrencyCode): DayClosingLines =>
  buildDayClosingLines(contributionsOf(payments), currencyCode).filter(isUsed);

const isUsed = ({ receiptsAmount, refundsAmount }: DayClosingLines[number]): boolean =>
  receiptsAmount.amount + refundsAmount.amount > 0;

const signedPaymentAmount = (type: PaymentType, amount: number): number =>
  PAYMENT_TYPES[type].direction === "in" ? amount : -amount;

/** Every payment method gets a line, even if it was not used. */
export function buildDayClosingLines(
  contributions: readonly ClosingContribution[],
  currencyCode: CurrencyCode,
): DayClosingLines {
  const sums = new Map(keysOf(PAYMENT_METHODS).map((method) => [method, { receipts: 0, refunds: 0 }]));
  for (const { method, type, amount, posFee = 0, cancelledAt } of contributions) {
    if (cancelledAt) continue;
    const sum = sums.get(method) ?? { receipts: 0, refunds: 0 };
    sums.set(method, sum);
    const signed = signedPaymentAmount(type, amount);
    if (signed < 0) sum.refunds -= signed;
    else sum.receipts += signed + posFee;
  }
  return [...sums].map(([method, { receipts, refunds }]) => ({
    method,
    receiptsAmount: money(receipts, currencyCode),
    refundsAmount: money(refunds, currencyCode),
  }));
}

/** Negative when cash refunds exceed the float plus cash receipts. */
export function calculateExpectedCash(lines: DayClosingLines, openingFloat = 0): number {
  const cash = cashLinesOf(lines);
  return Math.max(0, openingFloat) + calculateTotalReceipts(cash) - calculateTotalRefunds(cash);
}

const cashLinesOf = (lines: DayClosingLines) => lines.filter(({ method }) => method === "cash");

const calculateTotalReceipts = (lines: DayClosingLines) => sumOf(lines.map((line) => line.receiptsAmount.amount));

const calculateTotalRefunds = (lines: DayClosingLines) => sumOf(lines.map((line) => line.refundsAmount.amount));

/** Negative when the drawer is short. */
export const calculateVariance = (countedCash: number, expectedCash: number): number => countedCash - expectedCash;

export const VARIANCE_DIRECTIONS = ["short", "over", "exact", "not_counted"] as const;
export type VarianceDirection = (typeof VARIANCE_DIRECTIONS)[number];

export function varianceDirectionOf(variance: number | undefined): VarianceDirection {
  if (variance === undefined) return "not_counted";
  if (variance === 0) return "exact";
  return variance < 0 ? "short" : "over";
}

/** The takings of a day that is still open, in minor units. */
export interface DayTakings {
  readonly lines: DayClosingLines;
  /** Excludes the opening float. */
  readonly expectedCash: number;
  readonly totalReceipts: number;
  readonly totalRefunds: number;
  readonly cashRefunds: { readonly onTickets: number; readonly noSale: number };
}

export function dayTakingsOf(
  onTickets: readonly ClosingContribution[],
  noSale: readonly ClosingContribution[],
  currencyCode: CurrencyCode,
): DayTakings {
  const lines = buildDayClosingLines([...onTickets, ...noSale], currencyCode);
  const cashRefundsOf = (contributions: readonly ClosingContribution[]) =>
    calculateTotalRefunds(cashLinesOf(buildDayClosingLines(contributions, currencyCode)));
  return {
    lines,
    expectedCash: calculateExpectedCash(lines),
    totalReceipts: calculateTotalReceipts(lines),
    totalRefunds: calculateTotalRefunds(lines),
    cashRefunds: { onTickets: cashRefundsOf(onTickets), noSale: cashRefundsOf(noSale) },
  };
}

/** How a day's payments differ by now from its closing, for the methods where they do. */
export interface ChangesSinceClosing {
  /** Recorded after the closing, or received too late for it. */
  readonly missing: DayClosingLines;
  /** In the closing, and voided since. */
  readonly voided: DayClosingLines;
}

/** `noSale` are the day's refunds without a ticket, or `undefined` while head office has not answered. */
export function changesSinceClosing(
  { lines: closed, closedAt }: Pick<DayClosing, "lines" | "closedAt">,
  payments: readonly Payment[],
  noSale: readonly UnlinkedRefund[] | undefined,
  currencyCode: CurrencyCode,
): ChangesSinceClosing {
  const linesOf = (some: readonly Payment[]) => buildDayClosingLines(contributionsOf(some), currencyCode);
  const isLater = (instant?: string) => instant !== undefined && isAfter(instant, closedAt);
  const now = buildDayClosingLines([...contributionsOf(payments), ...unlinkedContributionsOf(noSale)], currencyCode);
  const later = linesOf(payments.filter(({ paidAt }) => isLater(paidAt)));
  const voidedOnes = payments.filter(({ paidAt, cancelledAt }) => cancelledAt && !isLater(paidAt));
  const asPaid = (some: readonly Payment[]) =>
    linesOf(some.map(({ cancelledAt: _cancelledAt, ...payment }) => payment));
  const voidedEver = asPaid(voidedOnes);
  const voidedLater = asPaid(voidedOnes.filter(({ cancelledAt }) => isLater(cancelledAt)));

  function changeOf(method: PaymentMethod, side: "receiptsAmount" | "refundsAmount") {
    const amountIn = (lines: DayClosingLines) => lines.find((line) => line.method === method)?.[side].amount ?? 0;
    const rise = amountIn(now) - amountIn(closed);
    const type = side === "receiptsAmount" ? "payment" : "refund";
    const before = payments.filter(
      (one) =>
        one.method === method &&
        one.type === type &&
        !isLater(one.paidAt) &&
        (!one.cancelledAt || isLater(one.cancelledAt)),
    );
    const neverClosed = voidedOfUnseen(before, rise + amountIn(voidedLater) - amountIn(later));
    const voided = amountIn(voidedLater) - neverClosed;
    const missing = Math.max(0, rise + voided);
    // Without those that have no ticket, the closing's refunds can be higher although none was voided.
    if (side === "refundsAmount" && !noSale) return { missing: Math.max(missing, amountIn(later)), voided };
    // Another till's void can be older than the closing and have arrived after it. What is missing for any other reason,
    // such as payments that are still on their way here, was not voided.
    return { missing, voided: Math.min(missing - rise, amountIn(voidedEver)) };
  }
  const linesBy = (kind: keyof ChangesSinceClosing) =>
    now
      .map(({ method }) => ({
        method,
        receiptsAmount: money(changeOf(method, "receiptsAmount")[kind], currencyCode),
        refundsAmount: money(changeOf(method, "refundsAmount")[kind], currencyCode),
      }))
      .filter(isUsed);
  return { missing: linesBy("missing"), voided: linesBy("voided") };
}

/**
 * A closing holds only sums, so the payments that arrived too late for it are found by their amount: one that was voided
 * since, or the last ones of a till that was offline. Returns how much of them was voided since.
 */
function voidedOfUnseen(before: readonly Payment[], unseen: number): number {
  if (unseen <= 0) return 0;
  const movedBy = ({ amount, posFee }: Payment) => amount.amount + (posFee?.amount ?? 0);
  if (before.some((one) => one.cancelledAt && movedBy(one) === unseen)) return unseen;
  for (const ofTill of groupBy(before, ({ deviceCode }) => deviceCode).values()) {
    const last = { all: 0, voided: 0 };
    for (const one of ofTill.toSorted((a, b) => compareInstants(b.paidAt, a.paidAt))) {
      last.all += movedBy(one);
      if (one.cancelledAt) last.voided += movedBy(one);
      if (last.all === unseen) return last.voided;
    }
  }
  return 0;
}

/** The cash that these changes add to what should be in the drawer. Negative when they take some away. */
export const cashChangeOf = ({ missing, voided }: ChangesSinceClosing): number =>
  calculateExpectedCash(missing) - calculateExpectedCash(voided);

type CountedClosing = Pick<DayClosing, "lines" | "openingFloat" | "countedCash" | "amendments">;

/** If two have the same time, the later one in the list wins. */
const latestAmendment = ({ amendments = [] }: CountedClosing) =>
  amendments.reduce<Amendment | undefined>(
    (latest, next) => (!latest || isAtOrAfter(next.amendedAt, latest.amendedAt) ? next : latest),
    undefined,
  );

export const isAmended = (closing: CountedClosing): boolean => latestAmendment(closing) !== undefined;

/** When the count that stands was made. */
export const countedAt = (closing: CountedClosing & Pick<DayClosing, "closedAt">): string =>
  latestAmendment(closing)?.amendedAt ?? closing.closedAt;

const effectiveCountedCash = (closing: CountedClosing): Money | undefined =>
  latestAmendment(closing)?.countedCash ?? closing.countedCash;

/**
 * Computed from the stored closing, never from the payments. Count and variance are `undefined` when nobody counted.
 */
export function deriveDayClosingFigures(closing: CountedClosing, currencyCode: CurrencyCode) {
  const expected = calculateExpectedCash(closing.lines, closing.openingFloat?.amount);
  const counted = effectiveCountedCash(closing);
  return {
    computedExpectedCash: money(expected, currencyCode),
    computedEffectiveCountedCash: counted,
    computedVariance: counted && money(calculateVariance(counted.amount, expected), currencyCode),
    computedTotalReceipts: money(calculateTotalReceipts(closing.lines), currencyCode),
    computedTotalRefunds: money(calculateTotalRefunds(closing.lines), currencyCode),
  };
}
