import HardDriveDownload from "lucide-react/icons/hard-drive-download";
import History from "lucide-react/icons/history";
import Info from "lucide-react/icons/info";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import { useState } from "react";
import type { BackupProgress } from "#bridge/backup.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Fact } from "#ui/components/Fact.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { Progress } from "#ui/components/Progress.tsx";
import { Below, Screen, ScreenBody, ScreenHeader } from "#ui/components/Screen.tsx";
import { BackupsCard, SnapshotsCard } from "#ui/screens/backup/BackupLists.tsx";
import { DangerAlert } from "#ui/screens/backup/DangerAlert.tsx";
import { RestoreDialog } from "#ui/screens/backup/RestoreDialog.tsx";
import { FolderCard, PassphraseCard, RetentionCard, ScheduleCard } from "#ui/screens/backup/SettingCards.tsx";
import type { BackupScreenModel } from "#ui/screens/backup/useBackupScreen.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { formatByteSize } from "#ui/utils/amounts.ts";

const BUSY_LABELS = {
  encrypting: "backupBusyEncrypting",
  writing: "backupBusyWriting",
  decrypting: "backupBusyDecrypting",
} as const satisfies Record<BackupProgress["phase"], string>;

export function BackupView(model: BackupScreenModel) {
  const { state, failure, busy, progress, mayManage, backUpNow, clearProgress } = model;
  const t = useStrings();
  const [isRestoreOpen, setRestoreOpen] = useState(false);
  const isSetUp = state !== undefined && state.passphraseSet && state.folder !== null;
  return (
    <Screen>
      <ScreenHeader title={t.backupTitle}>
        {mayManage && (
          <Button variant="outline" size="sm" disabled={busy} onClick={() => setRestoreOpen(true)}>
            <History />
            {t.backupRestore}
          </Button>
        )}
        <Button size="sm" disabled={busy || !isSetUp} onClick={() => void backUpNow()}>
          <HardDriveDownload />
          {progress ? t[BUSY_LABELS[progress.phase]] : t.backupNow}
        </Button>
      </ScreenHeader>
      <Messages {...model} />
      <ScreenBody className="grid auto-rows-max grid-cols-1 gap-group">
        <Below isWaiting={!state && !failure}>
          <ObstacleNotice {...model} />
          <StatusCards {...model} />
          <div className="grid grid-cols-1 gap-group xl:grid-cols-2">
            {mayManage && <PassphraseCard {...model} />}
            <ScheduleCard {...model} />
            <FolderCard {...model} />
            {mayManage && <RetentionCard {...model} />}
          </div>
          <BackupsCard {...model} />
          <SnapshotsCard {...model} />
        </Below>
      </ScreenBody>
      {isRestoreOpen && <RestoreDialog onClose={() => setRestoreOpen(false)} onFailed={clearProgress} />}
    </Screen>
  );
}

/** Outside the scrolling body, because the buttons that cause them are far down the screen. */
function Messages({ failure, notice, dumpedShare, progress }: BackupScreenModel) {
  const t = useStrings();
  return (
    <>
      <div className="relative">
        {dumpedShare !== undefined && (
          <Progress
            aria-label={t.backupRunning}
            value={progress?.phase === "encrypting" ? dumpedShare : undefined}
            className="absolute rounded-none"
          />
        )}
      </div>
      {failure && (
        <div className="border-b px-screen py-near">
          <DangerAlert>
            <bdi>{failure}</bdi>
          </DangerAlert>
        </div>
      )}
      <div role="status" className="border-b px-screen py-near empty:hidden">
        {notice && (
          <Alert role="presentation">
            <Info />
            {notice}
          </Alert>
        )}
      </div>
    </>
  );
}

/** What keeps backups from being taken. */
function ObstacleNotice({ state }: BackupScreenModel) {
  const t = useStrings();
  if (state?.folderUnreadable) {
    return (
      <Alert variant="warning" role="status">
        <TriangleAlert />
        {t.backupFolderUnreachable}
      </Alert>
    );
  }
  if (!state || (state.passphraseSet && state.folder !== null)) return null;
  return (
    <Alert role="status">
      <Info />
      {state.passphraseSet ? t.backupListNoFolder : t.passphraseMissing}
    </Alert>
  );
}

function StatusCards({ state, dateText }: BackupScreenModel) {
  const t = useStrings();
  const last = state?.lastBackup;
  const hasFailed = last?.ok === false;
  // An unplugged drive holds its backups all the same.
  const ofFolder = (figure: string) => (state?.folderUnreadable ? "—" : <Latin>{figure}</Latin>);
  const next = state?.nextScheduledAt ? <Latin>{dateText(state.nextScheduledAt)}</Latin> : t.backupNextNone;
  return (
    <div className="grid grid-cols-2 gap-field lg:grid-cols-4">
      <Fact
        label={t.backupLastTitle}
        value={last ? <Latin>{dateText(last.at)}</Latin> : t.backupLastNever}
        tone={hasFailed ? "destructive" : undefined}
        note={hasFailed && t.backupLastFailed}
      />
      <Fact label={t.backupNextTitle} value={state?.schedule.enabled ? next : t.backupNextOff} />
      <Fact label={t.backupCountTitle} value={ofFolder(formatNumber(state?.backups.length ?? 0))} />
      <Fact label={t.backupStorageTitle} value={ofFolder(formatByteSize(state?.totalByteSize ?? 0))} />
    </div>
  );
}
