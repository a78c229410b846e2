import { expect, test } from "vitest";
import { MAX_MONEY_AMOUNT } from "#shared/constants/field-limits.ts";
import { MoneyInput } from "#ui/components/MoneyInput.tsx";
import { renderComponent } from "#ui/components/testing.tsx";

test.each([
  [MAX_MONEY_AMOUNT, "false"],
  [MAX_MONEY_AMOUNT + 1, "true"],
])("an amount is marked only when it is too large to store: %i", (value, isMarked) => {
  const { container } = renderComponent(
    <MoneyInput label="Cash" currencyCode="PKR" value={value} onChange={() => {}} />,
  );
  expect(container.querySelector("input")?.getAttribute("aria-invalid")).toBe(isMarked);
});
