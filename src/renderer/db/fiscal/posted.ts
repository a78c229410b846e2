import { logFiscalFailure } from "#ui/db/fiscal/log-failure.ts";
import { keepIds, readKeptIds } from "#ui/db/kept-ids.ts";

/*
 * A restored backup brings back records without their later attempts, and head office can supply only those that had
 * reached it. So the ids of posted records are also kept outside the database, where a restore leaves them alone.
 */

const KEY = "korvanest.fbr.posted";
/** Half a year of posts. Head office has the older ones, unless it could not be reached in all that time. */
const IDS_KEPT = 20_000;

export const wasPosted = (recordId: string): boolean => readKeptIds(KEY).includes(recordId);

export function notePosted(recordId: string, isPosted: boolean): void {
  const others = readKeptIds(KEY).filter((id) => id !== recordId);
  try {
    keepIds(KEY, (isPosted ? [...others, recordId] : others).slice(-IDS_KEPT));
  } catch (error) {
    logFiscalFailure("a posted record could not be noted", error, { usin: recordId });
  }
}
