import { expect, onTestFinished, test, vi } from "vitest";
import { ignoreStrayClicks } from "#ui/components/focus/stray-clicks.ts";

const PRESS = ["mousedown", "click"];

ignoreStrayClicks();

let pressedAt = 0;

function press(target: HTMLElement, afterMs: number, clientX = 0): void {
  pressedAt += afterMs;
  for (const type of PRESS) {
    const event = new MouseEvent(type, { bubbles: true, cancelable: true, detail: 1, clientX });
    Object.defineProperty(event, "timeStamp", { value: pressedAt });
    target.dispatchEvent(event);
  }
}

test("the second click of a double click presses nothing that has taken the place of what got the first", () => {
  const presses: string[] = [];
  // As a dialog listens for a click on its backdrop.
  for (const type of PRESS)
    document.addEventListener(type, ({ target }) => presses.push((target as HTMLButtonElement).name), true);
  const addButton = (name: string) => {
    const button = document.createElement("button");
    button.name = name;
    document.body.append(button);
    return button;
  };
  const [take, next] = [addButton("take"), addButton("next")];
  const click = (button: HTMLElement, detail: number) => {
    presses.length = 0;
    for (const type of PRESS) button.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, detail }));
    return presses.join();
  };
  const firstPlace = vi.spyOn(document, "elementFromPoint").mockReturnValue(take);
  expect([click(take, 1), click(take, 2)]).toEqual(["take,take", "take,take"]);
  // Two quick taps on neighbours count as a double one.
  expect(click(next, 2)).toBe("next,next");
  click(take, 1);
  firstPlace.mockReturnValue(next);
  expect([click(next, 2), click(next, 3), click(next, 1)]).toEqual(["", "", "next,next"]);
  take.remove();
  next.remove();
});

test("a second press where a row has left its list does not press the next row's button", () => {
  const pressed: string[] = [];
  const addRow = (name: string, text: string) => {
    const row = document.createElement("li");
    const button = document.createElement("button");
    button.textContent = text;
    button.addEventListener("click", () => {
      pressed.push(name);
      row.remove();
    });
    row.append(button);
    document.body.append(row);
    return button;
  };
  const [first, second, other] = [addRow("1", "Take off"), addRow("2", "Take off"), addRow("3", "Hand over")];
  press(first, 0);
  press(second, 900);
  expect(pressed).toEqual(["1"]);
  press(second, 900);
  press(other, 900);
  expect(pressed).toEqual(["1", "2", "3"]);

  const [shelved, next] = [addRow("4", "Shelve"), addRow("5", "Shelve")];
  press(shelved, 900);
  // The answer to the dialog that it opened.
  document.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter" }));
  press(next, 900);
  expect(pressed.slice(3)).toEqual(["4", "5"]);
});

test("a second press where the new dialog does not reach leaves it open, and a later one is meant to close it", () => {
  const [opener, backdrop] = [document.createElement("button"), document.createElement("div")];
  backdrop.dataset.slot = "dialog-backdrop";
  document.body.append(opener);
  const onBackdrop = vi.fn<() => void>();
  backdrop.addEventListener("click", onBackdrop);
  const firstPlace = vi.spyOn(document, "elementFromPoint").mockReturnValue(backdrop);
  onTestFinished(() => firstPlace.mockRestore());
  press(opener, 0);
  document.body.append(backdrop);
  press(backdrop, 600);
  expect(onBackdrop).not.toHaveBeenCalled();
  press(backdrop, 700);
  expect(onBackdrop).toHaveBeenCalledOnce();
  press(opener, 0);
  press(backdrop, 600, 300);
  expect(onBackdrop).toHaveBeenCalledTimes(2);
  opener.remove();
  backdrop.remove();
});

test("a second press of the payment's button does not reach the page once the dialog has gone", () => {
  const [confirm, goods] = [document.createElement("button"), document.createElement("button")];
  const dialog = document.createElement("div");
  dialog.dataset["takesPayment"] = "";
  dialog.append(confirm);
  document.body.append(dialog, goods);
  const onGoods = vi.fn<() => void>();
  goods.addEventListener("click", onGoods);
  press(confirm, 2000);
  dialog.remove();
  press(goods, 700);
  expect(onGoods).not.toHaveBeenCalled();
  press(goods, 700);
  expect(onGoods).toHaveBeenCalledOnce();
  goods.remove();
});
