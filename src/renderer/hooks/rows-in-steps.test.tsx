import { expect, test, vi } from "vitest";
import { renderComponent } from "#ui/components/testing.tsx";
import { useRowsInSteps } from "#ui/hooks/useRowsInSteps.ts";

const idOf = (row: string) => row;

const List = ({ rows }: { readonly rows: readonly string[] }) =>
  useRowsInSteps(rows, idOf, 2).map((row) => (
    <button key={row} type="button">
      {row}
    </button>
  ));

test("a row keeps the focus when many new ones arrive before it", async () => {
  const { container, rerender } = renderComponent(<List rows={["a", "b", "c"]} />);
  const texts = () => [...container.querySelectorAll("button")].map(({ textContent }) => textContent).join("");
  expect(texts()).toBe("ab");
  await vi.waitFor(() => expect(texts()).toBe("abc"));
  container.querySelector("button")?.focus();
  rerender(<List rows={["1", "2", "3", "4", "a", "b", "c"]} />);
  expect(document.activeElement?.textContent).toBe("a");
  await vi.waitFor(() => expect(texts()).toBe("1234abc"));
  rerender(null);
});
