/** Where waiting comes from, so that a test can let hours pass. */
export interface Clock {
  /** Runs a task once; the answer calls it off. A task that waits does not keep the process alive. */
  after(ms: number, task: () => void): () => void;
}

export const systemClock: Clock = {
  after(ms, task) {
    const timer = setTimeout(task, ms).unref();
    return () => clearTimeout(timer);
  },
};
