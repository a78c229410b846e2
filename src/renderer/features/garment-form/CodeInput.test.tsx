/*
 * Drives the code box with real DOM events and checks the text it ends up with and whether a key
 * kept its usual effect. Host holds the value in state, so an accepted completion comes back to
 * the box as a prop. typeCode focuses the box before it types, because nothing is suggested
 * without focus.
 */
import { act, useState } from "react";
import { expect, onTestFinished, test } from "vitest";
import { renderComponent, typeInto } from "#ui/components/testing.tsx";
import { CodeInput } from "#ui/features/garment-form/CodeInput.tsx";

function Host() {
  const [value, onChange] = useState("");
  const codes = ["Lotus", "گلدان", "12", "۲۴"];
  return <CodeInput {...{ value, onChange, codes }} aria-label="Code" disabled={false} invalid={false} maxLength={8} />;
}

function typeCode(text: string) {
  const { container, rerender } = renderComponent(<Host />);
  onTestFinished(() => rerender(null));
  const box = container.querySelector("input") as HTMLInputElement;
  act(() => box.focus());
  typeInto(box, text);
  /** Returns whether the key still has its usual effect. */
  function press(key: KeyboardEventInit): boolean {
    const event = new KeyboardEvent("keydown", { ...key, bubbles: true, cancelable: true });
    act(() => void box.dispatchEvent(event));
    return !event.defaultPrevented;
  }
  return { box, press, suggested: () => container.textContent };
}

// Tab and End accept and still do their usual work, while an accepting arrow is cancelled. For
// "گل" the forward arrow is the left one. Typing "۱" finds "12", so digits match across scripts.
test.each([
  ["lo", { key: "Tab" }, "Lotus", true],
  ["lo", { key: "End" }, "Lotus", true],
  ["lo", { key: "ArrowRight" }, "Lotus", false],
  ["lo", { key: "ArrowLeft" }, "lo", true],
  ["lo", { key: "Tab", shiftKey: true }, "lo", true],
  ["lo", { key: "Enter" }, "lo", true],
  ["گل", { key: "ArrowLeft" }, "گلدان", false],
  ["گل", { key: "ArrowRight" }, "گل", true],
  ["rose", { key: "ArrowRight" }, "rose", true],
  ["۱", { key: "Tab" }, "12", true],
  ["۲", { key: "Tab" }, "۲۴", true],
  ["۳", { key: "Tab" }, "۳", true],
])("typing %s and then pressing %j gives %s", (typed, key, value, hasUsualEffect) => {
  const { box, press } = typeCode(typed);
  expect([press(key), box.value]).toEqual([hasUsualEffect, value]);
});

test("a code can be shortened: nothing is suggested after a deletion, until the next letter", () => {
  const { box, press, suggested } = typeCode("Lot");
  expect(suggested()).toBe("Lotus");
  act(() => {
    // The prototype's setter gets past React's tracking of the element's value. A plain assignment
    // would look like no change, and onChange would not run.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")?.set?.call(box, "Lo");
    box.dispatchEvent(new InputEvent("input", { inputType: "deleteContentBackward", bubbles: true }));
  });
  press({ key: "Tab" });
  expect([box.value, suggested()]).toEqual(["Lo", ""]);
  typeInto(box, "Lotu");
  expect(suggested()).toBe("Lotus");
});
