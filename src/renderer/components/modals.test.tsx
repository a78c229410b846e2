import { expect, test, vi } from "vitest";
import { Dialog, DialogContent, DialogTitle } from "#ui/components/Dialog.tsx";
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

test("a dialog that closes gives the focus back to what opened it, or else to the dialog beneath it", async () => {
  interface Shown {
    readonly order?: "with its button" | "without its button";
    readonly payment?: boolean;
  }
  const Shop = ({ order, payment }: Shown) => (
    <>
      <button type="button">Find order</button>
      <Dialog open={order !== undefined}>
        <DialogContent showCloseButton={false}>
          <DialogTitle>Order</DialogTitle>
          {order === "with its button" && <button type="button">Collect</button>}
          <button type="button">Print</button>
        </DialogContent>
      </Dialog>
      {payment && (
        <Dialog open>
          <DialogContent>
            <DialogTitle>Payment</DialogTitle>
            <input autoFocus aria-label="Amount" />
          </DialogContent>
        </Dialog>
      )}
    </>
  );
  const { container, rerender } = renderComponent(<Shop />);
  const focused = () => document.activeElement?.getAttribute("aria-label") ?? document.activeElement?.textContent;
  const show = async (shown: Shown, focus: string) => {
    rerender(<Shop {...shown} />);
    await vi.waitFor(() => expect(focused()).toBe(focus));
  };
  container.querySelector("button")?.focus();

  await show({ order: "with its button" }, "Collect");
  await show({ order: "with its button", payment: true }, "Amount");
  await show({ order: "with its button" }, "Collect");
  await show({ order: "with its button", payment: true }, "Amount");
  await show({ order: "without its button" }, "OrderPrint");
  await show({}, "Find order");

  await show({ order: "with its button" }, "Collect");
  await show({ order: "with its button", payment: true }, "Amount");
  await show({}, "Find order");
  rerender(null);
});
