/*
 * Turns the tenders of a shop's history into numbered payments, and those into daily closings.
 * Tenders are first collected with take. A single call of writePayments then splits some into
 * instalments, sorts all by time, writes them and updates the payment status of their orders.
 * closeDays reads the written payments back from the shop, so it must come last.
 */
import { type Actor, type Draft, iso, type ShopBuilder } from "#dev/shop/builder.ts";
import { HOUR, MINUTE } from "#dev/shop/calendar.ts";
import type { Staff } from "#dev/shop/staff.ts";
import {
  buildDayClosingLines,
  calculateExpectedCash,
  contributionsOf,
} from "#shared/business/day-closing/closing-figures.ts";
import { cashRoundingFor } from "#shared/business/payments/cash-rounding.ts";
import {
  calculateAmountPaid,
  deriveOrderPaymentStatus,
  type PaymentContribution,
  paymentContributionOf,
} from "#shared/business/payments/payment-figures.ts";
import { paymentFbrSnapshot, resolveFbrStanding } from "#shared/business/tax/standing.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import { PAYMENT_METHODS } from "#shared/constants/payments.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import { money } from "#shared/utils/money.ts";

export interface Tender {
  readonly order: Draft<"orders">;
  /** The order's total, in minor units. */
  readonly total: number;
  /**
   * In minor units, like the total. A refund copies the amount of the payment it returns, so here
   * its own amount only has to be above 0 to be kept.
   */
  readonly amount: number;
  readonly at: number;
  /**
   * Its lastIssuedPaymentNumber goes up with each payment written.
   */
  readonly device: Draft<"devices">;
  readonly cashier: Actor;
  /** The receipt that is paid back. */
  readonly refunds?: Tender;
  /** Entered by mistake, and voided at once. */
  readonly isMistake?: boolean;
}

export type Till = ReturnType<typeof openTill>;

/** Receipts are numbered in time order, so tenders are collected here until the whole history is known. */
export function openTill(shop: ShopBuilder, brand: Draft<"brands">, store: Draft<"stores">) {
  const { random, description, currencyCode } = shop;
  const tenders: Tender[] = [];
  const methods = keysOf(PAYMENT_METHODS);
  const fbrStanding = paymentFbrSnapshot(resolveFbrStanding(brand, store));

  return {
    // Returns the tender even when it is dropped, so that a caller can name the same object in
    // `refunds` later.
    take(tender: Tender): Tender {
      if (tender.amount > 0 && tender.at <= shop.now) tenders.push(tender);
      return tender;
    },

    writePayments(): void {
      const written = new Map<Tender, Draft<"payments">>();
      const byOrder = new Map<string, readonly PaymentContribution[]>();
      // Also holds undefined, from tenders that refund nothing, which matches no tender.
      const refunded = new Set(tenders.map(({ refunds }) => refunds));
      // A refunded tender stays whole. Instalments are copies, and the lookup below goes by object
      // identity, so a refund would not find its payment.
      const receipts = tenders.flatMap((tender) => (refunded.has(tender) ? [tender] : inInstalments(tender)));
      // The sort is stable, so instalments with the same time keep their order. A refund must not
      // sort before its payment, or the lookup finds nothing and it is written as an ordinary
      // payment.
      for (const tender of receipts.sort((a, b) => a.at - b.at)) {
        const payment = write(tender, tender.refunds && written.get(tender.refunds));
        written.set(tender, payment);
        // A voided receipt must not count towards what the order has been paid.
        if (tender.isMistake) continue;
        const { order, at, cashier, total } = tender;
        // Gathers the order's contributions so far, refunds included, so that the status follows
        // each receipt at its own time.
        const payments = [...(byOrder.get(order.id) ?? []), paymentContributionOf(payment)];
        byOrder.set(order.id, payments);
        shop.change(order, at, cashier, {
          paymentStatus: deriveOrderPaymentStatus(total, calculateAmountPaid(payments)),
        });
      }
    },
  };

  /** Round sums first, then the rest. */
  function inInstalments(tender: Tender): Tender[] {
    const { instalments } = shop.scale;
    if (instalments === 1 || tender.refunds || tender.isMistake) return [tender];
    const step = description.roundSum * shop.minorUnits;
    // The second limit makes sure that each earlier instalment is at least one round sum.
    const count = Math.min(random.whole(1, instalments), Math.floor(tender.amount / step));
    if (count <= 1) return [tender];
    // For an amount of 1050, a step of 100 and 4 instalments, this is 200. Three receipts of 200
    // are followed by one of 450, so the sum stays exact.
    const amount = Math.floor(tender.amount / count / step) * step;
    const earlier = Array.from({ length: count - 1 }, () => ({ ...tender, amount }));
    return [...earlier, { ...tender, amount: tender.amount - amount * earlier.length }];
  }

  function write(tender: Tender, refunded: Draft<"payments"> | undefined): Draft<"payments"> {
    const { order, amount, at, device, cashier, isMistake } = tender;
    // A refund goes back by the method of its payment and draws no random number.
    const method = refunded?.method ?? random.weighted(methods, (one) => description.tenders[one]);
    // Only cash payments are rounded. A refund takes over an amount that already has the rounding
    // taken off.
    const rounding = method === "cash" && !refunded ? cashRoundingFor(amount, brand) : 0;
    // The payment number is raised here, so calls must come in time order for the numbers of a
    // device to follow it.
    const payment = shop.add("payments", at, cashier, {
      storeId: store.id,
      clientPaymentId: random.id(at),
      paymentNumber: ++device.lastIssuedPaymentNumber,
      deviceCode: device.deviceCode,
      deviceId: device.id,
      orderId: order.id,
      customerId: order.customerId,
      customerName: order.customerName,
      type: refunded ? "refund" : "payment",
      method,
      amount: refunded?.amount ?? money(amount - rounding, currencyCode),
      paidAt: iso(at),
      receivedById: cashier.id,
      receivedByName: cashier.name,
      ...(refunded && { refundsPaymentId: refunded.id }),
      ...(rounding > 0 && { cashRounding: money(rounding, currencyCode) }),
      ...(method !== "cash" && { reference: random.digits(6) }),
      ...(fbrStanding && { fbrStanding }),
    });
    // The payment stays, with its number, and is marked as cancelled four minutes later. closeDays
    // leaves it out.
    if (isMistake) {
      shop.change(payment, at + 4 * MINUTE, cashier, {
        cancelledAt: iso(at + 4 * MINUTE),
        cancelledById: cashier.id,
        cancelledByName: cashier.name,
        cancellationReason: description.words.paymentVoided,
      });
    }
    return payment;
  }
}

