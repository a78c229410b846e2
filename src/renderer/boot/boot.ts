import type { TerminalInfo } from "#bridge/contract.ts";
import { invoke, log } from "#bridge/page/client.ts";
import type { BootValue } from "#ui/boot/boot-value.ts";
import { seedDiskEncryption } from "#ui/boot/disk-encryption.ts";
import { seedPrintingHalted } from "#ui/boot/printing-halted.ts";
import { seedServerContact } from "#ui/boot/server-contact.ts";
import { noteOpenDatabase } from "#ui/db/open/data-loss.ts";
import { initDatabase } from "#ui/db/open/database.ts";
import { noteRestore } from "#ui/db/replication/pull-state.ts";
import { watchDisk } from "#ui/db/store/full-disk.ts";

/** Loads the boot value. Rejects with the first failure. */
export async function boot(): Promise<BootValue> {
  const opening = watchDisk().then(initDatabase);
  const [appInfo, terminal, database] = await Promise.all([invoke("app:get-info"), readTerminal(), opening]);
  log.info("boot", "database open", { collections: database.collectionNames.length });
  await noteOpenDatabase(database, terminal);
  if (terminal.snapshotRestoredAt) await noteRestore(database, terminal.snapshotRestoredAt);
  const { fingerprint, source, deviceCode, provisioned, secretsAvailable, printingHalted } = terminal;
  log.info("boot", "terminal identity", {
    fingerprint,
    source,
    deviceCode,
    provisioned,
    secretsAvailable,
    printingHalted,
  });
  return { database, appInfo, terminal };
}

/** Readings that change while the till runs go to their own stores; the rest stays in the boot value. */
async function readTerminal(): Promise<TerminalInfo> {
  const terminal = await invoke("terminal:get-info");
  seedServerContact(terminal.serverContact);
  seedPrintingHalted(terminal.printingHalted);
  seedDiskEncryption(terminal.diskEncryption);
  return terminal;
}
