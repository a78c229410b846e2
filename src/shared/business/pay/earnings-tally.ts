import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { type Money, money, sumMoney } from "#shared/utils/money.ts";

/** All that the ledger needs of a completed spell. A till holds one for every spell, so it is kept small. */
export interface EarnedSpell {
  readonly designerId: string;
  readonly commissionAmount: Money;
  readonly endedAt: string | undefined;
  /** Priced at the counter: a one-off rate or an agreed amount. */
  readonly isSetByHand: boolean;
}

/** `undefined` unless the spell was completed at that branch and earned an amount, which may be zero. */
export function earnedAtBranch(spell: DesignerAssignment, storeId: string): EarnedSpell | undefined {
  const { outcome, designerId, commissionAmount, endedAt, rateIsOneOff, compensationModel } = spell;
  if (outcome !== "completed" || spell.storeId !== storeId || !commissionAmount) return undefined;
  return {
    designerId,
    commissionAmount,
    endedAt,
    isSetByHand: rateIsOneOff === true || compensationModel === "agreed",
  };
}

interface Account {
  readonly totals: Map<CurrencyCode, number>;
  readonly setByHand: Set<EarnedSpell>;
}

/** Each artisan's running total, so that a payout does not add up years of spells again. */
export class EarningsTally {
  readonly #spells = new Map<string, EarnedSpell>();
  readonly #accounts = new Map<string, Account>();

  /** Replaces what was counted for this spell before. */
  set(spellId: string, earned: EarnedSpell | undefined): void {
    const before = this.#spells.get(spellId);
    if (before) this.#book(before, -1).setByHand.delete(before);
    if (!earned) {
      this.#spells.delete(spellId);
      return;
    }
    this.#spells.set(spellId, earned);
    const account = this.#book(earned, 1);
    if (earned.isSetByHand) account.setByHand.add(earned);
  }

  /** Throws when the artisan has earned something in another currency. */
  totalOf(designerId: string, currencyCode: CurrencyCode): Money {
    const totals = [...(this.#accounts.get(designerId)?.totals ?? [])].map(([code, amount]) => money(amount, code));
    return sumMoney(
      totals.filter(({ amount }) => amount !== 0),
      currencyCode,
    );
  }

  countSetByHand(designerId: string, endedAfter: string): number {
    const spells = [...(this.#accounts.get(designerId)?.setByHand ?? [])];
    return spells.filter(({ endedAt }) => !endedAt || endedAt > endedAfter).length;
  }

  #book({ designerId, commissionAmount: { amount, currencyCode } }: EarnedSpell, sign: 1 | -1): Account {
    const account: Account = this.#accounts.get(designerId) ?? { totals: new Map(), setByHand: new Set() };
    this.#accounts.set(designerId, account);
    account.totals.set(currencyCode, (account.totals.get(currencyCode) ?? 0) + sign * amount);
    return account;
  }
}
