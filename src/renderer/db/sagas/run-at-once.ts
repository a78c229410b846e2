import { log } from "#bridge/page/client.ts";
import type { SagaExecution } from "#shared/collections/saga-execution/saga-execution.schema.ts";
import { afterStepSucceeded } from "#shared/collections/saga-execution/saga-run.ts";
import { appError, isAppError, isDiskFull, toAppError } from "#shared/errors.ts";
import type { AnyCollectionName } from "#shared/registry/schemas.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import { applyWrite } from "#ui/db/sagas/apply.ts";
import { beginExecution, type SagaPlan } from "#ui/db/sagas/plan.ts";
import { runSaga } from "#ui/db/sagas/run-saga.ts";
import type { WriteSteps } from "#ui/db/store/collection-steps.ts";
import type { Steps } from "#ui/db/store/port.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** A run that has ended. */
interface EndedRun extends SagaExecution {
  /** The sequel could not be written, although the run was. */
  readonly lacksSequel?: true;
}

/** Extra writes that follow a run's last step. They are not steps of it, and are never undone. */
interface Sequel<C extends AnyCollectionName> {
  readonly collections: readonly C[];
  readonly write: (collections: { readonly [Name in C]: WriteSteps<Name> }) => Steps<unknown>;
}

/** A failed run. It was either undone, or its undo did not finish and a person must resolve it. */
export type FailedRun =
  | { readonly kind: "needs_attention"; readonly executionId: string }
  | { readonly kind: "rolled_back"; readonly failureReason?: string };

/** `undefined` when the run completed. */
export function failureOf({ id, state, failureReason }: SagaExecution): FailedRun | undefined {
  if (state === "completed") return undefined;
  if (state === "needs_attention") return { kind: "needs_attention", executionId: id };
  return { kind: "rolled_back", ...(failureReason && { failureReason }) };
}

/** Runs a plan that has no sequel. */
export const runSagaWhole = (database: TillDatabase, plan: SagaPlan, startedById: string) =>
  runSagaWithSequel(database, plan, startedById, { collections: [], *write() {} });

/**
 * All steps, the record of the run and the sequel are one transaction, so after a crash the till has all of it or none,
 * and head office never sees a part.
 *
 * If a check refuses a step, nothing is written: the run that is returned as "compensated" is not stored either. A full
 * disk is thrown, so that the screen names it. If the storage fails otherwise, the plan is run step by step. That recovers
 * from a transient fault; otherwise the run records which step failed and undoes the others, like any saga.
 */
export async function runSagaWithSequel<C extends AnyCollectionName>(
  database: TillDatabase,
  plan: SagaPlan,
  startedById: string,
  sequel: Sequel<C>,
): Promise<EndedRun> {
  const { saga, executionId: execution } = plan;
  const begun = beginExecution(plan, startedById, nowAsDateString());
  try {
    const run = await applyWhole(database, plan, begun, sequel);
    log.info("saga", "completed", { saga, execution, steps: plan.steps.length });
    return run;
  } catch (error) {
    const { code, message } = toAppError(error);
    log.warn("saga", "could not be written at once", { saga, execution, code });
    if (code === "STATE_CONFLICT" || isDiskFull({ message })) throw error;
    const isRefusal = isAppError(error) && code !== "STORAGE_UNAVAILABLE";
    if (isRefusal) return { ...begun, state: "compensated", failureCode: code, failureReason: message };
  }

  await database.write(["saga_executions"], ({ saga_executions: runs }) => claimRun(runs, begun));
  const run = await runSaga(database, plan, startedById);
  if (run.state !== "completed" || sequel.collections.length === 0) return run;
  try {
    await database.write(sequel.collections, sequel.write);
    return run;
  } catch (error) {
    // The run succeeded and must be reported as such. A draft that is left behind finds its run, and is not written
    // again.
    log.warn("saga", "the sequel of a completed run was not written", {
      saga,
      execution,
      code: toAppError(error).code,
    });
    return { ...run, lacksSequel: true };
  }
}

/** A second run under the same id would skip every insert and report the first one's documents as its own. */
function* claimRun(runs: WriteSteps<"saga_executions">, run: SagaExecution): Steps<SagaExecution> {
  if (yield* runs.get(run.id)) {
    throw appError("STATE_CONFLICT", "This has been saved already, or is being saved.", {
      collection: "saga_executions",
      invariant: "run_started_twice",
    });
  }
  return yield* runs.insert(run);
}

function applyWhole<C extends AnyCollectionName>(
  database: TillDatabase,
  { steps }: SagaPlan,
  begun: SagaExecution,
  sequel: Sequel<C>,
) {
  const now = nowAsDateString();
  const written = new Set<AnyCollectionName>([...steps.map(({ collection }) => collection), ...sequel.collections]);
  return database.write([...written, "saga_executions"], function* (collections) {
    let run = yield* claimRun(collections.saga_executions, begun);
    for (const step of steps) {
      yield* applyWrite(collections, step, now);
      run = afterStepSucceeded(run, step.id, now);
    }
    yield* sequel.write(collections);
    return yield* collections.saga_executions.upsert(run);
  });
}
