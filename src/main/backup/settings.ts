import { randomBytes } from "node:crypto";
import { join } from "node:path";
import { retentionSchema, timeOfDay } from "#bridge/requests.ts";
import { refusal } from "#main/backup/refusal.ts";
import { openAtomicJsonFile } from "#main/files/atomic-json-file.ts";
import type { Secrets } from "#main/secrets/secrets.ts";
import { toAppError } from "#shared/errors.ts";
import { z } from "#shared/inputs/zod.ts";
import { createQueue } from "#shared/utils/queue.ts";

const FILE_NAME = "backup.json";
const MAX_FAILURE_LENGTH = 300;

const optionalText = z.string().nullable().default(null);

const configSchema = z.object({
  version: z.literal(1),
  folder: optionalText,
  /** Protected by the operating system. Never log it. */
  passphraseBlob: optionalText,
  /** Names the act of setting the passphrase, so that a listing can tell old backups without deriving a key. */
  keyId: optionalText,
  schedule: z.object({ enabled: z.boolean(), times: z.array(timeOfDay) }).default({ enabled: false, times: [] }),
  retention: retentionSchema.default({ keepCount: 30, deleteAfterDays: 90 }),
  lastBackup: z
    .object({ at: z.string(), ok: z.boolean(), failure: z.string().exactOptional() })
    .nullable()
    .default(null),
  /** The local date of the occurrence that each slot last satisfied. */
  lastRunBySlot: z.record(z.string(), z.string()).default({}),
  lastBootAppVersion: optionalText,
  lastSnapshotDate: optionalText,
  pendingSnapshotRestore: optionalText,
});
export type BackupConfig = z.output<typeof configSchema>;
type Change = Partial<BackupConfig>;

const DEFAULTS = configSchema.parse({ version: 1 });

interface SettingsOptions {
  /** The user-data folder. */
  readonly folder: string;
  readonly secrets: Pick<Secrets, "encryptSecret" | "decryptSecret">;
}

export type BackupSettings = ReturnType<typeof createBackupSettings>;

/** What backups, their schedule and the snapshots remember about this terminal. */
export function createBackupSettings({ folder, secrets }: SettingsOptions) {
  const file = openAtomicJsonFile({
    path: join(folder, FILE_NAME),
    revive: (value) => configSchema.parse(value),
    label: "backup config",
  });
  const inTurn = createQueue();

  const readBackupConfig = async (): Promise<BackupConfig> => (await file.read()) ?? DEFAULTS;

  /** Replaces top-level fields of the content that is current when the change's turn comes. */
  const updateBackupConfig = (change: Change | ((current: BackupConfig) => Change)): Promise<BackupConfig> =>
    inTurn(async () => {
      const current = await readBackupConfig();
      const merged = configSchema.safeParse({
        ...current,
        ...(typeof change === "function" ? change(current) : change),
      });
      if (!merged.success) throw toAppError(merged.error);
      await file.write(merged.data);
      return merged.data;
    });

  return {
    readBackupConfig,
    updateBackupConfig,

    async setBackupPassphrase(passphrase: string): Promise<BackupConfig> {
      if (passphrase.trim() === "") throw refusal("passphrase", "required", "A backup passphrase cannot be blank.");
      return updateBackupConfig({ passphraseBlob: await secrets.encryptSecret(passphrase), keyId: newKeyId() });
    },

    /** Takes the content, so that the caller has the passphrase and its key id from the same moment. */
    async getBackupPassphrase({ passphraseBlob }: BackupConfig): Promise<string | null> {
      if (passphraseBlob === null) return null;
      return secrets.decryptSecret(passphraseBlob, (renewed) =>
        // Somebody may have set another passphrase since.
        updateBackupConfig((current) => (current.passphraseBlob === passphraseBlob ? { passphraseBlob: renewed } : {})),
      );
    },
  };
}

export const failedBackup = (at: string, message: string) => ({
  at,
  ok: false,
  failure: message.slice(0, MAX_FAILURE_LENGTH) || "unknown",
});

const newKeyId = () => randomBytes(8).toString("hex");
