import { setImmediate as nextTurn } from "node:timers/promises";
import type { App, Event } from "electron";
import { expect, test, vi } from "vitest";
import { createQuitHold } from "#main/shell/electron/quit-hold.ts";

function holdWith(finishWork: () => Promise<void>, mayQuit = async () => true) {
  const quit = vi.fn<() => void>();
  const { hold, beforeQuit } = createQuitHold({ on: vi.fn<() => App>(), quit });
  beforeQuit({ mayQuit, finishWork });
  /** Returns whether the request to close was cancelled. */
  const close = () => {
    const preventDefault = vi.fn<() => void>();
    hold({ preventDefault, defaultPrevented: false } satisfies Event);
    return preventDefault.mock.calls.length > 0;
  };
  return { close, quit };
}

test("every request to close is cancelled until the work is done, which runs once", async () => {
  let finish = () => {};
  const wait = vi.fn<() => Promise<void>>(() => new Promise((resolve) => (finish = resolve)));
  const { close, quit } = holdWith(wait);
  expect([close(), close()]).toEqual([true, true]);
  await nextTurn();
  expect(close()).toBe(true);
  expect(quit).not.toHaveBeenCalled();
  finish();
  await vi.waitFor(() => expect(quit).toHaveBeenCalledOnce());
  expect(close()).toBe(false);
  expect(wait).toHaveBeenCalledOnce();
});

test("with nothing to wait for, the quit is not requested from a microtask of the cancelled event", async () => {
  const { close, quit } = holdWith(async () => {});
  close();
  // Called from a microtask, `nextTick` runs once all microtasks are done, and before the event loop turns.
  await Promise.resolve();
  await new Promise((resolve) => process.nextTick(resolve));
  expect(quit).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(quit).toHaveBeenCalledOnce());
});

test("a refusal keeps the till open, and the next request asks again", async () => {
  const answers = [false, true];
  const wait = vi.fn<() => Promise<void>>().mockResolvedValue();
  const { close, quit } = holdWith(wait, async () => answers.shift() ?? false);
  expect(close()).toBe(true);
  await nextTurn();
  expect(wait).not.toHaveBeenCalled();
  expect(close()).toBe(true);
  await vi.waitFor(() => expect(quit).toHaveBeenCalledOnce());
});
