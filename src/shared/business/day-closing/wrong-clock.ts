import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import { isAfter } from "#shared/utils/instants.ts";

type Numbered = Pick<Payment, "deviceCode" | "paymentNumber" | "paidAt">;

/** The payments that bear an earlier day, the day itself and a later one. */
interface AroundDay<P extends Numbered> {
  readonly before: readonly P[];
  readonly on: readonly P[];
  readonly after: readonly P[];
  /** Nothing can have been taken after today, whatever day it bears. */
  readonly isToday: boolean;
}

/**
 * Finds the payments that bear another day than the one on which they were taken, because a till's clock was wrong. A till
 * counts its payments up, so their numbers tell in which order they were taken, whatever day they bear.
 */
export function takenByWrongClock<P extends Numbered>({ before, on, after, isToday }: AroundDay<P>) {
  const [latestBefore, latestOn] = [latestNumbers(before), latestNumbers(on)];
  const wasTakenBefore = (payment: P) => payment.paymentNumber < (latestBefore.get(payment.deviceCode) ?? 0);
  const wasTakenByNight = (payment: P) => isToday || payment.paymentNumber < (latestOn.get(payment.deviceCode) ?? 0);
  const own = on.filter((payment) => !wasTakenBefore(payment));
  const later = after.filter((payment) => !wasTakenBefore(payment));
  const followsOneOf = (payments: readonly P[]) => (payment: P) =>
    payments.some((one) => one.deviceCode === payment.deviceCode && one.paymentNumber < payment.paymentNumber);
  return {
    /** They came into the drawer on this day, and count on another. */
    inDrawer: [...later.filter(wasTakenByNight), ...before.filter(followsOneOf(own))],
    /** They count on this day, and came into the drawer on another. */
    inFigures: [
      ...on.filter(wasTakenBefore),
      ...own.filter(followsOneOf(later.filter((payment) => !wasTakenByNight(payment)))),
    ],
  };
}

/** The highest number of each till, without those that bear an earlier time than the one before: the clock was behind. */
function latestNumbers(payments: readonly Numbered[]): ReadonlyMap<string, number> {
  const latest = new Map<string, Numbered>();
  for (const payment of payments.toSorted((a, b) => a.paymentNumber - b.paymentNumber)) {
    const previous = latest.get(payment.deviceCode);
    if (!previous || !isAfter(previous.paidAt, payment.paidAt)) latest.set(payment.deviceCode, payment);
  }
  return new Map([...latest].map(([deviceCode, { paymentNumber }]) => [deviceCode, paymentNumber]));
}
