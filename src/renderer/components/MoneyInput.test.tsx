/*
 * Runs `MoneyInput` through typing, blur, outside changes and unmounting. Most tests use a small
 * form that owns the amount, so a change makes the full round: typed text is reported, stored, and
 * handed back as `value`. The form's output shows both the stored amount and whether any box
 * blocks the form. The other tests rerender a bare `MoneyInput` with new props, which plays the
 * part of a form whose data changes from elsewhere.
 */
import { act, useState } from "react";
import { expect, it } from "vitest";
import { MoneyRefusalScope, useMoneyRefusals } from "#ui/components/money-refusals.tsx";
import { MoneyInput } from "#ui/components/MoneyInput.tsx";
import { renderComponent, typeInto } from "#ui/components/testing.tsx";

function Form({ fields }: { fields: readonly string[] }) {
  const refusals = useMoneyRefusals();
  // In minor units, so 1250 is 12.50 USD. All the fields share this one amount, while each has its
  // own typed text.
  const [amount, setAmount] = useState<number | undefined>(1250);
  return (
    <MoneyRefusalScope refusals={refusals}>
      {fields.map((name) => (
        <MoneyInput key={name} label={name} currencyCode="USD" value={amount} onChange={setAmount} />
      ))}
      <button onClick={() => setAmount(undefined)}>no amount</button>
      <button onClick={() => setAmount(700)}>seven dollars</button>
      <output>
        {amount ?? "none"} {refusals.anyRefused ? "blocked" : "free"}
      </output>
    </MoneyRefusalScope>
  );
}

/**
 * The name goes into the selector unquoted, so it must be a plain word such as "cash".
 */
const boxOf = (container: Element, name: string) =>
  container.querySelector<HTMLInputElement>(`input[aria-label=${name}]`) as HTMLInputElement;

it("blocks its form while the text is not an amount, and shows why on blur", () => {
  const { container } = renderComponent(<Form fields={["cash"]} />);
  const box = boxOf(container, "cash");
  const state = () => container.querySelector("output")?.textContent;
  const message = () => container.querySelector("[role=alert]")?.textContent;

  act(() => box.focus());
  typeInto(box, "12.505");
  // Refused text clears the form's amount at once, so the old 1250 cannot be submitted, but no
  // message interrupts the typing.
  expect([state(), message()]).toEqual(["none blocked", undefined]);
  act(() => box.blur());
  expect([box.value, message()]).toEqual(["12.505", "Use at most 2 digits after the point"]);
  // The message must also be tied to the box by its id, or a screen reader would not connect the
  // two.
  expect(document.getElementById(box.getAttribute("aria-describedby") ?? "")?.textContent).toBe(message());

  act(() => box.focus());
  typeInto(box, "12.5");
  // "12.5" is stored as 1250 while the text stays as typed. Padding it to "12.50" before the blur
  // would move the text under the typist's hands.
  expect([state(), message(), box.value]).toEqual(["1250 free", undefined, "12.5"]);
  act(() => box.blur());
  expect(box.value).toBe("12.50");
});

it("replaces its text only when the form sets an amount", () => {
  const { container } = renderComponent(<Form fields={["cash"]} />);
  const box = boxOf(container, "cash");
  act(() => box.focus());
  const buttons = container.querySelectorAll("button");
  typeInto(box, "1,000");
  act(() => box.blur());
  // Setting no amount must not wipe the text: the form also holds no amount while a text is
  // refused. Setting 700 below does replace it, and lifts the block.
  act(() => buttons[0]?.click());
  expect(box.value).toBe("1,000");
  act(() => buttons[1]?.click());
  expect(box.value).toBe("7.00");
  expect(container.querySelector("output")?.textContent).toBe("700 free");
});

it("shows the amount that the form sets while it has the focus, until somebody types", () => {
  const { container } = renderComponent(<Form fields={["cash"]} />);
  const box = boxOf(container, "cash");
  const [none, seven] = container.querySelectorAll("button");
  act(() => box.focus());
  act(() => seven?.click());
  expect(box.value).toBe("7.00");
  // From here the text belongs to the typist, so clearing the form's amount leaves "7.5" standing.
  typeInto(box, "7.5");
  act(() => none?.click());
  expect(box.value).toBe("7.5");
});

it("shows the unreadable text that its form keeps, also when that changes elsewhere", () => {
  const field = (unread?: string) => (
    <MoneyInput label="cash" currencyCode="USD" value={undefined} unread={unread} onChange={() => {}} />
  );
  const { container, rerender } = renderComponent(field("10%"));
  const box = boxOf(container, "cash");
  // `value` is undefined throughout, so `unread` alone decides the text and the invalid state.
  const texts = [undefined, "5 or 6"].map((unread) => {
    rerender(field(unread));
    return [box.value, box.ariaInvalid ?? box.getAttribute("aria-invalid")];
  });
  expect(texts).toEqual([
    ["", "false"],
    ["5 or 6", "true"],
  ]);
});

it("stops blocking its form when it unmounts", () => {
  const { container, rerender } = renderComponent(<Form fields={["cash", "card"]} />);
  typeInto(boxOf(container, "cash"), "x");
  typeInto(boxOf(container, "card"), "-5");
  // Both boxes were refused. Removing one must not lift the block that the other still holds; only
  // removing both frees the form.
  rerender(<Form fields={["card"]} />);
  expect(container.querySelector("output")?.textContent).toContain("blocked");
  rerender(<Form fields={[]} />);
  expect(container.querySelector("output")?.textContent).toContain("free");
});

it.each(["PKR", "USD"] as const)("typing replaces an amount in %s that arrives after the focus", (currencyCode) => {
  const field = (value?: number) => (
    <MoneyInput autoFocus label="Refund" currencyCode={currencyCode} value={value} onChange={() => {}} />
  );
  const { container, rerender } = renderComponent(field());
  const box = container.querySelector("input") as HTMLInputElement;
  // The selected part of the text. When it is the whole text, the next key replaces the amount.
  const selected = () => box.value.slice(box.selectionStart ?? 0, box.selectionEnd ?? 0);
  rerender(field(480_000));
  // The same 480,000 minor units are whole rupees in PKR but 4,800 dollars in USD.
  expect(selected()).toBe(currencyCode === "PKR" ? "480,000" : "4800.00");
  typeInto(box, "5");
  rerender(field(5));
  // Once somebody has typed, an arriving value must not select the text again, or the next digit
  // would overwrite the first.
  expect(selected()).toBe("");
});

it("goes on with a half-typed amount after a look at another window", () => {
  const { container } = renderComponent(<Form fields={["cash"]} />);
  const box = boxOf(container, "cash");
  act(() => box.focus());
  typeInto(box, "45.");
  // The box keeps the focus in its own document.
  for (const type of ["focusout", "focusin"])
    act(() => void box.dispatchEvent(new FocusEvent(type, { bubbles: true })));
  // The caret is still behind the point and nothing is selected, so the next digit continues the
  // amount.
  expect([box.value, box.selectionStart]).toEqual(["45.", 3]);
});
