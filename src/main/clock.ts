/** The source of timers, so that a test can advance time. */
export interface Clock {
  /** Runs a task once, and returns the function that cancels it. A pending task does not keep the process alive. */
  after(ms: number, task: () => void): () => void;
}

export const systemClock: Clock = {
  after(ms, task) {
    const timer = setTimeout(task, ms).unref();
    return () => clearTimeout(timer);
  },
};
