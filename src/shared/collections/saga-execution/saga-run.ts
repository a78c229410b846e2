import { boundedReason } from "#shared/collections/failure-reason.ts";
import type { PersistedCompensation } from "#shared/collections/saga-execution/compensation.blocks.ts";
import type { SagaExecution, SagaState } from "#shared/collections/saga-execution/saga-execution.schema.ts";
import { MAX_LONG_TEXT_LENGTH } from "#shared/constants/field-limits.ts";
import { toAppError } from "#shared/errors.ts";

/** A run in one of these states is still running, or was interrupted and is recovered when the database opens. */
export const RESUMABLE_SAGA_STATES = ["pending", "executing", "compensating"] as const satisfies readonly SagaState[];

export const MAX_COMPENSATION_ATTEMPTS = 4;

export const isAwaitingAttention = (run: SagaExecution): boolean =>
  run.state === "needs_attention" && run.resolvedAt === undefined;

/** Returns the steps still to undo, in reverse order. */
export const stepsToCompensate = (run: SagaExecution): readonly PersistedCompensation[] =>
  run.compensations
    .filter(({ stepId }) => run.completedStepIds.includes(stepId) && !run.compensatedStepIds.includes(stepId))
    .toReversed();

/**
 * Decides what to do with an interrupted run. It is never continued, because only its undo is stored. Returns
 * `undefined` for a run that had ended.
 */
export function actionForStrandedRun(run: SagaExecution): "discard" | "compensate" | "resume_compensation" | undefined {
  if (run.state === "compensating") return "resume_compensation";
  if (run.state !== "pending" && run.state !== "executing") return undefined;
  return run.completedStepIds.length === 0 ? "discard" : "compensate";
}

// ── Transitions: each returns the run as it is stored next ───────────────────

export function afterStepSucceeded(run: SagaExecution, stepId: string, now: string): SagaExecution {
  const completedStepIds = withStep(run.completedStepIds, stepId);
  return run.compensations.every((step) => completedStepIds.includes(step.stepId))
    ? { ...run, completedStepIds, state: "completed", finishedAt: now }
    : { ...run, completedStepIds, state: "executing" };
}

export function afterStepFailed(run: SagaExecution, stepId: string, failure: unknown, now: string): SagaExecution {
  const { code, message } = toAppError(failure);
  return compensatingOrDone(
    {
      ...run,
      failedStepId: stepId,
      failureReason: boundedReason(message, MAX_LONG_TEXT_LENGTH),
      failureCode: code,
    },
    now,
  );
}

export const afterCompensationSucceeded = (run: SagaExecution, stepId: string, now: string): SagaExecution =>
  compensatingOrDone({ ...run, compensatedStepIds: withStep(run.compensatedStepIds, stepId) }, now);

/** The undo is retried while that can help. After that a person has to investigate. */
export function afterCompensationFailed(
  run: SagaExecution,
  stepId: string,
  failure: unknown,
  now: string,
): SagaExecution {
  const error = toAppError(failure);
  const attempts = (run.compensationAttempts[stepId] ?? 0) + 1;
  const compensationAttempts = { ...run.compensationAttempts, [stepId]: attempts };
  // Every undo is safe to repeat, so it is treated as having an idempotency key.
  const retryable = error.shouldRetry(true);
  if (retryable && attempts < MAX_COMPENSATION_ATTEMPTS) return { ...run, compensationAttempts, state: "compensating" };

  const note = retryable ? `after ${attempts} attempts` : `and cannot succeed on a retry (${error.code})`;
  return {
    ...run,
    compensationAttempts,
    state: "needs_attention",
    failureCode: error.code,
    failureReason: extendedReason(run.failureReason, stepId, `${note}: ${error.message}`),
    finishedAt: now,
  };
}

/** For a run that was interrupted before it wrote anything. */
export const afterDiscard = (run: SagaExecution, now: string): SagaExecution => ({
  ...run,
  state: "compensated",
  failureReason:
    run.failureReason ?? "The terminal stopped before this operation wrote anything, so there was nothing to undo.",
  finishedAt: now,
});

const withStep = (stepIds: readonly string[], stepId: string): readonly string[] =>
  stepIds.includes(stepId) ? stepIds : [...stepIds, stepId];

const compensatingOrDone = (run: SagaExecution, now: string): SagaExecution =>
  stepsToCompensate(run).length === 0
    ? { ...run, state: "compensated", finishedAt: now }
    : { ...run, state: "compensating" };

/** If both reasons do not fit, the earlier one is shortened, because why the undo failed matters more. */
function extendedReason(earlier: string | undefined, stepId: string, outcome: string): string {
  if (!earlier) return boundedReason(`Undoing '${stepId}' failed ${outcome}`, MAX_LONG_TEXT_LENGTH);
  const addition = boundedReason(` — and undoing '${stepId}' also failed ${outcome}`, MAX_LONG_TEXT_LENGTH);
  return boundedReason(earlier, MAX_LONG_TEXT_LENGTH - addition.length) + addition;
}
