import type { DatabaseState, DataLoss } from "#bridge/backup.ts";
import type { TerminalInfo } from "#bridge/contract.ts";
import { invoke, tryInvoke } from "#bridge/page/client.ts";
import type { DeviceCounterName } from "#shared/device-counters.ts";
import { watchedValue } from "#shared/utils/watched-value.ts";
import { hasNumber } from "#ui/db/device-numbers.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Of the customers' numbers, one may be missing without a loss: that of somebody whom another till has registered too. */
const ON_PAPERS = ["lastIssuedOrderNumber", "lastIssuedPaymentNumber"] as const satisfies readonly DeviceCounterName[];

/** Set while work that never reached head office may be missing, because the database was damaged. */
export const dataLoss = watchedValue<DataLoss | null>(null);

async function noteDatabase(found: DatabaseState): Promise<void> {
  const answer = await tryInvoke("backup:note-database", { found });
  if (answer.ok) dataLoss.set(answer.value);
}

/** Call it before a database is created: after a crash in between, the next start would find that one and miss nothing. */
export const noteNewDatabase = (): Promise<void> => noteDatabase("new");

/** Finds out whether the database has lost its latest writes. Call it before anything is numbered. */
export async function noteOpenDatabase(
  database: TillDatabase,
  { deviceId, expectedNumbers = {} }: Pick<TerminalInfo, "deviceId" | "expectedNumbers">,
): Promise<void> {
  const device = deviceId === undefined ? undefined : await database.devices.get(deviceId);
  const isKnown = async (counter: DeviceCounterName) =>
    !device || hasNumber(database, device, counter, expectedNumbers[counter] ?? 0);
  const known = await Promise.all(ON_PAPERS.map(isKnown));
  await noteDatabase(known.includes(false) ? "behind" : "whole");
}

/** For a manager who has dealt with it. */
export async function acceptDataLoss(): Promise<void> {
  await invoke("backup:accept-loss");
  dataLoss.set(null);
}
