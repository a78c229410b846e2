import type { Clock } from "#main/clock.ts";
import { logger } from "#main/log/logger.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";

/** Work that quitting waits for, while the windows are still open and requests are still handled. */
interface QuitWait {
  /** For the log. */
  readonly name: string;
  /** After this long the till quits anyway. */
  readonly limitMs: number;
  /** Resolves at once when nothing is under way. */
  readonly until: () => Promise<unknown>;
}

/** Waits for all of them in parallel. Never rejects. */
export async function waitBeforeQuit(waits: readonly QuitWait[], clock: Clock): Promise<void> {
  await Promise.all(waits.map((wait) => waitWithinLimit(wait, clock)));
}

async function waitWithinLimit({ name, limitMs, until }: QuitWait, clock: Clock): Promise<void> {
  let cancelLimit = () => {};
  const limit = new Promise<never>((_, reject) => {
    cancelLimit = clock.after(limitMs, () => reject(new Error(`not finished after ${limitMs} ms`)));
  });
  try {
    await Promise.race([until(), limit]);
  } catch (error) {
    logger.warn("app", "quitting without waiting any longer", { for: name, reason: messageOf(error) });
  } finally {
    cancelLimit();
  }
}
