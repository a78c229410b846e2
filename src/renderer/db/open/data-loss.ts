import { combineLatest, map } from "rxjs";
import { type DatabaseState, type DataLoss, NOTED_COLLECTIONS } from "#bridge/backup.ts";
import type { TerminalInfo } from "#bridge/contract.ts";
import { invoke, tryInvoke } from "#bridge/page/client.ts";
import type { LastNumbers } from "#shared/device-counters.ts";
import { watchedValue } from "#shared/utils/watched-value.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import { noteRestore } from "#ui/db/replication/pull-state.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Set while work that never reached head office may be missing, because the database was damaged. */
export const dataLoss = watchedValue<DataLoss | null>(null);

/**
 * Tells the host what was found. Call it before a database is created: after a crash in between, the next start would find
 * that one and miss nothing.
 */
export async function noteDatabase(found: DatabaseState): Promise<void> {
  const answer = await tryInvoke("backup:note-database", { found });
  if (answer.ok) dataLoss.set(answer.value);
}

/**
 * Finds out whether the database has lost its latest writes, and tells the host of each order, payment and payout from now
 * on. Numbers would not tell: a till that is killed, or a refused return, leaves some unused.
 */
export async function noteOpenDatabase(
  database: TillDatabase,
  { lastWrite }: Pick<TerminalInfo, "lastWrite">,
): Promise<void> {
  const isBehind = lastWrite && !(await database[lastWrite.collection].get(lastWrite.id));
  // Head office may have what is missing, as after a restore.
  if (isBehind) await noteRestore(database, nowAsDateString());
  await noteDatabase(isBehind ? "behind" : "whole");
  for (const collection of NOTED_COLLECTIONS) {
    database.feed.subscribe(collection, (changes) => {
      const written = changes.findLast(({ before, isReplicated }) => !before && !isReplicated);
      if (written) void tryInvoke("backup:note-write", { collection, id: written.id });
    });
  }
}

interface IssuedNumbers extends LastNumbers {
  readonly brandId: string;
  readonly deviceCode: string;
}

/**
 * The last of the issued numbers that are on papers which this till still holds; 0 if it holds none. Databases lose their
 * latest writes, so what is missing has the numbers after these.
 */
export const lastNumbersHeld$ = (
  database: TillDatabase,
  {
    brandId,
    deviceCode,
    lastIssuedOrderNumber = 0,
    lastIssuedPaymentNumber = 0,
    lastIssuedDesignerPayoutNumber = 0,
  }: IssuedNumbers,
) =>
  combineLatest({
    order: database.orders
      .find({
        selector: { brandId, deviceCode, orderNumber: { $lte: lastIssuedOrderNumber } },
        index: ["brandId", "deviceCode", "orderNumber"],
        sort: { orderNumber: "desc" },
        limit: 1,
      })
      .$.pipe(map(([last]) => last?.orderNumber ?? 0)),
    receipt: database.payments
      .find({
        selector: { brandId, deviceCode, paymentNumber: { $lte: lastIssuedPaymentNumber } },
        index: ["brandId", "deviceCode", "paymentNumber"],
        sort: { paymentNumber: "desc" },
        limit: 1,
      })
      .$.pipe(map(([last]) => last?.paymentNumber ?? 0)),
    payout: database.designer_payments
      .find({
        selector: { brandId, deviceCode, payoutNumber: { $lte: lastIssuedDesignerPayoutNumber } },
        index: ["brandId", "deviceCode", "payoutNumber"],
        sort: { payoutNumber: "desc" },
        limit: 1,
      })
      .$.pipe(map(([last]) => last?.payoutNumber ?? 0)),
  });

/** For a manager who has dealt with it. */
export async function acceptDataLoss(): Promise<void> {
  await invoke("backup:accept-loss");
  dataLoss.set(null);
}
