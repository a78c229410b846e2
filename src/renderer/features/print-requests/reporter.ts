/*
 * Sends print results over the bridge and keeps the undelivered ones in memory by request id.
 * `report` makes its first attempt at once; a retryable error stores the result and arms one
 * shared timer, which calls `resend` to try the stored results again. An accepted or permanently
 * refused answer drops the result.
 */
import { log, tryInvoke } from "#bridge/page/client.ts";
import type { PrintRequestResult } from "#shared/inputs/print-requests.ts";
import { LOG_SCOPE } from "#ui/features/print-requests/requests.ts";
import type { PrintOutcome } from "#ui/features/printing/print-outcome.ts";

const FINISH_RETRY_FIRST_MS = 5000;
const FINISH_RETRY_MAX_MS = 60_000;
const FAILURE_REASON_MAX = 500;

/**
 * Reports the result of each claimed request to head office, and retries until it is accepted or permanently refused.
 */
export class Reporter {
  readonly #unfinished = new Map<string, PrintRequestResult>();
  #delayMs = FINISH_RETRY_FIRST_MS;
  #timer: ReturnType<typeof setTimeout> | undefined;

  report(id: string, outcome: PrintOutcome): Promise<void> {
    return this.#finish(id, resultOf(outcome));
  }

  resend(): void {
    for (const [id, result] of this.#unfinished) void this.#finish(id, result);
  }

  async #finish(id: string, result: PrintRequestResult): Promise<void> {
    const answer = await tryInvoke("print-request:finish", { id, result });
    if (answer.ok) {
      this.#unfinished.delete(id);
      this.#delayMs = FINISH_RETRY_FIRST_MS;
    } else if (answer.error.retryability === "permanent") {
      this.#unfinished.delete(id);
      log.error(LOG_SCOPE, "head office refused the result", { id, code: answer.error.code });
    } else {
      this.#unfinished.set(id, result);
      log.warn(LOG_SCOPE, "result not delivered yet; will retry", { id, code: answer.error.code });
      this.#retryLater();
    }
  }

  #retryLater(): void {
    // One timer serves all the stored results, so several failures in one pass arm it once and
    // double the wait once.
    if (this.#timer !== undefined) return;
    this.#timer = setTimeout(() => {
      this.#timer = undefined;
      this.resend();
    }, this.#delayMs);
    // Repeated failures wait 5, 10, 20 and 40 seconds, then 60, since 80 is over the cap. One
    // accepted result brings the wait back to 5.
    this.#delayMs = Math.min(this.#delayMs * 2, FINISH_RETRY_MAX_MS);
  }
}

function resultOf(outcome: PrintOutcome): PrintRequestResult {
  if (outcome.ok) return { outcome: "printed" };
  const failureReason = outcome.reason.trim().slice(0, FAILURE_REASON_MAX);
  // Spreading an empty reason adds no property, so a reason of blanks only leaves `failureReason`
  // out.
  return { outcome: "failed", failureCode: outcome.code, ...(failureReason && { failureReason }) };
}
