import { act, useRef } from "react";
import { expect, test, vi } from "vitest";
import { FilterSearch } from "#ui/components/FilterSearch.tsx";
import { FormSelect } from "#ui/components/FormSelect.tsx";
import { renderComponent } from "#ui/components/testing.tsx";
import { useScansFromAnywhere } from "#ui/hooks/useScansFromAnywhere.ts";

const SIZES = ["15", "16"].map((size) => ({ value: size, label: size }));

function Form({ onChoose }: { readonly onChoose: (size: string) => void }) {
  const box = useRef<HTMLInputElement>(null);
  useScansFromAnywhere(box);
  return (
    <>
      <input ref={box} type="search" />
      <FormSelect aria-label="Collar" value="15" options={SIZES} onValueChange={onChoose} />
    </>
  );
}

test("a code scanned after a choice from a list goes to the scan box, and leaves the choice", async () => {
  const choose = vi.fn<(size: string) => void>();
  const { container, rerender } = renderComponent(<Form onChoose={choose} />);
  const list = container.querySelector("button");
  // The options are mounted a moment after the focus arrives.
  await act(async () => {
    list?.focus();
    await new Promise((resolve) => setTimeout(resolve, 20));
  });
  act(() => void list?.dispatchEvent(new KeyboardEvent("keydown", { key: "1", bubbles: true })));
  expect(choose).not.toHaveBeenCalled();
  expect(document.activeElement).toBe(container.querySelector("[type=search]"));
  rerender(null);
});

test("a screen that loads beneath an open dialog leaves the focus in the dialog", () => {
  const dialog = <input data-slot="dialog-content" data-open="" />;
  const search = <FilterSearch autoFocus value="" placeholder="Scan" onChange={() => {}} />;
  const { container, rerender } = renderComponent(dialog);
  const ticket = container.querySelector("input");
  ticket?.focus();
  rerender([dialog, search]);
  expect(document.activeElement).toBe(ticket);
  rerender(search);
  expect(document.activeElement).toBe(container.querySelector("[type=search]"));
  rerender(null);
});
