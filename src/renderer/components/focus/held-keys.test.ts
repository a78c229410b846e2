// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from "vitest";
import { openScreen, withKeysHeld } from "#ui/components/focus/held-keys.ts";

/**
 * `dispatchEvent` returns false once a listener has prevented the default, which is how held keys
 * are swallowed. The event must be cancelable for that.
 */
const reachesPage = () =>
  (document.activeElement ?? document.body).dispatchEvent(
    new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true }),
  );

test("no key reaches the old screen until the new one has the focus, however late it is rendered", async () => {
  const [link, screen] = ["a", "div"].map((name) => document.body.appendChild(document.createElement(name)));
  for (const part of [link, screen]) part?.setAttribute("tabindex", "0");
  link?.focus();
  void openScreen(async () => {});
  // Navigation ends at once, so only the unmoved focus still holds the keys: 20 frames are well
  // within the 200 that `openScreen` allows.
  for (let frames = 0; frames < 20; frames++) await new Promise(requestAnimationFrame);
  expect(reachesPage()).toBe(false);
  screen?.focus();
  expect(reachesPage()).toBe(true);
});

test("while an action does not end, keys are ignored for a few seconds only", () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // This promise never settles, so only the time limit can release the keys. The fake clock must
  // be in place before it is set.
  void withKeysHeld(() => new Promise<void>(() => {}));
  expect(reachesPage()).toBe(false);
  vi.advanceTimersByTime(10_000);
  expect(reachesPage()).toBe(true);
});
