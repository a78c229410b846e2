import ShieldCheck from "lucide-react/icons/shield-check";
import Trash from "lucide-react/icons/trash";
import { type ReactNode, useState } from "react";
import type { BackupFileEntry, SnapshotEntry, SnapshotReason } from "#bridge/backup.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { ConfirmDialog } from "#ui/components/ConfirmDialog.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { Section } from "#ui/components/Section.tsx";
import { Spinner } from "#ui/components/Spinner.tsx";
import type { BackupScreenModel } from "#ui/screens/backup/useBackupScreen.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { formatByteSize } from "#ui/utils/amounts.ts";

export function BackupsCard(model: BackupScreenModel) {
  const t = useStrings();
  const { state } = model;
  return (
    <Section title={t.backupListTitle} intro={t.backupIntro}>
      {state?.folderUnreadable && <EmptyLines title={t.backupListUnreadable} hint={t.backupListUnreadableHint} />}
      {state?.backups.length === 0 && !state.folderUnreadable && (
        <EmptyLines
          title={state.folder === null ? t.backupListNoFolder : t.backupListEmpty}
          hint={t.backupListEmptyHint}
        />
      )}
      <ul className="empty:hidden">
        {state?.backups.map((file) => (
          <BackupRow key={file.id} file={file} {...model} />
        ))}
      </ul>
    </Section>
  );
}

export function SnapshotsCard(model: BackupScreenModel) {
  const t = useStrings();
  const { replaced } = model;
  const snapshots = model.state?.snapshots;
  return (
    <Section title={t.snapshotsTitle} intro={t.snapshotsIntro}>
      {snapshots?.length === 0 && replaced.length === 0 && (
        <EmptyLines title={t.snapshotsEmpty} hint={t.snapshotsEmptyHint} />
      )}
      <ul className="empty:hidden">
        {replaced.map((one) => (
          <SnapshotRow
            key={one.name}
            createdAt={one.replacedAt}
            reason="before_restore"
            holdsUnsentWork={!one.isSent}
            {...model}
            onRestore={() => void model.bringBack(one)}
            onDelete={() => model.removeReplaced(one)}
          />
        ))}
        {snapshots?.map((snapshot) => (
          <SnapshotRow
            key={snapshot.id}
            {...snapshot}
            {...model}
            onRestore={() => void model.restoreSnapshot(snapshot.id)}
            onDelete={() => model.removeSnapshot(snapshot.id)}
          />
        ))}
      </ul>
    </Section>
  );
}

function BackupRow({ file, ...model }: BackupScreenModel & { readonly file: BackupFileEntry }) {
  const { busy, mayManage, verifyingId, dateText, verify, remove } = model;
  const { id, filename, createdAt, byteSize, opensWithCurrentPassphrase } = file;
  const t = useStrings();
  const verifyLabel = `${t.backupVerify} ${filename}`;
  return (
    <Row
      title={filename}
      details={
        <>
          {createdAt ? (
            <Latin>{dateText(createdAt)}</Latin>
          ) : (
            <span className="text-destructive">{t.backupUnreadable}</span>
          )}
          <Latin>{formatByteSize(byteSize)}</Latin>
          {createdAt && !opensWithCurrentPassphrase && <Badge variant="outline">{t.backupOldPassphrase}</Badge>}
        </>
      }
    >
      <Button
        variant="ghost"
        size="icon-sm"
        aria-label={verifyLabel}
        title={t.backupVerify}
        disabled={busy}
        onClick={() => void verify(file)}
      >
        {verifyingId === id ? <Spinner /> : <ShieldCheck />}
      </Button>
      {mayManage && (
        <DeleteButton label={`${t.backupDelete} ${filename}`} disabled={busy} onDelete={() => void remove(id)} />
      )}
    </Row>
  );
}

const REASON_LABELS = {
  app_version_changed: "snapshotReasonUpgrade",
  first_launch_today: "snapshotReasonDaily",
  before_restore: "snapshotReasonReplaced",
  damaged: "snapshotReasonDamaged",
} as const satisfies Record<SnapshotReason, string>;

const isKnownReason = (reason: string): reason is SnapshotReason => Object.hasOwn(REASON_LABELS, reason);

interface SnapshotRowProps
  extends
    Pick<SnapshotEntry, "createdAt" | "reason" | "holdsUnsentWork">,
    Pick<BackupScreenModel, "busy" | "mayManage" | "dateText"> {
  /** Unknown for data that is still in the browser's storage. */
  readonly byteSize?: number;
  readonly appVersion?: string;
  readonly onRestore: () => void;
  readonly onDelete: () => Promise<void>;
}

function SnapshotRow(props: SnapshotRowProps) {
  const { createdAt, reason, byteSize, appVersion, holdsUnsentWork, busy, mayManage, dateText } = props;
  const { onRestore, onDelete } = props;
  const t = useStrings();
  const [isAsked, setAsked] = useState(false);
  return (
    <Row
      title={dateText(createdAt)}
      details={
        <>
          <span>{isKnownReason(reason) ? t[REASON_LABELS[reason]] : reason}</span>
          {byteSize !== undefined && <Latin>{formatByteSize(byteSize)}</Latin>}
          {appVersion && <Latin>{appVersion}</Latin>}
          {holdsUnsentWork && reason !== "damaged" && <Badge variant="warning">{t.snapshotUnsent}</Badge>}
        </>
      }
    >
      {mayManage && (
        <>
          <Button variant="outline" size="sm" disabled={busy} onClick={onRestore}>
            {t.snapshotRestore}
          </Button>
          <DeleteButton
            label={t.snapshotDelete}
            disabled={busy}
            onDelete={() => (holdsUnsentWork ? setAsked(true) : void onDelete())}
          />
          {isAsked && (
            <ConfirmDialog
              title={t.snapshotDelete}
              body={t.snapshotDeleteUnsent}
              action={t.snapshotDelete}
              variant="destructive"
              onConfirm={onDelete}
              onClose={() => setAsked(false)}
            />
          )}
        </>
      )}
    </Row>
  );
}

interface RowProps {
  readonly title: string;
  readonly details: ReactNode;
  /** The row's buttons. */
  readonly children: ReactNode;
}

const Row = ({ title, details, children }: RowProps) => (
  <li className="flex items-center gap-near border-t py-near last:pb-0">
    <div className="flex min-w-0 flex-1 flex-col items-start">
      <Latin className="max-w-full truncate font-label">{title}</Latin>
      <p className="flex flex-wrap items-center gap-x-group text-xs text-muted-foreground">{details}</p>
    </div>
    {children}
  </li>
);

interface DeleteButtonProps {
  readonly label: string;
  readonly disabled: boolean;
  readonly onDelete: () => void;
}

const DeleteButton = ({ label, disabled, onDelete }: DeleteButtonProps) => (
  <Button
    variant="ghost"
    size="icon-sm"
    className="text-destructive"
    aria-label={label}
    title={label}
    disabled={disabled}
    onClick={() => onDelete()}
  >
    <Trash />
  </Button>
);

const EmptyLines = ({ title, hint }: { readonly title: string; readonly hint: string }) => (
  <div className="border-t pt-field text-muted-foreground">
    <p>{title}</p>
    <p className="text-xs">{hint}</p>
  </div>
);
