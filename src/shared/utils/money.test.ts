import { expect, test } from "vitest";
import { addMoney, money, sumMoney } from "#shared/utils/money.ts";

test("sums refuse mixed currencies", () => {
  expect(addMoney(money(10, "USD"), money(5, "USD"))).toEqual({ amount: 15, currencyCode: "USD" });
  expect(sumMoney([], "IRT")).toEqual({ amount: 0, currencyCode: "IRT" });
  expect(() => sumMoney([money(1, "USD"), money(1, "AED")], "USD")).toThrow(
    expect.objectContaining({ code: "CURRENCY_MISMATCH" }),
  );
});
