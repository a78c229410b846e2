import {
  calculateEarningsOwed,
  isListed,
  isLivePayout,
  type PayoutBalance,
} from "#shared/business/pay/payout-ledger.ts";
import type { DesignerPayment } from "#shared/collections/designer-payment/designer-payment.schema.ts";
import type { PaymentMethod } from "#shared/constants/payments.ts";
import { appError, fieldRefusal } from "#shared/errors.ts";
import { cancelDesignerPaymentSchema, createDesignerPaymentSchema } from "#shared/inputs/designer-pay.ts";
import { type BusinessDate, businessDateInZone, businessDateRangeInZone } from "#shared/utils/business-date.ts";
import { money, sumMoney } from "#shared/utils/money.ts";
import { storeTradingZone, type TradingZone } from "#shared/utils/trading-zone.ts";
import { isWholeAndPositive } from "#shared/utils/whole-numbers.ts";
import { notOnTill, requireBrand, requireCapability, type Acting } from "#ui/db/acting.ts";
import { createdBy, patchWithAudit } from "#ui/db/audit.ts";
import { checkedInput } from "#ui/db/checked-input.ts";
import { reserveDeviceNumber } from "#ui/db/device-numbers.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import { type LedgerScope, readLedgerOnce } from "#ui/db/pay/ledger.ts";
import { amountText, cancelledBy } from "#ui/db/pay/write-helpers.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export interface PayoutInput {
  /** The same for every attempt at one payout. */
  readonly clientDesignerPaymentId: string;
  readonly designerId: string;
  /** In minor units. */
  readonly amount: number;
  readonly method: PaymentMethod;
  /** The day on which the money changed hands, when that is not today. */
  readonly paidOn?: BusinessDate | undefined;
  readonly notes?: string | undefined;
}

/** Pays no more than the ledger owes at this moment. A retry with the same client id returns the first document. */
export async function recordPayout(
  database: TillDatabase,
  input: PayoutInput,
  context: Acting,
): Promise<DesignerPayment> {
  requireCapability(context, "designer_payment.record", "Paying an artisan");
  const { actor, brandId, storeId, deviceId, currencyCode } = context;
  const { clientDesignerPaymentId } = input;
  const [found, store] = await Promise.all([database.brands.get(brandId), database.stores.get(storeId)]);
  const brand = requireBrand(found, brandId);
  const zone = storeTradingZone(brand, store ?? {});
  const now = nowAsDateString();
  const today = businessDateInZone(now, zone);
  const [written, balance] = await Promise.all([
    database.designer_payments.findOne({ selector: { clientDesignerPaymentId } }).exec(),
    readBalance(database, input.designerId, { ...context, calendarSystem: brand.calendarSystem, today }),
  ]);
  if (written) return written;
  refusePayout(input, balance, today);
  refuseOwnPayout(context, balance.user.id, "Nobody records a payout to themselves. Ask a manager.");

  const { paidOn, ...typed } = input;
  const paidAt = resolvePaidAt(paidOn, zone, now);
  const amount = money(input.amount, currencyCode);
  const { number, deviceCode } = await reserveDeviceNumber(database, deviceId, "lastIssuedDesignerPayoutNumber", actor);
  const { notes, ...checked } = checkedInput(createDesignerPaymentSchema, {
    ...typed,
    brandId,
    storeId,
    deviceId: deviceId ?? "",
    amount,
    paidAt,
  });
  const payout = {
    ...createdBy(actor, now),
    ...checked,
    payoutNumber: number,
    deviceCode,
    designerName: balance.user.name,
    paidAt,
    paidById: actor.userId,
    paidByName: actor.name,
    ...(notes && { notes }),
  };
  return database.write(["designer_payments"], function* ({ designer_payments: payouts }) {
    // They may have been paid since the ledger was read.
    const { designerId } = input;
    const earlier = yield* payouts.find({
      selector: { brandId, designerId, storeId },
      index: ["brandId", "designerId", "paidAt"],
    });
    const same = earlier.find((row) => row.clientDesignerPaymentId === clientDesignerPaymentId);
    if (same) return same;
    refusePayout(input, withPayouts(balance, earlier), today);
    return yield* payouts.insert(payout);
  });
}

