import { expect, test, vi } from "vitest";
import { reloadAfterCrashes } from "#main/lifecycle/crash-reload.ts";
import { createTestClock } from "#main/testing/clock.ts";

test("a crashed page is loaded again, three times in ten minutes at most", () => {
  const clock = createTestClock();
  const reload = vi.fn<() => void>();
  let emitGone = () => {};
  reloadAfterCrashes(
    { on: (_, listener) => (emitGone = listener as () => void), reload, isDestroyed: () => false },
    clock,
  );
  const crash = () => {
    emitGone();
    clock.pass(1000);
  };

  for (let count = 0; count < 5; count++) crash();
  expect(reload).toHaveBeenCalledTimes(3);
  clock.pass(10 * 60_000);
  crash();
  expect(reload).toHaveBeenCalledTimes(4);
});
