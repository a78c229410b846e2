import { useState } from "react";
import type { BackupFileEntry } from "#bridge/backup.ts";
import { dumpedShare$ } from "#ui/db/backup/pending-backup.ts";
import { type Backup, useBackup } from "#ui/features/backup/useBackup.ts";
import { useBrand, useStoreZone } from "#ui/hooks/frame.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { useSession } from "#ui/session/session-value.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { instantIn } from "#ui/utils/brand-dates.ts";

export interface BackupScreenModel extends Backup {
  /** Whether the person may restore, delete, and set the passphrase. */
  readonly mayManage: boolean;
  /** The result of the last action. */
  readonly notice: string | undefined;
  /** From 0 to 1 while a backup is being written. */
  readonly dumpedShare: number | undefined;
  /** The file that is being verified. */
  readonly verifyingId: string | undefined;
  readonly dateText: (instant: string) => string;
  readonly verify: (file: BackupFileEntry) => Promise<void>;
  readonly applyRetention: () => Promise<void>;
}

export function useBackupScreen(): BackupScreenModel {
  const t = useStrings();
  const [notice, setNotice] = useState<string>();
  const backup = useBackup(() => setNotice(undefined));
  const { can } = useSession();
  const brand = useBrand();
  const zone = useStoreZone();
  const [verifyingId, setVerifyingId] = useState<string>();
  return {
    ...backup,
    mayManage: can("device.manage"),
    notice,
    dumpedShare: useStream(dumpedShare$, true),
    verifyingId,
    dateText: (instant) => instantIn(brand, zone, instant),
    async verify({ id, filename: file }) {
      setVerifyingId(id);
      const answer = await backup.validate(id);
      if (answer)
        setNotice(
          fill(answer.ok ? t.backupVerifyOk : answer.isMissing ? t.backupVerifyMissing : t.backupVerifyBad, { file }),
        );
      setVerifyingId(undefined);
    },
    async applyRetention() {
      if ((await backup.runRetention()) === 0) setNotice(t.backupRetentionNone);
    },
  };
}
