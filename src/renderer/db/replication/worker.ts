/** The wait after a failed pull or push. */
export const RETRY_MS = 15_000;

/**
 * Runs one job whenever `wake` is called, never twice at the same time. A wake during the job runs it once more; a job
 * that returns "retry" runs again after `RETRY_MS`.
 */
export class Worker {
  readonly #job: () => Promise<"done" | "retry">;
  readonly #onActive: (isActive: boolean) => void;
  #isRunning = false;
  #isWoken = false;
  #isStopped = false;
  #timer: ReturnType<typeof setTimeout> | undefined;
  /** Resolve the promises of `runAnew` whose run has not begun. */
  #waiting: ((hasSucceeded: boolean) => void)[] = [];

  constructor(job: () => Promise<"done" | "retry">, onActive: (isActive: boolean) => void) {
    this.#job = job;
    this.#onActive = onActive;
  }

  wake(): void {
    this.#isWoken = true;
    if (!this.#isRunning && !this.#isStopped) void this.#run();
  }

  /** Like `wake`. Resolves to whether a run that began after this call has succeeded. */
  runAnew(): Promise<boolean> {
    if (this.#isStopped) return Promise.resolve(false);
    return new Promise((resolve) => {
      this.#waiting.push(resolve);
      this.wake();
    });
  }

  /** Skips the rest of the wait before a retry. */
  retryNow(): void {
    if (this.#timer !== undefined) this.wake();
  }

  stop(): void {
    this.#isStopped = true;
    clearTimeout(this.#timer);
  }

  async #run(): Promise<void> {
    this.#isRunning = true;
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#onActive(true);
    let outcome: "done" | "retry" = "done";
    while (this.#isWoken && outcome === "done" && !this.#isStopped) {
      this.#isWoken = false;
      const waiting = this.#waiting.splice(0);
      outcome = await this.#job();
      for (const resolve of waiting) resolve(outcome === "done" && !this.#isStopped);
    }
    for (const resolve of this.#waiting.splice(0)) resolve(false);
    this.#isRunning = false;
    if (!this.#isStopped) {
      this.#onActive(false);
      if (outcome === "retry") this.#timer = setTimeout(() => this.wake(), RETRY_MS);
    }
  }
}
