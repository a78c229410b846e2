import type { DataLoss } from "#bridge/backup.ts";
import { invoke, tryInvoke } from "#bridge/page/client.ts";
import { watchedValue } from "#shared/utils/watched-value.ts";

/** Set while work that never reached head office may be missing, because the browser has deleted a damaged database. */
export const dataLoss = watchedValue<DataLoss | null>(null);

/** Call it before a database is created: after a crash in between, the next start would find that one and miss nothing. */
export async function noteDatabase(isNew: boolean): Promise<void> {
  const answer = await tryInvoke("backup:note-database", { isNew });
  if (answer.ok) dataLoss.set(answer.value);
}

/** For a manager who has dealt with it. */
export async function acceptDataLoss(): Promise<void> {
  await invoke("backup:accept-loss");
  dataLoss.set(null);
}
