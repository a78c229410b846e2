import { randomBytes } from "node:crypto";
import { join } from "node:path";
import { retentionSchema, timeOfDay } from "#bridge/requests.ts";
import { openAtomicJsonFile } from "#main/files/atomic-json-file.ts";
import type { Secrets } from "#main/secrets/secrets.ts";
import { fieldRefusal, toAppError } from "#shared/errors.ts";
import { z } from "#shared/inputs/zod.ts";
import { createQueue } from "#shared/utils/queue.ts";

const FILE_NAME = "backup.json";
const MAX_FAILURE_LENGTH = 300;
/** More than retention ever keeps. */
const NAMES_NOTED = 500;

const optionalText = z.string().nullable().default(null);

const configSchema = z.object({
  version: z.literal(1),
  folder: optionalText,
  /** Protected by the operating system. Never log it. */
  passphraseBlob: optionalText,
  /** Changes whenever the passphrase is set, so that a listing can recognise older backups without deriving a key. */
  keyId: optionalText,
  schedule: z.object({ enabled: z.boolean(), times: z.array(timeOfDay) }).default({ enabled: false, times: [] }),
  retention: retentionSchema.default({ keepCount: 30, deleteAfterDays: 90 }),
  lastBackup: z
    .object({ at: z.string(), ok: z.boolean(), failure: z.string().exactOptional() })
    .nullable()
    .default(null),
  /** For each slot, the local date of the last occurrence that was backed up. */
  lastRunBySlot: z.record(z.string(), z.string()).default({}),
  lastBootAppVersion: optionalText,
  lastSnapshotDate: optionalText,
  pendingSnapshotRestore: optionalText,
  /** The snapshot restored last, until the next is taken: its unsent work is in no other copy. */
  restoredSnapshot: optionalText,
  /** The snapshot that equals the live data, until a page has opened that. */
  unopenedSnapshot: optionalText,
  /** Whether the database that this restore replaces holds writes that head office does not have. */
  replacesUnsentWork: z.boolean().default(true),
  /** Whether no page could open it. */
  replacesDamage: z.boolean().default(false),
  /**
   * The names of the latest backup files and snapshots in the order they were written. Their dates do not tell it,
   * because this computer's clock may have been wrong.
   */
  written: z.array(z.string()).default([]),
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

/** This terminal's stored settings for backups, their schedule and snapshots. */
export function createBackupSettings({ folder, secrets }: SettingsOptions) {
  const file = openAtomicJsonFile({
    path: join(folder, FILE_NAME),
    revive: (value) => configSchema.parse(value),
    label: "backup config",
  });
  const inTurn = createQueue();

  const readBackupConfig = async (): Promise<BackupConfig> => (await file.read()) ?? DEFAULTS;

  /** Replaces top-level fields. Updates are queued, and each applies to the result of the previous one. */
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

    /** Call it before a backup file or a snapshot gets its name. */
    noteWriting: (name: string): Promise<unknown> =>
      updateBackupConfig(({ written }) => ({ written: [...written, name].slice(-NAMES_NOTED) })),

    async setBackupPassphrase(passphrase: string): Promise<BackupConfig> {
      if (passphrase.trim() === "")
        throw fieldRefusal("passphrase", "required", "A backup passphrase cannot be blank.");
      return updateBackupConfig({ passphraseBlob: await secrets.encryptSecret(passphrase), keyId: newKeyId() });
    },

    /** Takes the config as an argument, so that the caller gets a passphrase and a key id that belong together. */
    async getBackupPassphrase({ passphraseBlob }: BackupConfig): Promise<string | null> {
      if (passphraseBlob === null) return null;
      return secrets.decryptSecret(passphraseBlob, (renewed) =>
        // Somebody may have set another passphrase since.
        updateBackupConfig((current) => (current.passphraseBlob === passphraseBlob ? { passphraseBlob: renewed } : {})),
      );
    },
  };
}

/** Compares two names by when they were noted, the latest first. Names that were not noted are older. */
export const lastWrittenFirst =
  ({ written }: BackupConfig) =>
  (a: string, b: string): number =>
    written.lastIndexOf(b) - written.lastIndexOf(a);

export const failedBackup = (at: string, message: string) => ({
  at,
  ok: false,
  failure: message.slice(0, MAX_FAILURE_LENGTH) || "unknown",
});

const newKeyId = () => randomBytes(8).toString("hex");
