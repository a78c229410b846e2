import { boundedReason } from "#shared/collections/failure-reason.ts";
import type { SyncState } from "#shared/collections/sync-state/sync-state.schema.ts";
import { MAX_REASON_LENGTH } from "#shared/constants/field-limits.ts";
import type { ErrorCode } from "#shared/errors.ts";

/**
 * Why head office refuses a document for good. Nothing sends such a write again: its row stays in the outbox until the
 * document is written anew or a person dismisses it. A row that failed for any other reason is still waiting. Every way
 * in which head office can refuse a single document for good belongs here: a code left out would lose the write.
 */
export const DEAD_LETTERABLE_CODES = [
  "DUPLICATE",
  "SCHEMA_REJECTED",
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
export type DeadLetterableCode = (typeof DEAD_LETTERABLE_CODES)[number];

export const wasDeadLettered = (code: string | undefined): code is DeadLetterableCode =>
  DEAD_LETTERABLE_CODES.some((known) => known === code);

/**
 * What the outbox keeps of a refusal. Head office may be newer than this build and refuse with a code that the row could
 * not hold, or that would leave the write waiting for ever; such a code moves into the reason, so that no refused write
 * is lost from sight.
 */
export function refusalRecord(code: string, reason: string) {
  const known = wasDeadLettered(code);
  return {
    failureCode: known ? code : "VALIDATION_FAILED",
    failureReason: boundedReason(known ? reason : `${code}: ${reason}`, MAX_REASON_LENGTH),
  } as const satisfies Partial<SyncState>;
}

/** What the outbox keeps when a merge had to drop one of two amendments. The merged document itself was accepted. */
export const CONTESTED = refusalRecord("WRITE_CONFLICT", "Two tills amended the same thing; only one change stands.");

/** The code to tell a person about a listed row. */
export const listedCodeOf = ({ failureCode, failureReason }: SyncState): ErrorCode | undefined =>
  failureReason === CONTESTED.failureReason ? "WRITE_CONFLICT" : failureCode;
