// @vitest-environment happy-dom
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { stopTypeAhead, typeAhead } from "#ui/components/focus/type-ahead.ts";

const control = (name: string) => document.querySelector(`[name=${name}]`) as HTMLInputElement;

beforeEach(() => {
  document.body.innerHTML = "<button name=opener></button><input name=field><button name=question></button>";
  control("opener").focus();
  // The test's document has no editing commands.
  document.execCommand = (_command, _, text) => {
    control("field").value += text;
    return true;
  };
});

function openDialog(): HTMLElement {
  const dialog = document.createElement("div");
  dialog.dataset["slot"] = "dialog-content";
  dialog.dataset["open"] = "";
  return dialog;
}

let pressedAt = 0;

/** Presses the keys at the pace of a quick hand, and returns those that reach the page. */
function press(keys: string, pause = 100): string {
  const reachesPage = (key: string) => {
    const event = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true });
    Object.defineProperty(event, "timeStamp", { value: (pressedAt += pause) });
    return document.activeElement?.dispatchEvent(event);
  };
  return keys.split(" ").filter(reachesPage).join(" ");
}

interface Opening {
  readonly while: string;
  readonly opens?: false;
  /** Before the focus comes. */
  readonly after: string;
  readonly focused?: "question";
  readonly text: string;
  /** Whether the next key is still part of what is not meant for the control that has the focus. */
  readonly isTypingOn?: true;
}

test.each<[string, Opening]>([
  ["goes into the field that gets the focus", { while: "Enter 1 6 Backspace", after: "5 0", text: "150" }],
  ["is dropped beside a question", { while: "1 5", after: "0", focused: "question", text: "" }],
  ["is dropped as a whole at an obstacle", { while: "1 5", opens: false, after: "0", text: "", isTypingOn: true }],
  ["begins after an obstacle that a double press has met", { while: "F10", opens: false, after: "", text: "" }],
  ["ends where the hand goes on to the next field", { while: "1 2 Tab", after: "4", text: "12", isTypingOn: true }],
])("what is typed while something is being opened %s", async (_, opening) => {
  await typeAhead(async () => {
    expect(press(opening.while)).toBe("");
    if (opening.opens !== false) document.body.append(openDialog());
  });
  expect(press(opening.after)).toBe("");
  control(opening.focused ?? "field").focus();
  await Promise.resolve();
  expect(control("field").value).toBe(opening.text);
  expect([press("7"), press("Enter", 1000)]).toEqual([opening.isTypingOn ? "" : "7", "Enter"]);
});

test("F2 opens the finder over what is being opened, and what is typed after it goes there or nowhere; F8 is ignored", async () => {
  await typeAhead(async () => {
    expect(press("1 5 F8 F2")).toBe("F2");
    stopTypeAhead();
    control("field").focus();
    expect(press("4 Enter")).toBe("4 Enter");
  });
  expect(control("field").value).toBe("");

  control("opener").focus();
  await typeAhead(() => expect(press("1 5")).toBe(""));
  expect(press("F8 F2")).toBe("F2");
  await typeAhead(() => {
    document.body.append(openDialog());
    expect(press("F2")).toBe("");
  });
  control("field").focus();
  expect(press("4 6")).toBe("");
});

test("what is typed at once where an obstacle has led to a value does not replace it", async () => {
  const meetObstacle = async () => {
    control("opener").focus();
    await typeAhead(() => {});
    control("field").value = "23";
    control("field").focus();
    pressedAt = performance.now();
  };
  await meetObstacle();
  expect([press("4 0 Enter"), press("4", 1000)]).toEqual(["", "4"]);
  await meetObstacle();
  expect(press("F10")).toBe("F10");
  await meetObstacle();
  control("field").dispatchEvent(new Event("pointerdown", { bubbles: true }));
  expect(press("4")).toBe("4");
});

test("Escape closes a dialog that has no field yet, and what was typed for it does not go into the field behind", async () => {
  control("field").focus();
  const dialog = openDialog();
  await typeAhead(async () => {
    expect(press("1 5")).toBe("");
    dialog.tabIndex = -1;
    document.body.append(dialog);
  });
  dialog.focus();
  expect(press("Escape")).toBe("Escape");
  dialog.remove();
  control("field").focus();
  await Promise.resolve();
  expect(control("field").value).toBe("");
});

test("a second press of the button, which does nothing, loses nothing that is typed", async () => {
  await typeAhead(async () => {
    expect(press("1 5")).toBe("");
    await typeAhead(() => {});
    document.body.append(openDialog());
  });
  control("field").focus();
  await Promise.resolve();
  expect(control("field").value).toBe("15");
});

test("while an action does not end, keys are ignored for a few seconds only, and no number is cut in two", () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  void typeAhead(() => new Promise(() => {}));
  expect(press("Enter 1 5")).toBe("");
  vi.advanceTimersByTime(4000);
  expect(press("0")).toBe("");
  expect(press("Enter", 1000)).toBe("Enter");
});
