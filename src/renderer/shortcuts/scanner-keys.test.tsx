import { act, useState } from "react";
import { expect, onTestFinished, test } from "vitest";
import { renderComponent, typeInto } from "#ui/components/testing.tsx";
import { useScannerKeys } from "#ui/shortcuts/useScannerKeys.ts";

function Box() {
  const [text, setText] = useState("");
  useScannerKeys();
  return (
    <>
      <input value={text} onChange={(event) => setText(event.currentTarget.value)} />
      <output>{text}</output>
    </>
  );
}

function Controls() {
  useScannerKeys();
  return (
    <>
      <button type="button">Pay</button>
      <input inputMode="numeric" />
      <input type="search" />
      <form data-no-codes>
        <input defaultValue="Sara" />
      </form>
    </>
  );
}

const codeOf = (key: string) => {
  if (key === "-") return "Minus";
  return /\d/.test(key) ? `Digit${key}` : `Key${key}`;
};

function pressKey(target: Element, key: string, timeStamp: number): KeyboardEvent {
  const code = key === "Enter" ? key : codeOf(key);
  const press = new KeyboardEvent("keydown", { key, code, bubbles: true, cancelable: true, composed: true });
  Object.defineProperty(press, "timeStamp", { value: timeStamp });
  act(() => void target.dispatchEvent(press));
  return press;
}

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

test.each([
  ["a barcode on a button", "6260000000019", "button", 5, true],
  ["an American barcode on a button", "036000291452", "button", 5, true],
  ["a ticket on a button", "T3-0046", "button", 5, true],
  ["a barcode in a box for a number", "6260000000019", "[inputmode]", 5, true],
  ["a barcode in a text box", "6260000000019", "[type=search]", 5, false],
  ["a barcode in a name", "6260000000019", "form input", 5, true],
  ["a ticket in a name", "T3-0046", "form input", 5, true],
  ["a phone number typed by hand", "6260000000019", "form input", 100, false],
  ["a number that is no barcode", "12500000", "[inputmode]", 5, false],
  ["digits typed by hand", "6260000000019", "button", 100, false],
])(
  "only the Enter that ends a scan is ignored, and not in a box for codes: %s",
  (_, keys, selector, gap, isIgnored) => {
    const { container, rerender } = renderComponent(<Controls />);
    onTestFinished(() => rerender(null));
    const target = container.querySelector(selector) as HTMLElement;
    for (const [at, key] of keys.split("").entries()) pressKey(target, key, 1000 + at * gap);
    expect(pressKey(target, "Enter", 1000 + keys.length * gap).defaultPrevented).toBe(isIgnored);
  },
);

test("a phone number typed right after Ctrl+A is no ticket, so that Enter picks the customer found by it", () => {
  const { container, rerender } = renderComponent(<Controls />);
  onTestFinished(() => rerender(null));
  const search = container.querySelector("[type=search]") as HTMLElement;
  const selectAll = new KeyboardEvent("keydown", { key: "a", code: "KeyA", ctrlKey: true, bubbles: true });
  Object.defineProperty(selectAll, "timeStamp", { value: 1000 });
  act(() => void search.dispatchEvent(selectAll));
  for (const [at, key] of "0321-5148290".split("").entries()) pressKey(search, key, 1005 + at * 5);
  const row = container.querySelector("button") as HTMLElement;
  expect(pressKey(row, "Enter", 1070).defaultPrevented).toBe(false);
});

test("a dialog that takes the focus in the middle of a scan does not take the last digits for a length", () => {
  const { container, rerender } = renderComponent(<Controls />);
  onTestFinished(() => rerender(null));
  const [search, length] = ["[type=search]", "[inputmode]"].map((one) => container.querySelector(one)) as [
    HTMLInputElement,
    HTMLInputElement,
  ];
  for (const [at, key] of "6260000000019".split("").entries()) {
    const box = at < 11 ? search : length;
    pressKey(box, key, 1000 + at * 5);
    typeInto(box, box.value + key);
  }
  expect(pressKey(length, "Enter", 1065).defaultPrevented).toBe(true);
  expect([search.value, length.value]).toEqual(["62600000000", ""]);
});

test("a barcode scanned into a size of the pattern builder, which has a shadow root, leaves the size alone", () => {
  const { container, rerender } = renderComponent(<Controls />);
  onTestFinished(() => rerender(null));
  const scope = container.appendChild(document.createElement("div")).attachShadow({ mode: "open" });
  const size = Object.assign(document.createElement("input"), { type: "number", value: "560" });
  scope.append(size);
  for (const [at, key] of "6260000000019".split("").entries()) {
    pressKey(size, key, 1000 + at * 5);
    size.value += key;
  }
  expect([pressKey(size, "Enter", 1065).defaultPrevented, size.value]).toEqual([true, "560"]);
});
