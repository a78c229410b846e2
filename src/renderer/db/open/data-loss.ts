import type { DatabaseState, DataLoss } from "#bridge/backup.ts";
import type { TerminalInfo } from "#bridge/contract.ts";
import { invoke, tryInvoke } from "#bridge/page/client.ts";
import { watchedValue } from "#shared/utils/watched-value.ts";
import { hasNumber } from "#ui/db/device-numbers.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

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
  { deviceId, lastOrderNumber = 0 }: Pick<TerminalInfo, "deviceId" | "lastOrderNumber">,
): Promise<void> {
  const device = deviceId === undefined ? undefined : await database.devices.get(deviceId);
  const isBehind = device && !(await hasNumber(database, device, "lastIssuedOrderNumber", lastOrderNumber));
  await noteDatabase(isBehind ? "behind" : "whole");
  // From now on the loss is the host's to remember.
  if (isBehind) {
    await database.devices.modify(device.id, (known) => ({ ...known, lastIssuedOrderNumber: lastOrderNumber }));
  }
}

/** For a manager who has dealt with it. */
export async function acceptDataLoss(): Promise<void> {
  await invoke("backup:accept-loss");
  dataLoss.set(null);
}
