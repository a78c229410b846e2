import { useState } from "react";
import { dumpedShare$ } from "#ui/db/backup/pending-backup.ts";
import { type Backup, useBackup } from "#ui/features/backup/useBackup.ts";
import { useBrand, useStoreZone } from "#ui/hooks/frame.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { useSession } from "#ui/session/session-value.ts";
import { instantIn } from "#ui/utils/brand-dates.ts";

type BackupNotice = "backupVerifyOk" | "backupVerifyBad" | "backupRetentionNone";

export interface BackupScreenModel extends Backup {
  /** Whether the person may restore and delete. */
  readonly mayManage: boolean;
  readonly notice: BackupNotice | undefined;
  /** From 0 to 1 while a backup is being written. */
  readonly dumpedShare: number | undefined;
  /** The file that is being verified. */
  readonly verifyingId: string | undefined;
  readonly dateText: (instant: string) => string;
  readonly verify: (id: string) => Promise<void>;
  readonly applyRetention: () => Promise<void>;
}

export function useBackupScreen(): BackupScreenModel {
  const backup = useBackup();
  const { can } = useSession();
  const brand = useBrand();
  const zone = useStoreZone();
  const [notice, setNotice] = useState<BackupNotice>();
  const [verifyingId, setVerifyingId] = useState<string>();
  return {
    ...backup,
    mayManage: can("device.manage"),
    notice,
    dumpedShare: useStream(dumpedShare$, true),
    verifyingId,
    dateText: (instant) => instantIn(brand, zone, instant),
    async verify(id) {
      setVerifyingId(id);
      setNotice((await backup.validate(id)) ? "backupVerifyOk" : "backupVerifyBad");
      setVerifyingId(undefined);
    },
    async applyRetention() {
      setNotice((await backup.runRetention()) === 0 ? "backupRetentionNone" : undefined);
    },
  };
}
