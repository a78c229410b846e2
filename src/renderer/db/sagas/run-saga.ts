import { log } from "#bridge/page/client.ts";
import type { PersistedCompensation } from "#shared/collections/saga-execution/compensation.blocks.ts";
import type { SagaExecution } from "#shared/collections/saga-execution/saga-execution.schema.ts";
import {
  afterCompensationFailed,
  afterCompensationSucceeded,
  afterStepFailed,
  afterStepSucceeded,
  stepsToCompensate,
} from "#shared/collections/saga-execution/saga-run.ts";
import { toAppError } from "#shared/errors.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import { applyCompensation, applyWrite } from "#ui/db/sagas/apply.ts";
import { beginExecution, nextStepToExecute, type SagaPlan, type SagaStep } from "#ui/db/sagas/plan.ts";
import { isUnfinished } from "#ui/db/sagas/unfinished.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export interface SagaOptions {
  readonly now?: () => string;
  readonly sleep?: (milliseconds: number) => Promise<void>;
}

/** The waits before an undo is tried for the second, third and fourth time. */
const COMPENSATION_RETRY_DELAYS_MS = [50, 100, 200] as const;

const compensationRetryDelayMs = (attempt: number): number | undefined => COMPENSATION_RETRY_DELAYS_MS[attempt - 1];

/** The runs that this page is carrying out, by id. */
const underWay = new WeakMap<TillDatabase, Map<string, Promise<SagaExecution>>>();

/**
 * Applies a plan and returns its run: "completed", "compensated" (everything was undone) or "needs_attention". A step and
 * the record of it are one transaction, so after a crash the till knows exactly what was done.
 *
 * An `executionId` runs once. Calling again with it returns that run and writes nothing new.
 */
export function runSaga(
  db: TillDatabase,
  plan: SagaPlan,
  startedById: string,
  options: SagaOptions = {},
): Promise<SagaExecution> {
  const runs = underWay.get(db) ?? new Map<string, Promise<SagaExecution>>();
  underWay.set(db, runs);
  const running =
    runs.get(plan.executionId) ?? runOnce(db, plan, startedById, options).finally(() => runs.delete(plan.executionId));
  runs.set(plan.executionId, running);
  return db.aheadOfLongReads(running);
}

async function runOnce(
  db: TillDatabase,
  plan: SagaPlan,
  startedById: string,
  options: SagaOptions,
): Promise<SagaExecution> {
  const { now = nowAsDateString } = options;
  const { saga, executionId: execution } = plan;
  let run = await begin(db, plan, startedById, now());
  if (!isUnfinished(run)) return run;
  // Storage failed during an earlier call. The plan may have changed since, so that attempt is undone, not continued.
  if (run.completedStepIds.length > 0) return compensateExecution(db, run, options);
  log.info("saga", "starting", { saga, execution, steps: plan.steps.length });

  for (let step = nextStepToExecute(plan, run); step; step = nextStepToExecute(plan, run)) {
    try {
      run = await execute(db, run, step, now());
    } catch (error) {
      const { code, message } = toAppError(error);
      log.error("saga", "step failed", { saga, execution, step: step.id, code, message });
      const failed = await db.saga_executions.upsert(afterStepFailed(run, step.id, error, now()));
      return failed.state === "compensating" ? compensateExecution(db, failed, options) : failed;
    }
  }
  log.info("saga", "completed", { saga, execution });
  return run;
}

/** Records a new run, or returns the stored one with this id if that has finished or written something. */
const begin = (db: TillDatabase, plan: SagaPlan, startedById: string, now: string): Promise<SagaExecution> =>
  db.write(["saga_executions"], function* ({ saga_executions: runs }) {
    const stored = yield* runs.get(plan.executionId);
    if (stored && (!isUnfinished(stored) || stored.completedStepIds.length > 0)) return stored;
    const run = beginExecution(plan, startedById, now);
    return yield* runs.upsert(plan.steps.length > 0 ? run : { ...run, state: "completed", finishedAt: now });
  });

const execute = (db: TillDatabase, run: SagaExecution, step: SagaStep, now: string): Promise<SagaExecution> =>
  db.write([step.collection, "saga_executions"], function* (collections) {
    yield* applyWrite(collections, step, now);
    return yield* collections.saga_executions.upsert(afterStepSucceeded(run, step.id, now));
  });

/** Undoes the remaining steps of a run in reverse order, and returns the run as it ended. */
export async function compensateExecution(
  db: TillDatabase,
  execution: SagaExecution,
  { now = nowAsDateString, sleep = pause }: SagaOptions = {},
): Promise<SagaExecution> {
  let run = execution;
  for (let [entry] = stepsToCompensate(run); entry; [entry] = stepsToCompensate(run)) {
    const { stepId: step } = entry;
    try {
      run = await undo(db, run, entry, now());
      continue;
    } catch (error) {
      run = await db.saga_executions.upsert(afterCompensationFailed(run, step, error, now()));
    }
    const { saga, id } = run;
    if (run.state === "needs_attention") {
      log.error("saga", "compensation gave up; a person is needed", {
        saga,
        execution: id,
        step,
        code: run.failureCode ?? null,
      });
      return run;
    }
    const attempt = run.compensationAttempts[step] ?? 0;
    const delayMs = compensationRetryDelayMs(attempt) ?? 0;
    log.warn("saga", "compensation failed, retrying", { saga, step, attempt, delayMs });
    await sleep(delayMs);
  }
  return run;
}

const undo = (
  db: TillDatabase,
  run: SagaExecution,
  entry: PersistedCompensation,
  now: string,
): Promise<SagaExecution> =>
  db.write([entry.collection, "stock_movements", "saga_executions"], function* (collections) {
    yield* applyCompensation(collections, entry, now);
    return yield* collections.saga_executions.upsert(afterCompensationSucceeded(run, entry.stepId, now));
  });

const pause = (milliseconds: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, milliseconds));
