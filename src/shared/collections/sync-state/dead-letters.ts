import { boundedReason } from "#shared/collections/failure-reason.ts";
import type { SyncState } from "#shared/collections/sync-state/sync-state.schema.ts";
import { MAX_REASON_LENGTH } from "#shared/constants/field-limits.ts";
import { type ErrorCode, isKnownErrorCode, shouldRetry } from "#shared/errors.ts";

/**
 * The codes that mark a write as refused for good. It is not resent (see `retryRefusedWrites` for the exceptions): its row
 * stays in the outbox until the document is written again or a person dismisses it. A row with any other code is still
 * waiting.
 */
export const DEAD_LETTERABLE_CODES = [
  "DUPLICATE",
  "VALIDATION_FAILED",
  "CAPABILITY_REQUIRED",
  "REFERENCE_NOT_FOUND",
  "INVARIANT_VIOLATED",
  "IMMUTABLE_FIELD",
  "REFERENCE_REQUIRED",
  "REFERENCE_INACTIVE",
  "REFERENCE_OUT_OF_SCOPE",
  "BLOCKED_BY_CHILDREN",
  "HARD_DELETE_FORBIDDEN",
] as const satisfies readonly ErrorCode[];
type DeadLetterableCode = (typeof DEAD_LETTERABLE_CODES)[number];

export const wasDeadLettered = (code: string | undefined): code is DeadLetterableCode =>
  DEAD_LETTERABLE_CODES.some((known) => known === code);

/**
 * Head office cannot read the document's form, because either it or this till was updated first. The write waits, and is
 * sent again whenever one of the two may have been updated since.
 */
export const awaitsUpdate = (code: string | undefined): code is "SCHEMA_REJECTED" => code === "SCHEMA_REJECTED";

/** Whether a write that was refused with this code is not sent again for now. */
export const blocksSending = (code: string | undefined): code is DeadLetterableCode | "SCHEMA_REJECTED" =>
  wasDeadLettered(code) || awaitsUpdate(code);

/**
 * Whether head office may accept the same write later. A push can be repeated safely. A code that this build does not know
 * may mean anything, so such a write waits too.
 */
export const isTemporary = (code: string): boolean => !isKnownErrorCode(code) || shouldRetry(code, true);

/**
 * Returns what an outbox row stores about a failed push. The code decides whether the write counts as refused, so a code
 * that would say the opposite of `isRefused` is moved into the reason.
 */
export function failureRecord(code: string, reason: string, isRefused: boolean) {
  const isStored = isKnownErrorCode(code) && blocksSending(code) === isRefused;
  return {
    failureCode: isStored ? code : isRefused ? "VALIDATION_FAILED" : undefined,
    failureReason: boundedReason(isStored ? reason : `${code}: ${reason}`, MAX_REASON_LENGTH),
  } as const satisfies Partial<SyncState>;
}

/** What the outbox keeps when a merge had to drop one of two amendments. The merged document itself was accepted. */
export const CONTESTED = failureRecord(
  "WRITE_CONFLICT",
  "Two tills amended the same thing; only one change stands.",
  true,
);

/** Returns the error code to show for a listed row. */
export const listedCodeOf = ({ failureCode, failureReason }: SyncState): ErrorCode | undefined =>
  failureReason === CONTESTED.failureReason ? "WRITE_CONFLICT" : failureCode;
