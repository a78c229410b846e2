import { type ReactNode, useEffect, useSyncExternalStore } from "react";
import type { TerminalInfo } from "#bridge/contract.ts";
import { bindReplication, ReplicationContext } from "#ui/boot/replication.ts";
import {
  getReplicationStatus,
  startReplication,
  stopReplication,
  subscribeToReplicationStatus,
} from "#ui/db/replication/replication.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/**
 * Replicates for as long as the terminal is paired, whoever is signed in: a new terminal has nobody who could sign in
 * before the accounts have arrived.
 */
export function ReplicationProvider({
  database,
  terminal: { provisioned, brandId, storeId },
  children,
}: {
  readonly database: TillDatabase;
  readonly terminal: TerminalInfo;
  readonly children: ReactNode;
}) {
  useEffect(() => {
    if (!provisioned || !brandId || !storeId) return undefined;
    void startReplication(database, brandId, storeId);
    const unbind = bindReplication({ database, brandId, storeId });
    return () => {
      unbind();
      void stopReplication();
    };
  }, [database, provisioned, brandId, storeId]);

  const status = useSyncExternalStore(subscribeToReplicationStatus, getReplicationStatus);
  return <ReplicationContext value={status}>{children}</ReplicationContext>;
}
