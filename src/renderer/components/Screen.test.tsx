/*
 * Checks how `Screen` treats the focus and the Enter key when buttons, rows and dialogs come and
 * go. The keys are synthetic `keydown` events, which click nothing by themselves. What is checked
 * is the result of `dispatchEvent`: false means that a listener prevented the press, true that it
 * was let through.
 */
import { expect, test, vi } from "vitest";
import { DialogContent, DialogTitle } from "#ui/components/dialog-parts.tsx";
import { Dialog } from "#ui/components/Dialog.tsx";
import { Screen } from "#ui/components/Screen.tsx";
import { renderComponent } from "#ui/components/testing.tsx";

test("an Enter from before a button had the focus does not press it, but one typed after Tab does", () => {
  const { container } = renderComponent(
    <Screen>
      <button type="button">Give</button>
    </Screen>,
  );
  const button = container.querySelector("button") as HTMLElement;
  const key = (name: string) => new KeyboardEvent("keydown", { key: name, bubbles: true, cancelable: true });
  // Created before `focus()`, because an event gets its `timeStamp` when it is constructed, not
  // when it is dispatched.
  const secondPress = key("Enter");
  button.focus();
  expect(button.dispatchEvent(secondPress)).toBe(false);
  expect(button.dispatchEvent(key("Enter"))).toBe(true);

  button.blur();
  // This Enter is also older than the focus, but a Tab is dispatched before it. Whoever typed both
  // meant the button that Tab leads to, so the press has to count.
  const [tab, enter] = [key("Tab"), key("Enter")];
  document.body.dispatchEvent(tab);
  button.focus();
  expect(button.dispatchEvent(enter)).toBe(true);
});

test("the second Enter of a double press, which closed a dialog, does not open it again", () => {
  // A plain button with the attributes of a dialog's content that is just closing.
  const closing = <button type="button" key="dialog" data-slot="dialog-content" data-closed="" />;
  const screen = (
    <Screen key="screen">
      <button type="button">Discard</button>
    </Screen>
  );
  const { container, rerender } = renderComponent([screen, closing]);
  // In document order: the screen's button comes first, the closing one second.
  const [button, confirm] = container.querySelectorAll("button");
  const press = (key: string, control = button) =>
    control?.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));
  button?.focus();
  press("Enter", confirm);
  expect(press("Enter")).toBe(false);
  // Only an Enter in the closing dialog makes the next Enter suspect. After an Escape there, the
  // same press goes through.
  press("Escape", confirm);
  expect(press("Enter")).toBe(true);
  rerender(screen);
  press("Enter");
  expect(press("Enter")).toBe(true);
});

test("a second Enter after a row has left its list does not press the button of the row that gets the focus", async () => {
  const List = ({ garments }: { readonly garments: readonly string[] }) => (
    <Screen>
      <ul>
        {garments.map((garment) => (
          <li key={garment}>
            <button type="button">Take off</button>
          </li>
        ))}
      </ul>
    </Screen>
  );
  // The rows are keyed by garment, so dropping "coat" removes the focused button itself, while the
  // one of "dress" stays the same element.
  const { container, rerender } = renderComponent(<List garments={["coat", "dress"]} />);
  const enter = () =>
    document.activeElement?.dispatchEvent(
      new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true }),
    );
  container.querySelector("button")?.focus();
  expect(enter()).toBe(true);
  rerender(<List garments={["dress"]} />);
  await vi.waitFor(() => expect(document.activeElement).toBe(container.querySelector("button")));
  // The array is filled from left to right: the first Enter is refused as the rest of a double
  // press, the second is a press of its own.
  expect([enter(), enter()]).toEqual([false, true]);
});

test.each([
  ["before the dialog closes", true],
  ["afterwards", false],
])("when a dialog's opener goes %s, no other button gets the focus", async (_, goesFirst) => {
  const Order = ({ isOwed, isPaying }: { readonly isOwed: boolean; readonly isPaying: boolean }) => (
    <Screen>
      <p>
        <button type="button">Print</button>
      </p>
      <section>
        {isOwed && <button type="button">Take payment</button>}
        <button type="button">Cancel order</button>
      </section>
      <Dialog open={isPaying}>
        <DialogContent>
          <DialogTitle>Payment</DialogTitle>
          <input autoFocus aria-label="Amount" />
        </DialogContent>
      </Dialog>
    </Screen>
  );
  const { container, rerender } = renderComponent(<Order isOwed isPaying={false} />);
  const until = (selector: string) =>
    vi.waitFor(() => expect(document.activeElement).toBe(document.querySelector(selector)));
  container.querySelector<HTMLElement>("section button")?.focus();
  rerender(<Order isOwed isPaying />);
  await until("[aria-label=Amount]");
  // With `goesFirst`, the opener disappears while the dialog is still open. Otherwise the dialog
  // closes first, and the opener has to have the focus back before the next render removes it.
  // Both ways end with the focus on the section, not on "Print" or "Cancel order".
  rerender(<Order isOwed={!goesFirst} isPaying={goesFirst} />);
  if (!goesFirst) await until("section button");
  rerender(<Order isOwed={false} isPaying={false} />);
  await until("section");
  rerender(null);
});
