import { expect, test, vi } from "vitest";
import { ignoreStrayClicks } from "#ui/components/focus/stray-clicks.ts";

const PRESS = ["mousedown", "click"];

test("the second click of a double click presses nothing that has taken the place of what got the first", () => {
  ignoreStrayClicks();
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
