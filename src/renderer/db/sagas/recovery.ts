import { log } from "#bridge/page/client.ts";
import type { SagaExecution } from "#shared/collections/saga-execution/saga-execution.schema.ts";
import {
  actionForStrandedRun,
  afterDiscard,
  isAwaitingAttention,
} from "#shared/collections/saga-execution/saga-run.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import { compensateExecution, type SagaOptions } from "#ui/db/sagas/run-saga.ts";
import { UNFINISHED_RUNS } from "#ui/db/sagas/unfinished.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

interface Recovery {
  readonly discarded: readonly SagaExecution[];
  readonly compensated: readonly SagaExecution[];
  readonly needsAttention: readonly SagaExecution[];
}

/**
 * Settles the runs that a shutdown interrupted, before any screen can start a new one. They are undone, never
 * continued: a run stores how to undo its steps, but not the steps themselves.
 */
export async function recoverStrandedSagas(db: TillDatabase, options: SagaOptions = {}): Promise<Recovery> {
  const stranded = await db.saga_executions.find(UNFINISHED_RUNS).exec();
  const discarded: SagaExecution[] = [];
  const compensated: SagaExecution[] = [];
  const needsAttention: SagaExecution[] = [];
  if (stranded.length > 0) {
    log.warn("saga", "found runs stranded by a previous shutdown", { count: stranded.length });
  }
  for (const run of stranded) {
    const { saga, id: execution } = run;
    if (actionForStrandedRun(run) === "discard") {
      const { now = nowAsDateString } = options;
      discarded.push(await db.saga_executions.upsert(afterDiscard(run, now())));
      log.info("saga", "discarded a run that had written nothing", { saga, execution });
      continue;
    }
    const undone = await compensateExecution(db, run, options);
    if (isAwaitingAttention(undone)) {
      needsAttention.push(undone);
      const code = undone.failureCode ?? null;
      log.error("saga", "a stranded run could not be undone and needs a person", { saga, execution, code });
    } else {
      compensated.push(undone);
      log.info("saga", "undid a stranded run", { saga, execution });
    }
  }
  return { discarded, compensated, needsAttention };
}
