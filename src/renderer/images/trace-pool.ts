import type { TraceKind } from "#pattern/trace/trace-picture.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";
import type { TraceReply, TraceRequest, TraceSuccess } from "#ui/images/trace-job.ts";

const JOB_TIMEOUT = 120_000;
const MAX_WORKERS = 4;
const CANCELLED = "cancelled";

interface Job {
  readonly request: Omit<TraceRequest, "jobId">;
  readonly resolve: (reply: TraceSuccess) => void;
  readonly reject: (error: Error) => void;
}

interface Slot {
  worker?: Worker | undefined;
  running?: (Job & { readonly jobId: number; readonly timer: ReturnType<typeof setTimeout> }) | undefined;
}

/** One processor stays free for the page. */
const poolSize = (): number => Math.max(1, Math.min(MAX_WORKERS, (navigator.hardwareConcurrency || MAX_WORKERS) - 1));

/** Traces pictures in workers, which start when a job needs them and run until `cancel`. */
export class TracePool {
  readonly size: number;
  readonly #slots: readonly Slot[];
  readonly #queue: Job[] = [];
  #lastJobId = 0;

  constructor(size = poolSize()) {
    this.size = size;
    this.#slots = Array.from({ length: size }, () => ({}));
  }

  run(file: File, id: string, name: string, force?: TraceKind): Promise<TraceSuccess> {
    return new Promise((resolve, reject) => {
      this.#queue.push({ request: { file, id, name, ...(force && { force }) }, resolve, reject });
      this.#dispatch();
    });
  }

  /** Rejects every unfinished job and ends the workers. The pool can be used again. */
  cancel(): void {
    for (const job of this.#queue.splice(0)) job.reject(new Error(CANCELLED));
    for (const slot of this.#slots) stop(slot, CANCELLED);
  }

  #dispatch(): void {
    for (const slot of this.#slots) {
      while (!slot.running && this.#queue.length > 0) this.#start(slot, this.#queue.shift()!);
    }
  }

  #start(slot: Slot, job: Job): void {
    const jobId = ++this.#lastJobId;
    slot.running = { ...job, jobId, timer: setTimeout(() => this.#fail(slot, "took too long"), JOB_TIMEOUT) };
    try {
      slot.worker ??= this.#newWorker(slot);
      slot.worker.postMessage({ jobId, ...job.request } satisfies TraceRequest, []);
    } catch (failure) {
      stop(slot, messageOf(failure));
    }
  }

  #newWorker(slot: Slot): Worker {
    const worker = new Worker(new URL("./trace-worker.ts", import.meta.url), { type: "module" });
    worker.addEventListener("message", ({ data }: MessageEvent<TraceReply>) => this.#settle(slot, data));
    worker.addEventListener("error", (event) => {
      event.preventDefault();
      if (slot.worker === worker) this.#fail(slot, event.message || "worker crashed");
    });
    return worker;
  }

  #settle(slot: Slot, reply: TraceReply): void {
    if (slot.running?.jobId !== reply.jobId) return;
    const job = release(slot);
    if ("error" in reply) job?.reject(new Error(reply.error));
    else job?.resolve(reply);
    this.#dispatch();
  }

  #fail(slot: Slot, reason: string): void {
    stop(slot, reason);
    this.#dispatch();
  }
}

function release(slot: Slot): Job | undefined {
  const { running } = slot;
  clearTimeout(running?.timer);
  slot.running = undefined;
  return running;
}

function stop(slot: Slot, reason: string): void {
  slot.worker?.terminate();
  slot.worker = undefined;
  release(slot)?.reject(new Error(reason));
}
