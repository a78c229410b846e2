import { act } from "react";
import { expect, test, vi } from "vitest";
import { DatePicker } from "#ui/components/DatePicker.tsx";
import { DialogContent, DialogTitle } from "#ui/components/dialog-parts.tsx";
import { Dialog } from "#ui/components/Dialog.tsx";
import { FilterSearch } from "#ui/components/FilterSearch.tsx";
import { ScreenBody } from "#ui/components/Screen.tsx";
import { renderComponent, typeInto } from "#ui/components/testing.tsx";
import { stringsFor } from "#ui/strings/string-table.ts";

test.each([
  [
    "search box",
    <FilterSearch key="screen" autoFocus value="" placeholder="Scan" onChange={() => {}} />,
    "[type=search]",
  ],
  ["scrolling body", <ScreenBody key="screen" />, "[data-slot=screen-body]"],
])(
  "a screen that loads beneath an open dialog leaves the focus in the dialog, and not on its %s",
  (_, screen, taker) => {
    const dialog = <input key="dialog" data-slot="dialog-content" data-open="" />;
    const { container, rerender } = renderComponent(dialog);
    const ticket = container.querySelector("input");
    ticket?.focus();
    rerender([dialog, screen]);
    expect(document.activeElement).toBe(ticket);
    rerender(null);
    rerender(screen);
    expect(document.activeElement).toBe(container.querySelector(taker));
    rerender(null);
  },
);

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

test("a key that comes before an opening dialog has the focus does not press the button that opened it", async () => {
  const Page = ({ isOpen }: { readonly isOpen: boolean }) => (
    <>
      <button type="button">Add</button>
      <Dialog open={isOpen}>
        <DialogContent>
          <DialogTitle>Keys</DialogTitle>
        </DialogContent>
      </Dialog>
    </>
  );
  const { container, rerender } = renderComponent(<Page isOpen={false} />);
  const button = container.querySelector("button");
  button?.focus();
  const isPressed = () =>
    button?.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true }));
  expect(isPressed()).toBe(true);
  rerender(<Page isOpen />);
  expect(isPressed()).toBe(false);
  await vi.waitFor(() => expect(document.activeElement).not.toBe(button));
  rerender(null);
});

test.each([
  ["a long note", "text", "Shorten both sleeves", true],
  ["a short number", "text", "12", false],
  ["a large amount", "text", "5,200,000", false],
  ["a term to search for", "search", "Shorten both sleeves", false],
])("Escape closes a dialog at once, unless that loses typed work: %s", async (_, type, text, isAsked) => {
  const t = stringsFor("en");
  const onOpenChange = vi.fn<() => void>();
  const { rerender } = renderComponent(
    <Dialog open onOpenChange={onOpenChange}>
      <DialogContent>
        <DialogTitle>Trial</DialogTitle>
        <input type={type} aria-label="Note" />
      </DialogContent>
    </Dialog>,
  );
  const box = await vi.waitUntil(() => document.querySelector<HTMLInputElement>("[aria-label=Note]"));
  typeInto(box, text);
  await act(async () => box.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true })));
  await vi.waitFor(() => expect(document.body.textContent.includes(t.orderDiscardChangesTitle)).toBe(isAsked));
  expect(onOpenChange).toHaveBeenCalledTimes(isAsked ? 0 : 1);
  rerender(null);
});

test("a press beside an open calendar closes the calendar, and only the next one its dialog", async () => {
  const onOpenChange = vi.fn<() => void>();
  const day = { calendarSystem: "gregorian", countryCode: "PK", zone: { kind: "offset", minutes: 300 } } as const;
  const { rerender } = renderComponent(
    <Dialog open onOpenChange={onOpenChange}>
      <DialogContent>
        <DialogTitle>Order details</DialogTitle>
        <DatePicker {...day} bound="future" label="Promised for" value={undefined} onChange={() => {}} />
      </DialogContent>
    </Dialog>,
  );
  const calendar = () => document.querySelector("[data-slot=popover-content]");
  const press = (control: Element | null | undefined) =>
    act(async () => {
      for (const type of ["pointerdown", "mousedown", "mouseup", "click"])
        control?.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true }));
    });
  const backdrop = document.querySelector("[role=presentation][data-open]");
  await press(document.querySelector("[data-slot=popover-trigger]"));
  await vi.waitFor(() => expect(calendar()).not.toBeNull());
  await press(backdrop);
  await vi.waitFor(() => expect(calendar()).toBeNull());
  expect(onOpenChange).not.toHaveBeenCalled();
  await press(backdrop);
  expect(onOpenChange).toHaveBeenCalledTimes(1);
  rerender(null);
});
