import { randomBytes } from "node:crypto";
import type { Clock } from "#main/clock.ts";
import { fieldRefusal } from "#shared/errors.ts";
import { createQueue } from "#shared/utils/queue.ts";

/** A page that sends nothing for this long has crashed or was reloaded. */
export const IDLE_LIMIT_MS = 120_000;

/** A dump on its way between the page and the host, one piece for each request. */
export interface Transfer {
  /** Releases its files. Called exactly once, after its last step. */
  release(): Promise<void>;
  /** Called before `release` when the transfer ends without its last step. */
  abandon?(reason: string): Promise<void>;
}

/** Holds at most one transfer, for one direction. Its steps run one after another. */
export function createTransferSlot<T extends Transfer>(clock: Clock) {
  const inTurn = createQueue();
  let current: { readonly id: string; readonly transfer: T; readonly ended: () => void } | undefined;
  let untilEnded = Promise.resolve();
  let cancelIdleLimit = () => {};

  function watch(id: string): void {
    cancelIdleLimit = clock.after(IDLE_LIMIT_MS, () => void cancel(id));
  }

  async function close(reason?: string): Promise<void> {
    const closing = current;
    if (!closing) return;
    current = undefined;
    cancelIdleLimit();
    try {
      if (reason !== undefined) await closing.transfer.abandon?.(reason);
      await closing.transfer.release();
    } finally {
      closing.ended();
    }
  }

  /** Without an id it ends whichever transfer is under way. */
  const cancel = (id?: string, reason = INTERRUPTED): Promise<void> =>
    inTurn(async () => {
      if (id === undefined || id === current?.id) await close(reason);
    });

  /** A step that fails ends the transfer. */
  const runStep = <R>(id: string, step: (transfer: T) => Promise<R>, isLast: (result: R) => boolean): Promise<R> =>
    inTurn(async () => {
      if (id !== current?.id) throw fieldRefusal("transferId", "unknown", INTERRUPTED);
      cancelIdleLimit();
      const result = await step(current.transfer).catch(async (error: unknown) => {
        await close();
        throw error;
      });
      if (isLast(result)) await close();
      else watch(id);
      return result;
    });

  return {
    /** Returns the transfer's id. A transfer that is still open belongs to a page that is gone, and is cancelled. */
    open: (create: () => Promise<T>): Promise<string> =>
      inTurn(async () => {
        await close(INTERRUPTED);
        const transfer = await create();
        const id = randomBytes(8).toString("hex");
        untilEnded = new Promise((ended) => (current = { id, transfer, ended }));
        watch(id);
        return id;
      }),
    runStep,
    cancel,
    /** Resolves when the transfer that is running or being opened has ended, successfully or not. */
    whenIdle: (): Promise<void> => inTurn(async () => {}).then(() => untilEnded),
  };
}

const INTERRUPTED = "The transfer of the backup's data was interrupted.";
