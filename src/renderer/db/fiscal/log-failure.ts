import { log } from "#bridge/page/client.ts";
import { toAppError } from "#shared/errors.ts";

const MAX_REASON_LENGTH = 200;

/** Fiscal work never fails the payment or hand-over that caused it, so the log is where its failures go. */
export function logFiscalFailure(message: string, failure: unknown, details: Readonly<Record<string, string>> = {}) {
  const error = toAppError(failure);
  log.warn("fbr", message, { ...details, code: error.code, reason: error.message.slice(0, MAX_REASON_LENGTH) });
}
