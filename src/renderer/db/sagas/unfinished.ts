import type { SagaExecution } from "#shared/collections/saga-execution/saga-execution.schema.ts";
import { RESUMABLE_SAGA_STATES } from "#shared/collections/saga-execution/saga-run.ts";

/** The query for runs that are under way or were interrupted, oldest first. */
export const UNFINISHED_RUNS = {
  selector: { state: { $in: RESUMABLE_SAGA_STATES } },
  index: ["state", "startedAt"],
  sort: { startedAt: "asc" },
} as const;

export const isUnfinished = ({ state }: SagaExecution): boolean =>
  (RESUMABLE_SAGA_STATES as readonly string[]).includes(state);
