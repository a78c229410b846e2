import { createContext, useContext } from "react";
import type { ErrorCode } from "#shared/errors.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { fullResync, getReplicationStatus, startReplication } from "#ui/db/replication/replication.ts";
import type { ReplicationStatus } from "#ui/db/replication/status.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export const ReplicationContext = createContext<ReplicationStatus | null>(null);

/** The live replication status. Outside the provider it is a snapshot that does not update. */
export const useReplication = (): ReplicationStatus => useContext(ReplicationContext) ?? getReplicationStatus();

/** What a paired terminal replicates. */
interface ReplicationTarget extends Branch {
  readonly database: TillDatabase;
}

let bound: ReplicationTarget | undefined;

/** Sets the target of the two requests below. Returns the function that unsets it. */
export function bindReplication(target: ReplicationTarget): () => void {
  bound = target;
  return () => {
    if (bound === target) bound = undefined;
  };
}

type StartAnswer =
  | { readonly outcome: "started" }
  | { readonly outcome: "failed"; readonly code: ErrorCode }
  /** The terminal is not paired. */
  | { readonly outcome: "unavailable" };

/** Restarts replication after it has stopped, and resolves to whether it now runs. */
export async function requestStartReplication(): Promise<StartAnswer> {
  if (!bound) return { outcome: "unavailable" };
  await startReplication(bound.database, bound.brandId, bound.storeId);
  const { startedAt, lifecycleFailure, connection } = getReplicationStatus();
  if (startedAt && !connection.failureCode) return { outcome: "started" };
  return { outcome: "failed", code: lifecycleFailure ?? connection.failureCode ?? "INTERNAL_ERROR" };
}

/** Pulls everything from head office again. */
export const requestFullResync = async (): Promise<"done" | "failed" | "unavailable"> =>
  bound ? fullResync(bound.database, bound.brandId, bound.storeId) : "unavailable";
