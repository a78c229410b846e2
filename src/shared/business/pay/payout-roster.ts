import { earnsPerGarment, stationedAt } from "#shared/business/pay/artisan-pay.ts";
import { type AccrualBasis, accrueSalary, salaryTermsOf } from "#shared/business/pay/salary-accrual.ts";
import { hasWageDaysAt, settlesHere, wagePlacePeriods } from "#shared/business/pay/wage-places.ts";
import { shareAt, splitAccrualByPlace, type WageShare } from "#shared/business/pay/wage-shares.ts";
import type { SalaryAdjustment } from "#shared/collections/salary-adjustment/salary-adjustment.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { WagePlace } from "#shared/collections/wage-place/wage-place.schema.ts";
import { DESIGNER_ROLES, SALARIED_STAFF_ROLES } from "#shared/constants/roles.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { type Money, money } from "#shared/utils/money.ts";

export const PAYOUT_ROLES = [...DESIGNER_ROLES, ...SALARIED_STAFF_ROLES] as const;

export interface PaidElsewhereRow {
  readonly user: User;
  readonly wageShares: readonly WageShare[];
}

export interface PaidPerson extends PaidElsewhereRow {
  /** They now work at another branch, or their wage is paid elsewhere. */
  readonly isAway: boolean;
  /** For the days that this branch's till pays. */
  readonly salaryAccrued: Money;
}

export interface PayoutRoster {
  /** Everybody who has a balance at this branch. */
  readonly people: readonly PaidPerson[];
  /** Salaried people who work here but are not paid from this till. */
  readonly paidElsewhere: readonly PaidElsewhereRow[];
}

export function payoutRosterFor(
  candidates: readonly User[],
  adjustments: readonly SalaryAdjustment[],
  wagePlaces: readonly WagePlace[],
  { storeId, ...basis }: AccrualBasis & { readonly storeId: string },
): PayoutRoster {
  const adjustmentsByDesigner = groupBy(adjustments, ({ designerId }) => designerId);
  const nothing = money(0, basis.currencyCode);
  const people: PaidPerson[] = [];
  const paidElsewhere: PaidElsewhereRow[] = [];
  for (const user of candidates) {
    if (earnsPerGarment(user.compensationModel, user.role)) {
      people.push({ user, isAway: !stationedAt(user, storeId), wageShares: [], salaryAccrued: nothing });
      continue;
    }
    const terms = salaryTermsOf(user);
    if (!terms) continue;

    const periods = wagePlacePeriods(user, wagePlaces);
    const isPaidHere = hasWageDaysAt(periods, storeId, basis.today);
    if (!isPaidHere && !(user.active && stationedAt(user, storeId))) continue;
    const accrual = accrueSalary(terms, adjustmentsByDesigner.get(user.id) ?? [], basis);
    const wageShares = splitAccrualByPlace(accrual, periods, basis);
    if (isPaidHere) {
      const salaryAccrued = shareAt(wageShares, storeId)?.total ?? nothing;
      people.push({ user, isAway: !settlesHere(user, storeId), wageShares, salaryAccrued });
    } else {
      paidElsewhere.push({ user, wageShares });
    }
  }
  return { people, paidElsewhere };
}
