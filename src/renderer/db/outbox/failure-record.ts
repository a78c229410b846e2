import { boundedReason } from "#shared/collections/failure-reason.ts";
import { blocksSending } from "#shared/collections/sync-state/dead-letters.ts";
import type { SyncState } from "#shared/collections/sync-state/sync-state.schema.ts";
import { MAX_REASON_LENGTH } from "#shared/constants/field-limits.ts";
import type { AppError } from "#shared/errors.ts";

/**
 * What an outbox row records when the whole push request failed. Its documents were not refused and must be sent again,
 * so an error code that would mark them as refused goes into the reason instead.
 */
export function failureRecord({ code, message }: AppError): Partial<SyncState> {
  return blocksSending(code)
    ? { failureCode: undefined, failureReason: boundedReason(`${code}: ${message}`, MAX_REASON_LENGTH) }
    : { failureCode: code, failureReason: boundedReason(message, MAX_REASON_LENGTH) };
}
