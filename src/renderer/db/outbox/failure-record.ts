import { boundedReason } from "#shared/collections/failure-reason.ts";
import { wasDeadLettered } from "#shared/collections/sync-state/dead-letters.ts";
import type { SyncState } from "#shared/collections/sync-state/sync-state.schema.ts";
import { MAX_REASON_LENGTH } from "#shared/constants/field-limits.ts";
import type { AppError } from "#shared/errors.ts";

/**
 * What the outbox keeps of a push that failed as a whole. Nobody has judged its documents: they wait, so a code that
 * stands for a refusal moves into the reason.
 */
export function failureRecord({ code, message }: AppError): Partial<SyncState> {
  return wasDeadLettered(code)
    ? { failureCode: undefined, failureReason: boundedReason(`${code}: ${message}`, MAX_REASON_LENGTH) }
    : { failureCode: code, failureReason: boundedReason(message, MAX_REASON_LENGTH) };
}