/** The amount is owed again. The row stays, and is listed as voided. */
export async function voidPayout(database: TillDatabase, id: string, reason: string, context: Acting): Promise<void> {
  requireCapability(context, "designer_payment.void", "Voiding a payout");
  await database.write(["designer_payments"], function* ({ designer_payments: payouts }) {
    const payout = yield* payouts.get(id);
    if (!payout) throw notOnTill("That payout", "designer_payments", id);
    refuseOwnPayout(context, payout.designerId, "Nobody voids a payout to themselves. Ask a manager.");
    if (!isLivePayout(payout)) throw fieldRefusal("cancelledAt", "frozen", "That payout has already been voided.");
    const input = checkedInput(cancelDesignerPaymentSchema, { id, expectedVersion: payout.version, reason });
    yield* patchWithAudit(payouts, id, cancelledBy(context.actor, input.reason), context.actor);
  });
}

async function readBalance(database: TillDatabase, designerId: string, scope: LedgerScope) {
  const ledger = await readLedgerOnce(database, scope);
  if (!ledger) {
    const message = "This terminal has not yet received all work and payouts, so what is owed cannot be stated.";
    throw fieldRefusal("storeId", "ledger_not_received", message);
  }
  if (ledger.unreadable.some(({ id }) => id === designerId)) {
    const message =
      "Only a newer version of this terminal can read this person's record, so what they are owed cannot be stated.";
    throw fieldRefusal("designerId", "unreadable", message);
  }
  return ledger.balances.filter(isListed).find(({ user }) => user.id === designerId);
}

function refusePayout(
  { designerId, amount, paidOn }: PayoutInput,
  balance: PayoutBalance | undefined,
  today: BusinessDate,
): asserts balance {
  if (paidOn && paidOn > today) throw fieldRefusal("paidAt", "max", "A payout cannot be dated in the future.");
  if (!balance) {
    throw appError(
      "RECORD_NOT_FOUND",
      "That artisan has nothing payable at this branch — they are not stationed here, or their wage is paid at another branch or by head office, or they have left and their balance is already settled.",
      { collection: "users", id: designerId },
    );
  }
  if (!isWholeAndPositive(amount)) throw fieldRefusal("amount", "positive", "A payout needs a whole, positive amount.");

  const { owed, commissionEarned, salaryAccrued } = balance;
  if (amount <= owed.amount) return;
  const wages = salaryAccrued.amount === 0 ? "" : ` and ${amountText(salaryAccrued)} in accrued wages`;
  const asked = amountText(money(amount, owed.currencyCode));
  const message = `This artisan is owed ${amountText(owed)} — ${amountText(commissionEarned)} for work at this branch${wages} — so a payout of ${asked} is more than they have earned.`;
  throw fieldRefusal("amount", "max", message);
}

/** The balance after `payouts`: all that the branch has ever paid to this person. */
function withPayouts(balance: PayoutBalance, payouts: readonly DesignerPayment[]): PayoutBalance {
  const { earned } = balance;
  const amounts = payouts.filter(isLivePayout).map(({ amount }) => amount);
  return { ...balance, owed: calculateEarningsOwed(earned, sumMoney(amounts, earned.currencyCode)) };
}

function refuseOwnPayout({ actor }: Acting, designerId: string, message: string): void {
  if (designerId === actor.userId) throw fieldRefusal("designerId", "salary-not-for-self", message);
}

/**
 * Today's payouts keep their real time, and so their order. A payout for an earlier day is dated at that day's start.
 */
const resolvePaidAt = (paidOn: BusinessDate | undefined, zone: TradingZone, now: string): string =>
  !paidOn || paidOn === businessDateInZone(now, zone) ? now : businessDateRangeInZone(paidOn, zone).from;
