/*
 * Checks the two ways to change a `NumberStepper`: holding or tapping its buttons, and typing in
 * its box. A sample component stores each reported number and hands it back, so a repeat counts on
 * from the latest value. Fake timers make the delays exact, and pointer and click events are sent
 * by hand in the order a browser would send them.
 */
import { act, useState } from "react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { NumberStepper } from "#ui/components/NumberStepper.tsx";
import { renderComponent, typeInto } from "#ui/components/testing.tsx";

beforeEach(() => void vi.useFakeTimers());
// The body is emptied because the typing tests look for the alert in the whole document and would
// find one left by an earlier case.
afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
});

function drawStepper(props: { initial: number; min: number; max?: number; precision?: number; disabled?: boolean }) {
  // Keeps every report in order, so a repeated or surplus one shows up too.
  const reported: number[] = [];
  function Sample({ disabled = false }: { disabled?: boolean }) {
    const [value, setValue] = useState(props.initial);
    return (
      <NumberStepper
        {...props}
        disabled={disabled}
        label="Pieces"
        value={value}
        onChange={(next) => {
          reported.push(next);
          setValue(next);
        }}
      />
    );
  }
  const { container, rerender } = renderComponent(<Sample />);
  // The minus button comes first in the document. The cast states that both exist.
  const [minus, plus] = container.querySelectorAll("button") as unknown as [HTMLButtonElement, HTMLButtonElement];
  return {
    reported,
    minus,
    plus,
    box: container.querySelector("input") as HTMLInputElement,
    // Rerenders the same component, so its value and a press in progress survive.
    disable: () => rerender(<Sample disabled />),
  };
}

const fire = (target: Element, ...types: string[]) =>
  act(() => {
    for (const type of types) {
      // A click is sent as a mouse event, the others as pointer events.
      const Kind = type.startsWith("pointer") ? PointerEvent : MouseEvent;
      target.dispatchEvent(new Kind(type, { bubbles: true, cancelable: true, button: 0 }));
    }
  });
const wait = (ms: number) =>
  act(() => {
    // Inside `act`, so that the renders caused by the timers are done before the next check.
    vi.advanceTimersByTime(ms);
  });

it("repeats while it is held, and the release adds nothing", () => {
  const { reported, plus } = drawStepper({ initial: 1, min: 1 });
  fire(plus, "pointerdown");
  wait(529);
  expect(reported).toEqual([]);
  // The first step comes at 530 ms and the next ones every 80 ms, at 610 and 690, which gives 2, 3
  // and 4.
  wait(1 + 2 * 80);
  expect(reported).toEqual([2, 3, 4]);
  // The click that ends a hold must not count again. The same events without a wait are a tap, and
  // count once.
  fire(plus, "pointerup", "click");
  wait(1000);
  expect(reported).toEqual([2, 3, 4]);
  fire(plus, "pointerdown", "pointerup", "click");
  expect(reported).toEqual([2, 3, 4, 5]);
});

it("stops at its limit and when it is disabled under the finger", () => {
  const limited = drawStepper({ initial: 4.8, min: 0.1, max: 5, precision: 1 });
  fire(limited.plus, "pointerdown");
  wait(2000);
  // Two seconds leave time for 19 steps, yet only two are reported. The sums must also be rounded,
  // as 4.8 + 0.1 is 4.8999999999999995 in floating point.
  expect(limited.reported).toEqual([4.9, 5]);
  expect(limited.plus.getAttribute("aria-disabled")).toBe("true");

  const saved = drawStepper({ initial: 1, min: 1 });
  fire(saved.plus, "pointerdown");
  wait(530);
  saved.disable();
  wait(2000);
  // The step at 530 ms was counted; disabling must stop the timer that is already running.
  expect(saved.reported).toEqual([2]);
});

it("keeps text that cannot be read while the number behind it changes, as by a scan", () => {
  // Nothing is stored here: the test sets `value` and `unread` by hand, as a form would.
  const reported: unknown[] = [];
  const stepper = (value: number, unread?: string) => (
    <NumberStepper
      label="Pieces"
      min={1}
      value={value}
      unread={unread}
      onChange={(...change) => reported.push(change)}
    />
  );
  const { container, rerender } = renderComponent(stepper(2, "2.5"));
  const box = container.querySelector("input") as HTMLInputElement;
  rerender(stepper(3, "2.5"));
  expect([box.value, box.getAttribute("aria-invalid")]).toEqual(["2.5", "true"]);
  act(() => box.focus());
  typeInto(box, "");
  rerender(stepper(3));
  act(() => box.blur());
  // Emptying the box gives back the number behind it, now 3, and reports that there is no
  // unreadable text any more.
  expect([reported, box.value]).toEqual([[[3, undefined]], "3"]);
});

it.each([
  { precision: 0, min: 1, typed: ["2", "2.", "2.5"], left: "2.5", reported: [2, 3, 3], says: "Type a whole number" },
  { precision: 2, min: 0.01, typed: ["۲٫۵۵"], left: "2.55", reported: [2.55], says: undefined },
  { precision: 0, min: 1, typed: [""], left: "3", reported: [3], says: undefined },
  { precision: 0, min: 1, typed: ["0"], left: "0", reported: [3], says: "At least 1" },
  { precision: 0, min: 1, max: 9, typed: ["1", "12"], left: "12", reported: [1, 3], says: "At most 9" },
])(
  "typing $typed over 3 counts as $reported, and leaves $left",
  ({ typed, left, reported: expected, says, ...limits }) => {
    // Text that is refused reports the number from before the typing, not the last good one: "1"
    // reports 1, then "12" over a maximum of 9 reports 3. An empty box does the same, but is
    // refilled with "3" and shows no message.
    const { box, reported } = drawStepper({ initial: 3, ...limits });
    act(() => box.focus());
    for (const text of typed) typeInto(box, text);
    act(() => box.blur());
    const message = document.querySelector("[role=alert]")?.textContent;
    expect([reported, box.value, message]).toEqual([expected, left, says]);
  },
);
