import { expect, test } from "vitest";
import { money } from "#shared/utils/money.ts";
import { priceProblem, type RefundDetails } from "#ui/screens/returns/unlinked-form.ts";

test.each([
  [500_000, undefined],
  [500_001, "too_large"],
])("the total of %d pieces at two million each is checked against the limit: %s", (quantity, problem) => {
  const details = { piece: { price: money(2e6, "IRT") }, unitPrice: 2e6, quantity } as RefundDetails;
  expect(priceProblem(details)).toBe(problem);
});
