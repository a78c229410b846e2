/** Declared here because the simulation runs in Node but is compiled with the pages' types. */
declare const setImmediate: (callback: () => void) => void;

interface Timer {
  readonly at: number;
  readonly run: () => void;
}

/**
 * The simulated clock, which advances only when the simulation says so. Only the date and the timers are replaced,
 * because the database needs the rest.
 */
export class Clock {
  readonly #timers = new Map<number, Timer>();
  #now = 0;
  #lastTimer = 0;

  /** Replaces the real clock. Returns the function that restores it. */
  install(): () => void {
    const { Date: RealDate, setTimeout, clearTimeout, setInterval, clearInterval } = globalThis;
    const now = () => this.#now;
    const start = (run: () => void, delay = 0) => {
      this.#timers.set(++this.#lastTimer, { at: this.#now + delay, run });
      return this.#lastTimer;
    };
    const stop = (timer: number) => void this.#timers.delete(timer);
    class SimulatedDate extends RealDate {
      constructor(value?: number | string) {
        super(value ?? now());
      }
      static override now = now;
    }
    Object.assign(globalThis, {
      Date: SimulatedDate,
      setTimeout: start,
      clearTimeout: stop,
      setInterval: start,
      clearInterval: stop,
    });
    return () =>
      void Object.assign(globalThis, { Date: RealDate, setTimeout, clearTimeout, setInterval, clearInterval });
  }

  /** Starts again, dropping the timers of killed programs. */
  reset(now: number): void {
    this.#now = now;
    this.#timers.clear();
  }

  advance(milliseconds: number): void {
    const end = this.#now + milliseconds;
    const due = [...this.#timers].filter(([, { at }]) => at <= end).sort(([, a], [, b]) => a.at - b.at);
    for (const [id, { at, run }] of due) {
      if (!this.#timers.delete(id)) continue;
      this.#now = at;
      run();
    }
    this.#now = end;
  }

  /** Resolves once all work that does not wait for a timer has finished. */
  idle(): Promise<void> {
    return new Promise((resolve) => setImmediate(resolve));
  }
}
