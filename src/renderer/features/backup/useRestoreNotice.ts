import { useEffect } from "react";
import { toast } from "sonner";
import { useBoot } from "#ui/boot/boot-value.ts";
import { takeRestoreNote } from "#ui/db/backup/restore-note.ts";
import { useStrings } from "#ui/strings/language.tsx";

const SHOWN_KEY = "snapshot-restore-shown";

/** Tells the first person to sign in after a restore whether it worked: the till opens in either case. */
export function useRestoreNotice(): void {
  const t = useStrings();
  const { snapshotRestored } = useBoot().appInfo;
  useEffect(() => {
    if (takeRestoreNote()) {
      toast.success(t.restoreDone, { duration: Infinity });
      return;
    }
    // Session storage outlives a reload, which may follow a backup file that was restored instead.
    if (snapshotRestored === undefined || sessionStorage.getItem(SHOWN_KEY)) return;
    sessionStorage.setItem(SHOWN_KEY, "1");
    if (snapshotRestored) toast.success(t.restoreDone, { duration: Infinity });
    else toast.error(t.snapshotRestoreFailed, { duration: Infinity });
  }, [snapshotRestored, t]);
}
