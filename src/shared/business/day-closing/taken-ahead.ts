import type { Payment } from "#shared/collections/payment/payment.schema.ts";

type Numbered = Pick<Payment, "deviceCode" | "paymentNumber">;

/** The payments that bear an earlier day, the day itself and a later one. */
interface AroundDay<P extends Numbered> {
  readonly before: readonly P[];
  readonly on: readonly P[];
  readonly after: readonly P[];
  /** Nothing can have been taken after today, whatever day it bears. */
  readonly isToday: boolean;
}

/**
 * Finds the payments that were taken while a till's clock was ahead. A till counts its payments up, so one with a lower
 * number was taken earlier, whatever day it bears.
 */
export function takenAheadAround<P extends Numbered>({ before, on, after, isToday }: AroundDay<P>) {
  const wasTakenBefore = isOutnumberedBy(before);
  const wasTakenByNight = isOutnumberedBy(on);
  return {
    /** They bear this day, but were in the drawer on an earlier one already. */
    countedHere: on.filter(wasTakenBefore),
    /** They came into the drawer on this day, but bear a later one. */
    countedLater: after.filter((payment) => !wasTakenBefore(payment) && (isToday || wasTakenByNight(payment))),
  };
}

function isOutnumberedBy(payments: readonly Numbered[]): (payment: Numbered) => boolean {
  const highest = new Map<string, number>();
  for (const { deviceCode, paymentNumber } of payments)
    highest.set(deviceCode, Math.max(paymentNumber, highest.get(deviceCode) ?? 0));
  return ({ deviceCode, paymentNumber }) => paymentNumber < (highest.get(deviceCode) ?? 0);
}
