/** After a failed pull or push. */
export const RETRY_MS = 15_000;

/**
 * Repeats one job whenever it is woken: never twice at once, once more when it was woken meanwhile, and again after a
 * while when it failed or asked for it.
 */
export class Worker {
  readonly #job: () => Promise<"done" | "retry">;
  readonly #onActive: (isActive: boolean) => void;
  #isRunning = false;
  #isWoken = false;
  #isStopped = false;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(job: () => Promise<"done" | "retry">, onActive: (isActive: boolean) => void) {
    this.#job = job;
    this.#onActive = onActive;
  }

  wake(): void {
    this.#isWoken = true;
    if (!this.#isRunning && !this.#isStopped) void this.#run();
  }

  /** Ends the wait after a failure. */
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
      outcome = await this.#job();
    }
    this.#isRunning = false;
    if (!this.#isStopped) {
      this.#onActive(false);
      if (outcome === "retry") this.#timer = setTimeout(() => this.wake(), RETRY_MS);
    }
  }
}
