import { type ReactNode, useEffect, useSyncExternalStore } from "react";
import type { TerminalInfo } from "#bridge/contract.ts";
import { readAhead } from "#ui/boot/read-ahead.ts";
import { bindReplication, ReplicationContext } from "#ui/boot/replication.ts";
import { startFiscalQueue } from "#ui/db/fiscal/queue.ts";
import {
  catchUp,
  getReplicationStatus,
  startReplication,
  stopReplication,
  subscribeToReplicationStatus,
} from "#ui/db/replication/replication.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** The sign-in screen comes before anything that reads for seconds. */
const READS_DELAY_MS = 500;

/**
 * Runs replication and the fiscal queue whenever the terminal is paired, even with nobody signed in: on a new terminal
 * the accounts must arrive before anybody can sign in. Meanwhile it reads what takes longer with every year.
 */
export function ReplicationProvider({
  database,
  terminal: { provisioned, brandId, storeId, deviceId, formerDeviceIds },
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

  useEffect(() => {
    if (!provisioned || !brandId || !storeId || !deviceId) return undefined;
    const scope = { brandId, storeId, deviceId, formerDeviceIds };
    let stop = () => {};
    const timer = setTimeout(() => {
      stop = startFiscalQueue(database, scope, () => catchUp("fiscal_invoices"));
    }, READS_DELAY_MS);
    return () => {
      clearTimeout(timer);
      stop();
    };
  }, [database, provisioned, brandId, storeId, deviceId, formerDeviceIds]);

  useEffect(() => {
    if (!provisioned || !brandId || !storeId) return undefined;
    const timer = setTimeout(() => void readAhead(database, { brandId, storeId }), READS_DELAY_MS);
    return () => clearTimeout(timer);
  }, [database, provisioned, brandId, storeId]);

  const status = useSyncExternalStore(subscribeToReplicationStatus, getReplicationStatus);
  return <ReplicationContext value={status}>{children}</ReplicationContext>;
}
