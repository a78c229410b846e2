import { createContext, useContext } from "react";
import type { ErrorCode } from "#shared/errors.ts";
import { fullResync, getReplicationStatus, startReplication } from "#ui/db/replication/replication.ts";
import type { ReplicationStatus } from "#ui/db/replication/status.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export const ReplicationContext = createContext<ReplicationStatus | null>(null);

/** How replication stands, followed live. Outside the provider: as it stands at this moment. */
export const useReplication = (): ReplicationStatus => useContext(ReplicationContext) ?? getReplicationStatus();

/** What a paired terminal replicates. */
export interface ReplicationTarget {
  readonly database: TillDatabase;
  readonly brandId: string;
  readonly storeId: string;
}

let bound: ReplicationTarget | undefined;

/** Names what the two requests below work on. Answers what forgets it again. */
export function bindReplication(target: ReplicationTarget): () => void {
  bound = target;
  return () => {
    if (bound === target) bound = undefined;
  };
}

export type StartAnswer =
  | { readonly outcome: "started" }
  | { readonly outcome: "failed"; readonly code: ErrorCode }
  /** The terminal is not paired. */
  | { readonly outcome: "unavailable" };

/** Starts replication after it has stopped, and tells whether it now runs. */
export async function requestStartReplication(): Promise<StartAnswer> {
  if (!bound) return { outcome: "unavailable" };
  await startReplication(bound.database, bound.brandId, bound.storeId);
  const { startedAt, lifecycleFailure, connection } = getReplicationStatus();
  if (startedAt && !connection.failureCode) return { outcome: "started" };
  return { outcome: "failed", code: lifecycleFailure ?? connection.failureCode ?? "INTERNAL_ERROR" };
}

/** Asks head office for everything again. */
export const requestFullResync = async (): Promise<"done" | "failed" | "unavailable"> =>
  bound ? fullResync(bound.database, bound.brandId, bound.storeId) : "unavailable";
