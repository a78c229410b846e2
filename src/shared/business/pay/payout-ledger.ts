import { ARTISAN_COLLATOR } from "#shared/business/pay/artisan-pay.ts";
import { netPayCorrections } from "#shared/business/pay/corrections.ts";
import type { EarningsTally } from "#shared/business/pay/earnings-tally.ts";
import type { PaidElsewhereRow, PaidPerson, PayoutRoster } from "#shared/business/pay/payout-roster.ts";
import type { DesignerPayCorrection } from "#shared/collections/designer-pay-correction/designer-pay-correction.schema.ts";
import type { DesignerPayment } from "#shared/collections/designer-payment/designer-payment.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { addMoney, type Money, money, sumMoney } from "#shared/utils/money.ts";

export interface PayoutBalance extends PaidPerson {
  /** Completed spells at this branch, with their corrections. */
  readonly commissionEarned: Money;
  readonly earned: Money;
  /** How many spells since the last payout were priced by hand. */
  readonly setByHand: number;
  readonly paidOut: Money;
  /** Negative when they were paid more than they earned here. */
  readonly owed: Money;
}

/** Every figure is all-time: a payout settles a running balance, not a period. */
export interface PayoutLedger {
  /** Highest `owed` first. With people who have left and are settled, whom `isListed` leaves out. */
  readonly balances: readonly PayoutBalance[];
  /** Without negative balances. */
  readonly totalOwed: Money;
  readonly totalEarned: Money;
  readonly totalPaidOut: Money;
  readonly totalSalaryAccrued: Money;
  readonly artisansOwed: number;
  readonly artisansHere: number;
  readonly paidElsewhere: readonly PaidElsewhereRow[];
  /** Only a newer till can read some people's records. No figure includes them. */
  readonly lacksPeople: boolean;
  /** Those of them who are known here, perhaps from an earlier record. */
  readonly unreadable: readonly User[];
}

interface LedgerInputs extends Partial<Pick<PayoutLedger, "lacksPeople" | "unreadable">> {
  readonly roster: PayoutRoster;
  readonly earnings: EarningsTally;
  /** Cancelled payouts and corrections may be included. */
  readonly payouts: readonly DesignerPayment[];
  readonly corrections: readonly DesignerPayCorrection[];
  readonly currencyCode: CurrencyCode;
}

export const isLivePayout = ({ cancelledAt }: Pick<DesignerPayment, "cancelledAt">): boolean => !cancelledAt;

export function composeLedger({ roster, currencyCode, ...inputs }: LedgerInputs): PayoutLedger {
  const payoutsOf = byPerson(inputs.payouts.filter(isLivePayout));
  const correctionsOf = byPerson(inputs.corrections);

  const balanceFor = (person: PaidPerson) => {
    const { id } = person.user;
    return balanceOf(person, inputs.earnings, correctionsOf(id), payoutsOf(id), currencyCode);
  };
  const earnedBefore = roster.others.map(balanceFor).filter(({ commissionEarned }) => commissionEarned.amount !== 0);
  const balances = [...roster.people.map(balanceFor), ...earnedBefore].sort(
    (a, b) => b.owed.amount - a.owed.amount || byName(a, b),
  );
  const owing = balances.filter(isOwed);
  return {
    balances,
    totalOwed: totalOf(owing, "owed", currencyCode),
    totalEarned: totalOf(balances, "earned", currencyCode),
    totalPaidOut: totalOf(balances, "paidOut", currencyCode),
    totalSalaryAccrued: totalOf(balances, "salaryAccrued", currencyCode),
    artisansOwed: owing.length,
    artisansHere: balances.filter(isHere).length,
    paidElsewhere: [...roster.paidElsewhere].sort(byName),
    lacksPeople: inputs.lacksPeople ?? false,
    unreadable: inputs.unreadable ?? [],
  };
}

export const isOwed = ({ owed }: PayoutBalance): boolean => owed.amount > 0;

/** People who have left are listed until they are settled. */
export const isListed = (balance: PayoutBalance): boolean => isHere(balance) || balance.owed.amount !== 0;

/** Splits `totalOwed` by how people are paid. */
export function unpaidByKind({ balances, totalOwed }: PayoutLedger): { wage: Money; perGarment: Money } {
  const { amount, currencyCode } = totalOwed;
  const wageEarners = balances.filter((balance) => balance.salaried && isOwed(balance));
  const wage = totalOf(wageEarners, "owed", currencyCode);
  return { wage, perGarment: money(amount - wage.amount, currencyCode) };
}

export const calculateEarningsOwed = (earned: Money, paidOut: Money): Money =>
  addMoney(earned, money(-paidOut.amount, paidOut.currencyCode));

function balanceOf(
  person: PaidPerson,
  earnings: EarningsTally,
  corrections: readonly DesignerPayCorrection[],
  payouts: readonly DesignerPayment[],
  currencyCode: CurrencyCode,
): PayoutBalance {
  const corrected = money(netPayCorrections(corrections), currencyCode);
  const commissionEarned = addMoney(earnings.totalOf(person.user.id, currencyCode), corrected);
  const earned = addMoney(commissionEarned, person.salaryAccrued);
  const paidOut = totalOf(payouts, "amount", currencyCode);
  const lastPaidAt = payouts.reduce((latest, { paidAt }) => (paidAt > latest ? paidAt : latest), "");
  return {
    ...person,
    commissionEarned,
    earned,
    setByHand: earnings.countSetByHand(person.user.id, lastPaidAt),
    paidOut,
    owed: calculateEarningsOwed(earned, paidOut),
  };
}

function byPerson<Row extends { readonly designerId: string }>(rows: readonly Row[]): (id: string) => readonly Row[] {
  const groups = groupBy(rows, ({ designerId }) => designerId);
  return (id) => groups.get(id) ?? [];
}

const totalOf = <Field extends string>(
  rows: readonly Readonly<Record<Field, Money>>[],
  field: Field,
  currencyCode: CurrencyCode,
): Money =>
  sumMoney(
    rows.map((row) => row[field]),
    currencyCode,
  );

const isHere = ({ user, isAway }: PaidPerson): boolean => user.active && !isAway;

const byName = (a: PaidElsewhereRow, b: PaidElsewhereRow): number => ARTISAN_COLLATOR.compare(a.user.name, b.user.name);
