import { act, useState } from "react";
import { expect, onTestFinished, test } from "vitest";
import { renderComponent, typeInto } from "#ui/components/testing.tsx";
import { useScannedTickets } from "#ui/shortcuts/useScannedTickets.ts";

function Box() {
  const [text, setText] = useState("");
  useScannedTickets();
  return (
    <>
      <input value={text} onChange={(event) => setText(event.currentTarget.value)} />
      <output>{text}</output>
    </>
  );
}

const codeOf = (key: string) => {
  if (key === "-") return "Minus";
  return /\d/.test(key) ? `Digit${key}` : `Key${key}`;
};

test.each([
  ["a ticket with a Persian layout", "T3-0046", "ف3-0046", 5, "T3-0046"],
  ["a garment's ticket with an Urdu layout", "AB1-46-2", "آب1-46-2", 5, "AB1-46-2"],
  ["a ticket with an English layout", "T3-0046", "t3-0046", 5, "t3-0046"],
  ["a barcode", "8901234567894", "۸۹۰۱۲۳۴۵۶۷۸۹۴", 5, "۸۹۰۱۲۳۴۵۶۷۸۹۴"],
  ["a person's text", "AHG-12", "شال-12", 100, "شال-12"],
])("%s reads as meant", (_, keys, typed, gap, expected) => {
  const { container, rerender } = renderComponent(<Box />);
  onTestFinished(() => rerender(null));
  const box = container.querySelector("input") as HTMLInputElement;
  for (const [at, key] of keys.split("").entries()) {
    const press = new KeyboardEvent("keydown", { code: codeOf(key), key: typed[at] ?? "", bubbles: true });
    Object.defineProperty(press, "timeStamp", { value: 1000 + at * gap });
    act(() => void box.dispatchEvent(press));
    typeInto(box, box.value + (typed[at] ?? ""));
  }
  expect(container.querySelector("output")?.textContent).toBe(expected);
});
