import { expect, test } from "vitest";
import { MAX_MONEY_AMOUNT } from "#shared/constants/field-limits.ts";
import { MoneyInput } from "#ui/components/MoneyInput.tsx";
import { renderComponent, typeInto } from "#ui/components/testing.tsx";

test.each([
  [MAX_MONEY_AMOUNT, "false"],
  [MAX_MONEY_AMOUNT + 1, "true"],
])("an amount is marked only when it is too large to store: %i", (value, isMarked) => {
  const { container } = renderComponent(
    <MoneyInput label="Cash" currencyCode="PKR" value={value} onChange={() => {}} />,
  );
  expect(container.querySelector("input")?.getAttribute("aria-invalid")).toBe(isMarked);
});

test.each(["PKR", "USD"] as const)("typing replaces an amount in %s that arrives after the focus", (currencyCode) => {
  const field = (value?: number) => (
    <MoneyInput autoFocus label="Refund" currencyCode={currencyCode} value={value} onChange={() => {}} />
  );
  const { container, rerender } = renderComponent(field());
  const box = container.querySelector("input") as HTMLInputElement;
  const selected = () => box.value.slice(box.selectionStart ?? 0, box.selectionEnd ?? 0);
  rerender(field(480_000));
  expect(selected()).toBe(currencyCode === "PKR" ? "480,000" : "4800.00");
  typeInto(box, "5");
  rerender(field(5));
  expect(selected()).toBe("");
});
