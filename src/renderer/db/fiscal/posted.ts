import { logFiscalFailure } from "#ui/db/fiscal/log-failure.ts";

/*
 * A restored backup brings back records without their later attempts, and head office can supply only those that had
 * reached it. So the ids of posted records are also kept outside the database, where a restore leaves them alone.
 */

/** Declared here because a test compiles this file without the types of a page. */
declare const localStorage: { getItem(key: string): string | null; setItem(key: string, value: string): void };

const KEY = "korvanest.fbr.posted";
/** Half a year of posts. Head office has the older ones, unless it could not be reached in all that time. */
const IDS_KEPT = 20_000;

export const wasPosted = (recordId: string): boolean => readIds().includes(recordId);

export function notePosted(recordId: string, isPosted: boolean): void {
  const others = readIds().filter((id) => id !== recordId);
  try {
    localStorage.setItem(KEY, (isPosted ? [...others, recordId] : others).slice(-IDS_KEPT).join(" "));
  } catch (error) {
    logFiscalFailure("a posted record could not be noted", error, { usin: recordId });
  }
}

const readIds = (): string[] => localStorage.getItem(KEY)?.split(" ") ?? [];
