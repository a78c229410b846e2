// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from "vitest";
import { withKeysHeld } from "#ui/components/held-keys.ts";

test("while an action does not end, keys are ignored for a few seconds only", () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const reachesPage = () =>
    document.body.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true }));
  void withKeysHeld(() => new Promise<void>(() => {}));
  expect(reachesPage()).toBe(false);
  vi.advanceTimersByTime(10_000);
  expect(reachesPage()).toBe(true);
});
