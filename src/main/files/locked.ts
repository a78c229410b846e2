import { setTimeout as wait } from "node:timers/promises";

/** Virus scanners and indexers hold a file for a moment after it was written, and Windows then refuses to touch it. */
const LOCKED_RETRY_DELAYS_MS = [20, 40, 80, 160, 320, 480] as const;

const isTransientlyLocked = (error: unknown): boolean =>
  ["EPERM", "EBUSY", "EACCES"].includes(systemCodeOf(error) ?? "");
export const isNotFound = (error: unknown): boolean => systemCodeOf(error) === "ENOENT";
export const isDriveFull = (error: unknown): boolean => systemCodeOf(error) === "ENOSPC";
/** The disk cannot read the content, as on a bad sector. */
export const isDiskFault = (error: unknown): boolean => systemCodeOf(error) === "EIO";

/** The last failure reaches the caller unchanged, with its system code. */
export async function retryWhileLocked<T>(step: () => Promise<T>): Promise<T> {
  for (const delay of LOCKED_RETRY_DELAYS_MS) {
    try {
      return await step();
    } catch (error) {
      if (!isTransientlyLocked(error)) throw error;
      await wait(delay);
    }
  }
  return step();
}

const systemCodeOf = (error: unknown): string | undefined =>
  error instanceof Error ? (error as NodeJS.ErrnoException).code : undefined;
