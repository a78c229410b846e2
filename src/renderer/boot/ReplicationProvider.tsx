import { type ReactNode, useEffect, useSyncExternalStore } from "react";
import type { TerminalInfo } from "#bridge/contract.ts";
import { bindReplication, ReplicationContext } from "#ui/boot/replication.ts";
import { startFiscalQueue } from "#ui/db/fiscal/queue.ts";
import {
  getReplicationStatus,
  startReplication,
  stopReplication,
  subscribeToReplicationStatus,
} from "#ui/db/replication/replication.ts";
import { prepareGoods } from "#ui/db/stock/prepare-goods.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** The sign-in screen comes first. */
const GOODS_DELAY_MS = 500;

/**
 * Runs replication and the fiscal queue whenever the terminal is paired, even with nobody signed in: on a new terminal
 * the accounts must arrive before anybody can sign in. Reads the goods meanwhile, which takes longer with every year of
 * stock movements.
 */
export function ReplicationProvider({
  database,
  terminal: { provisioned, brandId, storeId, deviceId },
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
    return startFiscalQueue(database, { brandId, storeId, deviceId });
  }, [database, provisioned, brandId, storeId, deviceId]);

  useEffect(() => {
    if (!provisioned || !brandId || !storeId) return undefined;
    const timer = setTimeout(() => prepareGoods(database, { brandId, storeId }), GOODS_DELAY_MS);
    return () => clearTimeout(timer);
  }, [database, provisioned, brandId, storeId]);

  const status = useSyncExternalStore(subscribeToReplicationStatus, getReplicationStatus);
  return <ReplicationContext value={status}>{children}</ReplicationContext>;
}
