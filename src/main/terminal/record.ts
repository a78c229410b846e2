import { join } from "node:path";
import { openAtomicJsonFile, type FileSteps } from "#main/files/atomic-json-file.ts";
import { logger } from "#main/log/logger.ts";
import { terminalConfigSchema, type TerminalConfig, type TerminalIdentity } from "#main/terminal/config.ts";
import { appError } from "#shared/errors.ts";
import { createQueue } from "#shared/utils/queue.ts";

export type TerminalRecord = ReturnType<typeof createTerminalRecord>;

/** `terminal.json` in the given folder. Changes are queued, and each starts from what the last one wrote. */
export function createTerminalRecord({ folder, steps }: { readonly folder: string; readonly steps?: FileSteps }) {
  const store = openAtomicJsonFile<TerminalConfig>({
    path: join(folder, "terminal.json"),
    revive: (value) => terminalConfigSchema.parse(value),
    label: "terminal config",
    ...(steps && { steps }),
  });
  const inTurn = createQueue();

  const writeTerminalConfig = (config: TerminalConfig): Promise<void> =>
    store.write(terminalConfigSchema.parse(config));

  /** A change that returns the record it was given writes nothing. */
  const mutateTerminalConfig = (change: (current: TerminalConfig) => TerminalConfig): Promise<TerminalConfig> =>
    inTurn(async () => {
      const current = await store.read();
      if (!current) {
        throw appError(
          "INTERNAL_ERROR",
          "Cannot update the terminal config before it has been created. `initialiseTerminalConfig()` runs at startup and must have completed first.",
        );
      }
      const changed = change(current);
      if (changed === current) return current;
      const next = terminalConfigSchema.parse(changed);
      await store.write(next);
      return next;
    });

  const updateTerminalConfig = (change: Partial<TerminalConfig>): Promise<TerminalConfig> =>
    mutateTerminalConfig((current) => ({ ...current, ...change }));

  return {
    terminalConfigPath: (): string => store.path,
    /** Not queued: may return the record from before or after a change that is under way. */
    readTerminalConfig: (): Promise<TerminalConfig | null> => store.read(),
    /** For the first creation only. */
    writeTerminalConfig,
    mutateTerminalConfig,
    updateTerminalConfig,

    /** The identity and both protected secrets always come from one pairing answer, so they are written together. */
    async recordProvisioning(
      identity: TerminalIdentity,
      encryptedPepper: string,
      encryptedDeviceToken: string,
      formerDeviceIds: readonly string[] = [],
    ): Promise<TerminalConfig> {
      const secrets = { encryptedPepper, encryptedDeviceToken };
      const config = await updateTerminalConfig({ identity, ...secrets, formerDeviceIds: [...formerDeviceIds] });
      const { deviceId, deviceCode, countryCode: country } = identity;
      logger.info("device", "terminal provisioned", { deviceId, deviceCode, country });
      return config;
    },

    /** Null clears the offset. */
    async setPromisedDeliveryOffset(days: number | null): Promise<number | null> {
      if (days !== null) {
        return (await updateTerminalConfig({ promisedDeliveryOffsetDays: days })).promisedDeliveryOffsetDays ?? null;
      }
      if (!(await store.read())) return null;
      await mutateTerminalConfig((current) => {
        const { promisedDeliveryOffsetDays, ...rest } = current;
        return promisedDeliveryOffsetDays === undefined ? current : rest;
      });
      return null;
    },
  };
}
