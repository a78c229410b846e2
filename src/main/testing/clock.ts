import type { Clock } from "#main/clock.ts";

/** Lets time pass so many times faster, and remembers what was waited for. */
export function fastClock(factor: number): Clock & { readonly waits: readonly number[] } {
  const waits: number[] = [];
  return {
    waits,
    after(ms, task) {
      waits.push(ms);
      const timer = setTimeout(task, ms / factor);
      return () => clearTimeout(timer);
    },
  };
}
