/*
 * Checks what a builder instance does with the page: clean-up on disposal, key routing, toasts,
 * confirmations and file delivery. The tests make their own instances through `anInstance` and
 * observe them through recorded calls, the elements in the wrapper or the host's callbacks. Timers
 * are faked where durations or late callbacks matter, and `afterEach` restores them together with
 * the spies.
 */
import { afterEach, expect, it, vi } from "vitest";
import { anInstance } from "#ui/builder/testing/instance.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it("runs its clean-ups in reverse order, even if one fails, and nothing afterwards", () => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const inst = anInstance();
  const calls: string[] = [];
  inst.onDispose(() => calls.push("first"));
  // Throws a SyntaxError. "first" was registered earlier and so runs later, and must still be
  // called.
  inst.onDispose(() => JSON.parse("{"));
  inst.onDispose(() => calls.push("last"));
  inst.setTimeout(() => calls.push("timer"), 5);
  inst.raf(() => calls.push("frame"));
  inst.on(window, "resize", () => calls.push("listener"), { signal: inst.child().signal });
  inst.dispose();
  inst.dispose();
  inst.setTimeout(() => calls.push("late timer"));
  // A clean-up registered after disposal is expected to run all the same, unlike the late timer.
  inst.onDispose(() => calls.push("late"));
  window.dispatchEvent(new Event("resize"));
  vi.runAllTimers();
  expect(calls).toEqual(["last", "first", "late"]);
});

it.each([
  ["scoped", ["inside"]],
  ["global", ["inside", "nowhere"]],
] as const)("receives only the keys that belong to it in %s mode", (keyboard, expected) => {
  const inst = anInstance({ keyboard });
  const received: string[] = [];
  inst.keydown(({ key }) => received.push(key));
  // An input outside the wrapper keeps its keys to itself in both modes; global mode adds only
  // keys aimed at the page as a whole.
  const elsewhere = document.body.appendChild(document.createElement("input"));
  for (const [key, target] of Object.entries({ inside: inst.wrapper, nowhere: document.body, elsewhere })) {
    target.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
  }
  expect(received).toEqual(expected);
});

it("shows each toast for its own time, and a sticky notice until it is closed", () => {
  vi.useFakeTimers();
  const inst = anInstance();
  const shown = () => inst.qa("[role=status]:not([hidden])").map(({ textContent }) => textContent);
  inst.toast("first");
  inst.toast("second", { label: "Undo", run() {} });
  inst.pToast("stays", { sticky: true });
  // One millisecond before the 7000 of a toast with an action. The plain "first" has gone by then,
  // and the sticky notice has no time limit.
  vi.advanceTimersByTime(6999);
  expect(shown()).toEqual(["second Undo", "stays×"]);
  vi.runAllTimers();
  expect(shown()).toEqual(["stays×"]);
  inst.q(".proj-toast button")?.click();
  expect(shown()).toEqual([]);
});

it("leaves toasts to a host that asks for them", () => {
  const onNotify = vi.fn<() => void>();
  const inst = anInstance({ onNotify });
  const action = { label: "Undo", run() {} };
  inst.toast("done", action);
  expect([onNotify.mock.calls, inst.wrapper.children.length]).toEqual([[["done", { action }]], 0]);
});

it("resolves a confirmation as false when it is replaced, escaped or disposed", async () => {
  const inst = anInstance();
  // Both use the dialog name "confirm", so opening the second closes the first, which then
  // resolves as false.
  const answers = [inst.confirm("replaced"), inst.confirm("accepted")];
  expect(inst.qa("dialog")).toHaveLength(1);
  inst.q("dialog .primary")?.click();
  answers.push(inst.confirm("escaped"));
  inst.q("dialog")?.dispatchEvent(new Event("cancel"));
  expect(inst.modalOpen()).toBe(false);
  answers.push(inst.confirm("disposed"));
  inst.dispose();
  expect(await Promise.all(answers)).toEqual([false, true, false, false]);
});

// Only `true` itself counts as taken: the truthy "yes" still leads to a download.
it.each([
  [true, 0],
  ["yes", 1],
  [undefined, 1],
])("downloads a file unless the host's callback returns true (%s)", async (answer, downloads) => {
  const click = vi.spyOn(HTMLAnchorElement.prototype, "click").mockImplementation(() => {});
  const onExport = vi.fn<() => unknown>(() => answer);
  await anInstance({ onExport }).deliver("png", new Blob([Uint8Array.of(7)]), "a.png", "image/png");
  expect(onExport).toHaveBeenCalledWith("png", Uint8Array.of(7), "a.png");
  expect(click).toHaveBeenCalledTimes(downloads);
});
