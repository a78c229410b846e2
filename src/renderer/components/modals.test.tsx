import { expect, test } from "vitest";
import { FilterSearch } from "#ui/components/FilterSearch.tsx";
import { renderComponent } from "#ui/components/testing.tsx";

test("a screen that loads beneath an open dialog leaves the focus in the dialog", () => {
  const dialog = <input key="dialog" data-slot="dialog-content" data-open="" />;
  const search = <FilterSearch key="search" autoFocus value="" placeholder="Scan" onChange={() => {}} />;
  const { container, rerender } = renderComponent(dialog);
  const ticket = container.querySelector("input");
  ticket?.focus();
  rerender([dialog, search]);
  expect(document.activeElement).toBe(ticket);
  rerender(null);
  rerender(search);
  expect(document.activeElement).toBe(container.querySelector("[type=search]"));
  rerender(null);
});
