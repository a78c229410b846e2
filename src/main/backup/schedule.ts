import { type BackupConfig, type BackupSettings, failedBackup } from "#main/backup/settings.ts";
import { requireBackupFolder } from "#main/backup/store.ts";
import type { Clock } from "#main/clock.ts";
import type { pushToRenderer } from "#main/ipc/push.ts";
import { logger } from "#main/log/logger.ts";
import { reasonOf } from "#main/log/reason.ts";
import { currentInstant, currentTime } from "#shared/utils/current-time.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";

export const TICK_MS = 60_000;

interface SchedulerOptions {
  readonly settings: BackupSettings;
  readonly clock: Clock;
  readonly push: typeof pushToRenderer;
}

/**
 * Only the page can read the database, so the scheduler notifies it of a due slot every minute until the backup is
 * written.
 */
export function createBackupScheduler({ settings, clock, push }: SchedulerOptions) {
  let isRunning = false;
  let cancelTick = () => {};

  async function tick(): Promise<void> {
    try {
      await offerDueSlot();
    } catch (error) {
      logger.error("backup", "the backup scheduler tick failed", { detail: reasonOf(error) });
    }
    cancelTick();
    if (isRunning) cancelTick = clock.after(TICK_MS, () => void tick());
  }

  async function offerDueSlot(): Promise<void> {
    const config = await settings.readBackupConfig();
    if (!config.schedule.enabled || config.folder === null || config.passphraseBlob === null) return;
    const slot = dueSlot(config.schedule.times, config.lastRunBySlot, new Date(currentTime()));
    if (slot === null || !(await isFolderThere(config))) return;
    logger.info("backup", "a scheduled backup is due", { slot });
    push("backup:due", { slot });
  }

  /** Records a missing folder as a failed backup, once. */
  async function isFolderThere(config: BackupConfig): Promise<boolean> {
    try {
      await requireBackupFolder(config);
      return true;
    } catch (error) {
      const lastBackup = failedBackup(currentInstant(), messageOf(error));
      if (config.lastBackup?.failure === lastBackup.failure) return false;
      logger.error("backup", "backup failed", { detail: lastBackup.failure });
      await settings.updateBackupConfig({ lastBackup });
      return false;
    }
  }

  return {
    startBackupScheduler(): void {
      isRunning = true;
      void tick();
      logger.info("backup", "backup scheduler started");
    },
    stopBackupScheduler(): void {
      isRunning = false;
      cancelTick();
    },
  };
}

/** Records the date the slot was due, not today's: if last night's backup ran this morning, tonight's is still due. */
export const markSlotRun = (settings: BackupSettings, slot: string): Promise<unknown> =>
  settings.updateBackupConfig(({ lastRunBySlot }) => ({
    lastRunBySlot: { ...lastRunBySlot, [slot]: occurrenceOf(slot, new Date(currentTime())) },
  }));

/** Returns the earliest slot of the day that has not run since it was last due, or null. */
export function dueSlot(slots: readonly string[], lastRunBySlot: BackupConfig["lastRunBySlot"], now: Date) {
  const isDue = (slot: string) => {
    const recorded = lastRunBySlot[slot] ?? "";
    // A future date was recorded by a wrong clock, and must not block the slot until that day.
    return recorded < occurrenceOf(slot, now) || recorded > localDateOf(now);
  };
  return inDayOrder(slots).find(isDue) ?? null;
}

export function nextScheduledAt(
  slots: readonly string[],
  enabled: boolean,
  now = new Date(currentTime()),
): string | null {
  const ordered = inDayOrder(slots);
  const laterToday = ordered.find((slot) => minutesInto(slot) > minutesOf(now));
  const slot = laterToday ?? ordered[0];
  if (!enabled || slot === undefined) return null;
  const day = now.getDate() + (laterToday === undefined ? 1 : 0);
  return new Date(now.getFullYear(), now.getMonth(), day, 0, minutesInto(slot)).toISOString();
}

/** By this computer's clock and zone, not the branch's. */
export function localDateOf(instant: Date, addDays = 0): string {
  const day = Date.UTC(instant.getFullYear(), instant.getMonth(), instant.getDate() + addDays);
  return new Date(day).toISOString().slice(0, 10);
}

const occurrenceOf = (slot: string, now: Date) => localDateOf(now, minutesInto(slot) <= minutesOf(now) ? 0 : -1);
const inDayOrder = (slots: readonly string[]) => slots.toSorted((a, b) => minutesInto(a) - minutesInto(b));
const minutesInto = (slot: string) => Number(slot.slice(0, 2)) * 60 + Number(slot.slice(3));
const minutesOf = (instant: Date) => instant.getHours() * 60 + instant.getMinutes();
