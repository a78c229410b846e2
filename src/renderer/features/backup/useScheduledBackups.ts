import { useEffect } from "react";
import { toast } from "sonner";
import { log, subscribe } from "#bridge/page/client.ts";
import { areBackupsPaused, pendingBackup, writeBackupOnce } from "#ui/db/backup/pending-backup.ts";
import { useStrings } from "#ui/strings/language.tsx";

const FIRST_PAUSE_MS = 5 * 60_000;
const LONGEST_PAUSE_MS = 60 * 60_000;

/** The slots whose last attempt failed. Kept across sign-outs, and timed with a monotonic clock. */
const pauses = new Map<string, { readonly ms: number; readonly until: number }>();
const answering = new Set<string>();

/** Writes a backup whenever the host says that one is due, and says why the till stays open when it waits for one. */
export function useScheduledBackups(): void {
  const { backupHoldsQuit } = useStrings();
  useEffect(() => subscribe("backup:due", ({ slot }) => void answerDueSlot(slot)), []);
  useEffect(
    () =>
      subscribe("app:quitting", () => {
        const backup = pendingBackup();
        if (!backup) return;
        const notice = toast(backupHoldsQuit, { duration: Infinity });
        // The till stays open when an update cannot be installed.
        const dismiss = () => toast.dismiss(notice);
        void backup.then(dismiss, dismiss);
      }),
    [backupHoldsQuit],
  );
}

/** The host offers a failed slot again every minute; reading the whole database that often would slow the shop down. */
async function answerDueSlot(slot: string): Promise<void> {
  const pause = pauses.get(slot);
  if (answering.has(slot) || areBackupsPaused() || (pause && performance.now() < pause.until)) return;
  answering.add(slot);
  try {
    await writeBackupOnce(slot);
    pauses.clear();
  } catch (error) {
    const ms = pause ? Math.min(2 * pause.ms, LONGEST_PAUSE_MS) : FIRST_PAUSE_MS;
    pauses.set(slot, { ms, until: performance.now() + ms });
    const reason = error instanceof Error ? error.message.slice(0, 160) : "unknown";
    log.warn("backup", "a scheduled backup could not be written", { slot, reason });
  } finally {
    answering.delete(slot);
  }
}
