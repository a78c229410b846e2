import { Worker } from "node:worker_threads";
import { logger } from "#main/log/logger.ts";
import { appError } from "#shared/errors.ts";

interface Argon2Input {
  readonly password: string;
  readonly salt: Uint8Array;
  /** In KiB. */
  readonly memorySize: number;
  readonly iterations: number;
  readonly parallelism: number;
  readonly hashLength: number;
}
export type Argon2Job = Argon2Input & { readonly id: number };
export type Argon2Answer = { readonly id: number } & (
  | { readonly output: Uint8Array }
  /** The input was invalid. */
  | { readonly refused: string }
);

/**
 * Runs argon2id in a worker thread. Rejects with an `AppError` if the thread fails, and with a plain error for invalid
 * input.
 */
export type Argon2 = (input: Argon2Input) => Promise<Uint8Array>;

interface Pending {
  readonly resolve: (output: Uint8Array) => void;
  readonly reject: (error: Error) => void;
}

/** The thread starts on first use, and again after a failure. */
export function createArgon2({ workerFile }: { readonly workerFile: string }): Argon2 {
  const pending = new Map<number, Pending>();
  let worker: Worker | null = null;
  let lastId = 0;

  function start(): Worker {
    const started = new Worker(workerFile);
    started.on("message", (answer: Argon2Answer) => {
      const job = pending.get(answer.id);
      pending.delete(answer.id);
      // An idle thread must not keep the process alive.
      if (pending.size === 0) started.unref();
      if ("output" in answer) job?.resolve(answer.output);
      else job?.reject(new Error(answer.refused));
    });
    started.on("error", (error) => fail(started, error.message));
    started.on("exit", (code) => fail(started, `it ended with code ${code}`));
    return started;
  }

  function fail(failed: Worker, reason: string): void {
    if (worker !== failed) return;
    worker = null;
    logger.error("auth", "the password thread failed", { reason });
    const jobs = [...pending.values()];
    pending.clear();
    for (const job of jobs) job.reject(appError("INTERNAL_ERROR", `Passwords cannot be computed: ${reason}`));
  }

  return (input) =>
    new Promise((resolve, reject) => {
      worker ??= start();
      const id = ++lastId;
      pending.set(id, { resolve, reject });
      worker.ref();
      // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a thread, not a window
      worker.postMessage({ ...input, id } satisfies Argon2Job);
    });
}
