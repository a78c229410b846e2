import { earnsPerGarment, stationedAt } from "#shared/business/pay/artisan-pay.ts";
import { type AccrualBasis, accrueSalary, salaryTermsOf } from "#shared/business/pay/salary-accrual.ts";
import { hasWageDaysAt, settlesHere, wagePlacePeriods } from "#shared/business/pay/wage-places.ts";
import { shareAt, splitAccrualByPlace, type WageShare } from "#shared/business/pay/wage-shares.ts";
import type { SalaryAdjustment } from "#shared/collections/salary-adjustment/salary-adjustment.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { WagePlace } from "#shared/collections/wage-place/wage-place.schema.ts";
import { isDesignerRole, isSalariedStaffRole } from "#shared/constants/roles.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { type Money, money } from "#shared/utils/money.ts";

export interface PaidElsewhereRow {
  readonly user: User;
  readonly wageShares: readonly WageShare[];
}

export interface PaidPerson extends PaidElsewhereRow {
  /** They now work at another branch, or are paid elsewhere or not at all. */
  readonly isAway: boolean;
  readonly salaried: boolean;
  /** For the days that this branch's till pays. */
  readonly salaryAccrued: Money;
}

export interface PayoutRoster {
  /** Everybody who has a balance at this branch. */
  readonly people: readonly PaidPerson[];
  /** Everybody else. They have a balance only for work that they did here in an earlier role. */
  readonly others: readonly PaidPerson[];
  /** Salaried people who work here but are not paid from this till. */
  readonly paidElsewhere: readonly PaidElsewhereRow[];
}

export function payoutRosterFor(
  users: readonly User[],
  adjustments: readonly SalaryAdjustment[],
  wagePlaces: readonly WagePlace[],
  { storeId, ...basis }: AccrualBasis & { readonly storeId: string },
): PayoutRoster {
  const adjustmentsByDesigner = groupBy(adjustments, ({ designerId }) => designerId);
  const nothing = money(0, basis.currencyCode);
  const people: PaidPerson[] = [];
  const paidElsewhere: PaidElsewhereRow[] = [];
  for (const user of users.filter(({ role }) => isDesignerRole(role) || isSalariedStaffRole(role))) {
    const terms = salaryTermsOf(user);
    if (earnsPerGarment(user.compensationModel, user.role)) {
      const isAway = !stationedAt(user, storeId);
      people.push({ user, isAway, salaried: terms !== undefined, wageShares: [], salaryAccrued: nothing });
      continue;
    }
    if (!terms) continue;

    const periods = wagePlacePeriods(user, wagePlaces);
    const isPaidHere = hasWageDaysAt(periods, storeId, basis.today);
    if (!isPaidHere && !(user.active && stationedAt(user, storeId))) continue;
    const accrual = accrueSalary(terms, adjustmentsByDesigner.get(user.id) ?? [], basis);
    const wageShares = splitAccrualByPlace(accrual, periods, basis);
    if (isPaidHere) {
      const salaryAccrued = shareAt(wageShares, storeId)?.total ?? nothing;
      people.push({ user, isAway: !settlesHere(user, storeId), salaried: true, wageShares, salaryAccrued });
    } else {
      paidElsewhere.push({ user, wageShares });
    }
  }
  const listed = new Set(people.map(({ user }) => user.id));
  const others = users
    .filter(({ id }) => !listed.has(id))
    .map((user) => ({ user, isAway: true, salaried: false, wageShares: [], salaryAccrued: nothing }));
  return { people, others, paidElsewhere };
}
