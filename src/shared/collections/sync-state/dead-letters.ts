import { boundedReason } from "#shared/collections/failure-reason.ts";
import type { SyncState } from "#shared/collections/sync-state/sync-state.schema.ts";
import { MAX_REASON_LENGTH } from "#shared/constants/field-limits.ts";
import type { ErrorCode } from "#shared/errors.ts";

/**
 * The codes with which head office permanently refuses a document. Such a write is not resent (see `retryRefusedWrites`
 * for the exceptions): its row stays in the outbox until the document is written again or a person dismisses it. A row
 * that failed for any other reason is still waiting. List every permanent refusal of a single document here, because a
 * missing code would lose the write.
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
 * Returns what the outbox stores for a refusal. A newer head office may use a code that the row cannot hold, or that
 * would leave the write waiting for ever. Such a code is moved into the reason, so that the write is still listed as
 * refused.
 */
export function refusalRecord(code: string, reason: string) {
  const known = blocksSending(code);
  return {
    failureCode: known ? code : "VALIDATION_FAILED",
    failureReason: boundedReason(known ? reason : `${code}: ${reason}`, MAX_REASON_LENGTH),
  } as const satisfies Partial<SyncState>;
}

/** What the outbox keeps when a merge had to drop one of two amendments. The merged document itself was accepted. */
export const CONTESTED = refusalRecord("WRITE_CONFLICT", "Two tills amended the same thing; only one change stands.");

/** Returns the error code to show for a listed row. */
export const listedCodeOf = ({ failureCode, failureReason }: SyncState): ErrorCode | undefined =>
  failureReason === CONTESTED.failureReason ? "WRITE_CONFLICT" : failureCode;
