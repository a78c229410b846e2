import type { SagaExecution } from "#shared/collections/saga-execution/saga-execution.schema.ts";
import { RESUMABLE_SAGA_STATES } from "#shared/collections/saga-execution/saga-run.ts";
import type { CollectionName } from "#shared/constants/collections.ts";

/** The query for runs that are under way or were interrupted, oldest first. */
export const UNFINISHED_RUNS = {
  selector: { state: { $in: RESUMABLE_SAGA_STATES } },
  index: ["state", "startedAt"],
  sort: { startedAt: "asc" },
} as const;

export const isUnfinished = ({ state }: SagaExecution): boolean =>
  (RESUMABLE_SAGA_STATES as readonly string[]).includes(state);

/** The documents that a run has written so far, by steps or by undoing them. No `id`: a step that deleted by a condition. */
export const documentsWrittenBy = (run: SagaExecution): readonly { collection: CollectionName; id?: string }[] =>
  run.compensations
    .filter(({ stepId }) => run.completedStepIds.includes(stepId))
    .flatMap(({ collection, targetId, compensation }) => {
      const { collection: ledger, document: counterRow } = compensation;
      const target = { collection, id: targetId };
      return ledger && counterRow ? [target, { collection: ledger, id: String(counterRow["id"]) }] : [target];
    });