/** Counts the drawer every evening; now and then somebody forgets. */
export function closeDays(shop: ShopBuilder, { manager }: Staff, storeId: string): void {
  const { random, calendar, description, now, currencyCode } = shop;
  // Twenty round sums: with a round sum of 500 and 100 minor units, 1,000,000.
  const float = description.roundSum * 20 * shop.minorUnits;
  const takings = new Map<string, Payment[]>();
  for (const payment of shop.documents.payments) {
    if (payment.cancelledAt !== undefined) continue;
    // Uses the shop's calendar to find the day, so that the keys match the dates in the loop
    // below.
    const { date } = calendar.dayOf(Date.parse(payment.paidAt));
    const ofDay = takings.get(date);
    if (ofDay) ofDay.push(payment);
    else takings.set(date, [payment]);
  }

  for (const { date, startsAt } of calendar.days) {
    const payments = takings.get(date);
    const closedAt = startsAt + description.hours.closes * HOUR + random.whole(5, 40) * MINUTE;
    // A day without payments has no closing, nor does one whose closing time is still to come.
    // About one in fifty of the rest is forgotten.
    if (!payments || closedAt > now || random.chance(0.02)) continue;

    const lines = buildDayClosingLines(contributionsOf(payments), currencyCode);
    // On about one day in 25 the drawer is one round sum short, and the closing then carries a
    // note.
    const missing = random.chance(0.04) ? description.roundSum * shop.minorUnits : 0;
    const counted = calculateExpectedCash(lines, float) - missing;
    shop.add("day_closings", closedAt, manager, {
      storeId,
      clientDayClosingId: random.id(closedAt),
      businessDate: date,
      openingFloat: money(float, currencyCode),
      lines,
      countedCash: money(Math.max(0, counted), currencyCode),
      closedAt: iso(closedAt),
      closedById: manager.id,
      closedByName: manager.name,
      ...(missing > 0 && { notes: description.words.cashShort }),
    });
  }
}
