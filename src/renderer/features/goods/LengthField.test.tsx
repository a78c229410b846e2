import { act, useState } from "react";
import { expect, test } from "vitest";
import { renderComponent, typeInto } from "#ui/components/testing.tsx";
import { LengthField } from "#ui/features/goods/LengthField.tsx";

function Sample() {
  const [value, setValue] = useState("");
  return (
    <LengthField
      id="length"
      unit="m"
      precision={1}
      invalid={false}
      keypad
      quick={[2]}
      value={value}
      onChange={setValue}
    />
  );
}

test("a key of the keypad after a quick length begins a new number, and after typing goes on", () => {
  const { container } = renderComponent(<Sample />);
  const box = container.querySelector("input") as HTMLInputElement;
  const press = (name: string) =>
    act(() => [...container.querySelectorAll("button")].find(({ textContent }) => textContent === name)?.click());
  press("2 m");
  press("3");
  expect(box.value).toBe("3");
  press("2 m");
  typeInto(box, "12");
  press("3");
  expect(box.value).toBe("123");
});

test("a length in Persian digits is written as the sizes beside it once the box is left", () => {
  const { container } = renderComponent(<Sample />);
  const box = container.querySelector("input") as HTMLInputElement;
  act(() => box.focus());
  typeInto(box, "۷٫۵");
  expect(box.value).toBe("۷٫۵");
  act(() => box.blur());
  expect(box.value).toBe("7.5");
});
