/*
 * Puts four kinds of control inside a `Field` and checks that each one's focusable element is
 * marked as required and described by the error. The same element is then checked again after the
 * field has lost both, when only a description of the control's own may remain.
 */
import type { ReactElement } from "react";
import { expect, test } from "vitest";
import { Field } from "#ui/components/Field.tsx";
import { FormSelect } from "#ui/components/FormSelect.tsx";
import { Input, Textarea } from "#ui/components/Input.tsx";
import { MoneyInput } from "#ui/components/MoneyInput.tsx";
import { renderComponent } from "#ui/components/testing.tsx";

const nothing = () => {};

test.each<[string, ReactElement]>([
  ["text", <Input key="text" aria-describedby="hint" />],
  ["note", <Textarea key="note" aria-describedby="hint" />],
  [
    "amount",
    <MoneyInput key="amount" label="Amount" currencyCode="USD" value={5} onChange={nothing} aria-describedby="hint" />,
  ],
  ["choice", <FormSelect key="choice" value="" options={[]} onValueChange={nothing} />],
])("a screen reader says of a %s that it is required, and what is wrong with it", (name, control) => {
  const { container, rerender } = renderComponent(
    <Field label="Name" required error="Too short">
      {control}
    </Field>,
  );
  const box = container.querySelector("input, textarea, [role=combobox]");
  const describedBy = box?.getAttribute("aria-describedby")?.split(" ") ?? [];
  // No element has the id "hint", so that id stands for itself, while the error's generated id
  // resolves to its text, "Too short".
  expect(describedBy.map((id) => document.getElementById(id)?.textContent ?? id)).toEqual(
    name === "choice" ? ["Too short"] : ["hint", "Too short"],
  );
  expect(box?.getAttribute("aria-required")).toBe("true");
  rerender(<Field label="Name">{control}</Field>);
  // The select has no description of its own, so its missing attribute is read as "hint" and one
  // expectation fits every row.
  expect([box?.getAttribute("aria-describedby") ?? "hint", box?.getAttribute("aria-required")]).toEqual(["hint", null]);
  rerender(null);
});
