/*
 * Puts the terminal's parts together around one record and offers them as a single object. Status,
 * disk encryption and server contact each get the record, and the disk check also gets the
 * function that initialises the terminal. Reading the terminal's information first waits for the
 * cached identity, then reads the config again and adds the values that change while the program
 * runs.
 */
import type { TerminalInfo } from "#bridge/contract.ts";
import type { Endpoints } from "#main/config/endpoints.ts";
import { isDevBootstrapEnabled, type BuildMode } from "#main/dev/build-mode.ts";
import type { pushToRenderer } from "#main/ipc/push.ts";
import type { Secrets } from "#main/secrets/secrets.ts";
import type { TerminalConfig } from "#main/terminal/config.ts";
import { createDiskEncryptionCheck } from "#main/terminal/disk-encryption.ts";
import { readHardwareIdentifiers } from "#main/terminal/hardware.ts";
import { runPowerShell } from "#main/terminal/powershell.ts";
import type { TerminalRecord } from "#main/terminal/record.ts";
import { createServerContact } from "#main/terminal/server-contact.ts";
import { createTerminalStatus } from "#main/terminal/status.ts";

interface TerminalOptions {
  /** The user-data folder. */
  readonly folder: string;
  readonly mode: BuildMode;
  readonly endpoints: Endpoints;
  readonly record: TerminalRecord;
  readonly secrets: Secrets;
  readonly push: typeof pushToRenderer;
}

export type Terminal = ReturnType<typeof createTerminal>;

/** This terminal's record, identity and status readings. */
export function createTerminal({ folder, mode, endpoints, record, secrets, push }: TerminalOptions) {
  // The development hook is declared further down. It can be passed here because function
  // declarations are hoisted, and it is not called before the terminal is initialised.
  const status = createTerminalStatus({
    record,
    readHardwareIdentifiers: () => readHardwareIdentifiers(runPowerShell),
    canStoreSecrets: secrets.canStoreSecrets,
    maybeProvisionForDevelopment,
  });
  const { initialiseTerminal } = status;
  const disk = createDiskEncryptionCheck({ folder, record, initialiseTerminal, push, run: runPowerShell });
  // The contact lookup is kept out of the returned object because it needs a config; readInfo
  // supplies the one it has just read.
  const { serverContactOf, ...contact } = createServerContact({ record, push });

  async function maybeProvisionForDevelopment(config: TerminalConfig): Promise<TerminalConfig> {
    if (!isDevBootstrapEnabled(mode)) return config;
    // Imported only after the mode check, so a build without the development bootstrap never loads
    // this module.
    const { provisionForDevelopment } = await import("#main/dev/provisioning.ts");
    if (!(await provisionForDevelopment(record, secrets))) return config;
    // Provisioning has changed the stored record, so the config passed in is out of date and must
    // be read again. Returning it would leave the terminal shown as unpaired.
    return (await record.readTerminalConfig()) ?? config;
  }

  // Tries to read both secrets and discards them. If either read rejects, the answer is false; the
  // error itself is not passed on.
  const canRevealSecrets = (): Promise<boolean> =>
    Promise.all([secrets.getBrandPepper(), secrets.getDeviceToken()]).then(
      () => true,
      () => false,
    );

  return {
    ...record,
    ...status,
    ...disk,
    ...contact,

    /** Combines the cached identity with the values that can change. */
    async readInfo(): Promise<TerminalInfo> {
      // This has to come first: on a first start it creates the config that the next line reads.
      const established = await initialiseTerminal();
      const config = await record.readTerminalConfig();
      const { identity, promisedDeliveryOffsetDays, lastWrite, snapshotRestoredAt } = config ?? {};
      const dashboardOrigin = identity && endpoints.dashboardOriginFor(identity.countryCode);
      // Optional values are left out when absent instead of being sent as undefined. An offset of
      // 0 days is a real setting, hence the comparison with undefined. For disk encryption, a
      // reading from this run wins over the stored one, and "unknown" is the last resort.
      return {
        ...established,
        ...(established.provisioned && !(await canRevealSecrets()) && { secretsUnusable: true }),
        ...(dashboardOrigin && { dashboardOrigin }),
        printingHalted: config?.printingHalted === true,
        ...(promisedDeliveryOffsetDays !== undefined && { promisedDeliveryOffsetDays }),
        ...(lastWrite && { lastWrite }),
        ...(snapshotRestoredAt && { snapshotRestoredAt }),
        diskEncryption: disk.lastDiskEncryptionReading() ?? config?.diskEncryption ?? "unknown",
        serverContact: serverContactOf(config),
      };
    },
  };
}
