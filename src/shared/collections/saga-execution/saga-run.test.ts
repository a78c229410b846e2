/*
 * Runs are driven by hand through the transitions in `saga-run.ts`, with no database and one fixed
 * clock value, and the run that would be stored next is checked. `fresh` is a run of three steps,
 * and `after` folds successful steps into it, so a test can begin at the point it needs. From
 * there the tests follow a failure into the undo, the undo into its end or into a person's hands,
 * and an interrupted run into its recovery.
 */
import { expect, test } from "vitest";
import type { SagaExecution } from "#shared/collections/saga-execution/saga-execution.schema.ts";
import {
  actionForStrandedRun,
  afterCompensationFailed,
  afterCompensationSucceeded,
  afterDiscard,
  afterStepFailed,
  afterStepSucceeded,
  isAwaitingAttention,
  stepsToCompensate,
} from "#shared/collections/saga-execution/saga-run.ts";
import { appError } from "#shared/errors.ts";

const NOW = "2026-03-01T10:00:00.000Z";
/**
 * Shared by the tests without being reset: each transition returns a new object and copies the
 * list it extends.
 */
const fresh: SagaExecution = {
  id: "run",
  saga: "create_order",
  state: "pending",
  compensations: ["a", "b", "c"].map((stepId) => ({
    stepId,
    description: stepId,
    collection: "orders",
    compensation: { kind: "none" },
  })),
  completedStepIds: [],
  compensatedStepIds: [],
  compensationAttempts: {},
  startedAt: NOW,
  startedById: "user",
};
/**
 * `after("a", "b")` has two of the three steps applied, so it is still `executing`.
 */
const after = (...stepIds: string[]) => stepIds.reduce((run, stepId) => afterStepSucceeded(run, stepId, NOW), fresh);
const stepIdsOf = (run: SagaExecution) => stepsToCompensate(run).map(({ stepId }) => stepId);

// The order of the steps does not matter here: a run is complete once each id in `compensations`
// is also in `completedStepIds`.
test("a run is completed by its last missing step, and a step reported twice counts once", () => {
  expect(after("a", "a")).toMatchObject({ state: "executing", completedStepIds: ["a"] });
  expect(after("c", "a", "b")).toMatchObject({ state: "completed", finishedAt: NOW });
});

// Step c failed, so it never entered `completedStepIds` and is not undone. Undoing b leaves only
// a, and undoing a empties the list, which is what ends the run.
test("a failed step undoes only the applied steps, in reverse order", () => {
  const failed = afterStepFailed(after("a", "b"), "c", appError("STORAGE_UNAVAILABLE", "Disk full."), NOW);
  expect(failed).toMatchObject({
    state: "compensating",
    failedStepId: "c",
    failureCode: "STORAGE_UNAVAILABLE",
    failureReason: "Disk full.",
  });
  expect(stepIdsOf(failed)).toEqual(["b", "a"]);

  const half = afterCompensationSucceeded(failed, "b", NOW);
  expect(half.state).toBe("compensating");
  expect(stepIdsOf(half)).toEqual(["a"]);
  expect(afterCompensationSucceeded(half, "a", NOW)).toMatchObject({ state: "compensated", finishedAt: NOW });
});

test("a run whose first step fails has nothing to undo", () => {
  expect(afterStepFailed(fresh, "a", new Error("No."), NOW)).toMatchObject({ state: "compensated", finishedAt: NOW });
});

// Two failures were stored before the restart. The next makes 3, still below the limit of 4, and
// the one after makes 4 and ends the retries. `restarted` has no earlier `failureReason`, so the
// text begins with the undo itself.
test("an undo is given up at the fourth failure, counted across restarts", () => {
  const lost = appError("STORAGE_UNAVAILABLE", "Disk full.");
  const restarted: SagaExecution = { ...after("a"), state: "compensating", compensationAttempts: { a: 2 } };

  const third = afterCompensationFailed(restarted, "a", lost, NOW);
  expect(third).toMatchObject({ state: "compensating", compensationAttempts: { a: 3 } });
  const fourth = afterCompensationFailed(third, "a", lost, NOW);
  expect(fourth).toMatchObject({
    state: "needs_attention",
    finishedAt: NOW,
    failureReason: "Undoing 'a' failed after 4 attempts: Disk full.",
  });
  expect(isAwaitingAttention(fourth)).toBe(true);
  expect(isAwaitingAttention({ ...fourth, resolvedAt: NOW })).toBe(false);
});

// This is only the first attempt, but the code rules out a retry, so the limit is not waited for.
test("an undo that fails permanently is given up at once, and its reason is added to the first failure's", () => {
  const failed = afterStepFailed(after("a"), "b", new Error("First."), NOW);
  const given = afterCompensationFailed(failed, "a", appError("IMMUTABLE_FIELD", "Fixed."), NOW);
  expect(given).toMatchObject({
    state: "needs_attention",
    failureCode: "IMMUTABLE_FIELD",
    failureReason: "First. — and undoing 'a' also failed and cannot succeed on a retry (IMMUTABLE_FIELD): Fixed.",
  });
});

// The addition is measured first and the earlier reason gets what is left of the 2000 characters,
// so the x's are cut and the ending survives.
test("a reason never outgrows its field, and the undo's failure stays readable", () => {
  const failed = afterStepFailed(after("a"), "b", new Error("x".repeat(5000)), NOW);
  expect(failed.failureReason).toHaveLength(2000);
  const { failureReason } = afterCompensationFailed(failed, "a", appError("IMMUTABLE_FIELD", "Fixed."), NOW);
  expect(failureReason).toHaveLength(2000);
  expect(failureReason).toMatch(/^xxx.*: Fixed\.$/);
});

// The state is looked at before the steps: a `compensating` run is resumed even with no completed
// step, while `pending` and `executing` runs are told apart by whether one was completed.
test("an interrupted run is discarded, undone or left alone, but never continued", () => {
  expect(actionForStrandedRun(fresh)).toBe("discard");
  expect(actionForStrandedRun(after("a"))).toBe("compensate");
  expect(actionForStrandedRun({ ...fresh, state: "compensating" })).toBe("resume_compensation");
  expect(actionForStrandedRun({ ...fresh, state: "needs_attention" })).toBeUndefined();
  expect(afterDiscard({ ...fresh, failureReason: "Known." }, NOW)).toMatchObject({
    state: "compensated",
    failureReason: "Known.",
  });
});
