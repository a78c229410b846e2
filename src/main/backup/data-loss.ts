import type { DatabaseState, DataLoss, NotedWrite } from "#bridge/backup.ts";
import type { Snapshots } from "#main/backup/snapshots.ts";
import { logger } from "#main/log/logger.ts";
import { reasonOf } from "#main/log/reason.ts";
import { issuedNumbersOf } from "#main/terminal/config.ts";
import type { TerminalRecord } from "#main/terminal/record.ts";

interface DataLossOptions {
  readonly record: Pick<TerminalRecord, "readTerminalConfig" | "updateTerminalConfig">;
  readonly snapshots: Pick<Snapshots, "noteOpened" | "noteDamaged" | "keepNewestSnapshot">;
}

/** Finds out, from what the pages say, whether the database was damaged, and remembers it until a manager has dealt with it. */
export function createDataLossRecord({ record, snapshots }: DataLossOptions) {
  /**
   * A till has a database before it is paired. If it finds none later, the browser could not read the old one and has
   * deleted it. Returns what is known of the loss.
   */
  async function noteDatabase(found: DatabaseState): Promise<DataLoss | null> {
    if (found !== "new") {
      const noting = found === "damaged" ? snapshots.noteDamaged() : snapshots.noteOpened();
      await noting.catch((error: unknown) => {
        logger.error("backup", "the state of the database could not be noted", { found, detail: reasonOf(error) });
      });
    }
    const config = await record.readTerminalConfig();
    // A page that has just created its database lacks the last write too.
    const isLost = found === "new" || (found === "behind" && config?.lastWrite);
    if (!isLost || !config?.identity) return config?.dataLoss ?? null;

    const issued = issuedNumbersOf(config);
    // Where only the latest writes are missing, the database still holds all that any snapshot does.
    if (found === "new") {
      const hasCopy = await snapshots.keepNewestSnapshot().catch((error: unknown) => {
        logger.error("backup", "no snapshot could be kept for the lost database", { detail: reasonOf(error) });
        return true;
      });
      // It was lost right after the pairing, with nothing in it that head office lacks.
      if (!issued && !hasCopy) return null;
    }
    logger.error("backup", "the database was damaged, and has lost documents", { found, ...issued });
    await record.updateTerminalConfig({ dataLoss: issued ?? {}, lastWrite: undefined });
    return issued ?? {};
  }

  return {
    noteDatabase,
    noteWrite: async (write: NotedWrite | null): Promise<void> => {
      await record.updateTerminalConfig({ lastWrite: write ?? undefined });
    },
    acceptLoss: async (): Promise<void> => {
      await record.updateTerminalConfig({ dataLoss: undefined });
    },
  };
}
