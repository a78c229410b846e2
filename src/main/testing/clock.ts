import { expect, vi } from "vitest";
import type { Clock } from "#main/clock.ts";

/** A fake clock that advances only when the test says, so that a busy machine changes nothing. Tasks due at once still run. */
export function createTestClock() {
  const timers = new Set<{ readonly dueAt: number; readonly task: () => void }>();
  let now = 0;

  function pass(ms: number): void {
    const end = now + ms;
    for (;;) {
      const [next] = [...timers].sort((a, b) => a.dueAt - b.dueAt);
      if (!next || next.dueAt > end) break;
      timers.delete(next);
      now = next.dueAt;
      next.task();
    }
    now = end;
  }

  return {
    after(ms, task) {
      const timer = { dueAt: now + ms, task };
      timers.add(timer);
      if (ms === 0) queueMicrotask(() => pass(0));
      return () => void timers.delete(timer);
    },
    pass,
    /** Resolves once a timer of exactly this length is pending. */
    untilAwaited: (ms: number) => eventually(() => expect([...timers].map(({ dueAt }) => dueAt - now)).toContain(ms)),
  } satisfies Clock & Record<string, unknown>;
}

/** Retries a check until it passes, with a timeout long enough for a busy machine. */
export const eventually = (check: () => unknown): Promise<unknown> =>
  vi.waitFor(check, { timeout: 10_000, interval: 5 });
