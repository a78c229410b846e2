import { expect, test } from "vitest";
import { ignoreStrayClicks } from "#ui/components/stray-clicks.ts";

test("the second click of a double click presses only what got the first", () => {
  ignoreStrayClicks();
  const presses: string[] = [];
  const [take, next] = ["take", "next"].map((name) => {
    const button = document.createElement("button");
    button.addEventListener("click", () => presses.push(name));
    document.body.append(button);
    return button;
  });
  const click = (button: HTMLElement | undefined, detail: number) => {
    for (const type of ["mousedown", "click"])
      button?.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, detail }));
  };
  click(take, 1);
  click(take, 2);
  take?.remove();
  click(next, 3);
  expect(presses).toEqual(["take", "take"]);
  click(next, 1);
  expect(presses).toEqual(["take", "take", "next"]);
  next?.remove();
});
