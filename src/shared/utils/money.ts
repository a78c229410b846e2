import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { MAX_MONEY_AMOUNT } from "#shared/constants/field-limits.ts";
import { appError } from "#shared/errors.ts";

/** An amount in whole minor units of its currency. */
export interface Money {
  readonly amount: number;
  readonly currencyCode: CurrencyCode;
}

export const money = (amount: number, currencyCode: CurrencyCode): Money => ({ amount, currencyCode });

/** Minor units are whole in every currency. */
export const isValidAmount = (value: Money): boolean => Number.isInteger(value.amount);

/** Whether an amount is too large to store. Values within their own limits can still multiply or add up to one. */
export const exceedsMoneyLimit = (amount: number): boolean => amount > MAX_MONEY_AMOUNT;

export const addMoney = (a: Money, b: Money): Money => sumMoney([a, b], a.currencyCode);

export function sumMoney(values: readonly Money[], currencyCode: CurrencyCode): Money {
  let amount = 0;
  for (const value of values) {
    if (value.currencyCode !== currencyCode) {
      throw appError("CURRENCY_MISMATCH", `${value.currencyCode} cannot be added to ${currencyCode}.`);
    }
    amount += value.amount;
  }
  return money(amount, currencyCode);
}
