import { log } from "#bridge/page/client.ts";
import { toAppError } from "#shared/errors.ts";

/** Leaves a line in the log when the work fails, and hands the failure on to whoever words it. */
export async function orLog<T>(scope: string, message: string, work: Promise<T>): Promise<T> {
  try {
    return await work;
  } catch (error) {
    log.warn(scope, message, { code: toAppError(error).code });
    throw error;
  }
}
