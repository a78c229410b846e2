import { useEffect } from "react";
import { toast } from "sonner";
import { useBoot } from "#ui/boot/boot-value.ts";
import { useStrings } from "#ui/strings/language.tsx";

const SHOWN_KEY = "snapshot-restore-failure-shown";

/**
 * The till restarts even when a snapshot could not be restored, so the first person to sign in is told of the failure.
 */
export function useFailedRestoreNotice(): void {
  const t = useStrings();
  const { snapshotRestoreFailed } = useBoot().appInfo;
  useEffect(() => {
    // Session storage outlives a reload, which may follow a backup file that was restored instead.
    if (!snapshotRestoreFailed || sessionStorage.getItem(SHOWN_KEY)) return;
    sessionStorage.setItem(SHOWN_KEY, "1");
    toast.error(t.snapshotRestoreFailed, { duration: Infinity });
  }, [snapshotRestoreFailed, t]);
}
