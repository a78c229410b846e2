import type { ReactNode } from "react";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Fact } from "#ui/components/Fact.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { Section } from "#ui/components/Section.tsx";
import type { ReplicationStatus } from "#ui/db/replication/status.ts";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { ROUTES } from "#ui/routes/route-table.ts";
import { useStrings } from "#ui/strings/language.tsx";

export interface TerminalHealth {
  readonly connection: ReplicationStatus["connection"];
  readonly waitingCount: number;
  readonly refusedCount: number;
  readonly lastBackup: { readonly ok: boolean; readonly dateText: string } | undefined;
  readonly backupCount: number;
}

const CONNECTION_WORDS = { online: "syncOnline", connecting: "syncConnecting", offline: "syncOffline" } as const;

export function StatusCards({ connection, waitingCount, refusedCount, lastBackup }: TerminalHealth) {
  const t = useStrings();
  return (
    <div className="grid grid-cols-2 gap-field lg:grid-cols-4">
      <Fact
        label={t.syncConnectionCard}
        value={t[CONNECTION_WORDS[connection.state]]}
        {...troubleIf(connection.failureCode === "DEVICE_REVOKED", t.syncDeviceRevoked)}
      />
      <Fact label={t.syncWaitingCard} value={<Latin>{formatNumber(waitingCount)}</Latin>} />
      <Fact
        label={t.syncRefusedCard}
        value={<Latin>{formatNumber(refusedCount)}</Latin>}
        {...troubleIf(refusedCount > 0, t.syncRefusedWritesHint)}
      />
      <Fact
        label={t.backupLastTitle}
        value={<LastBackup lastBackup={lastBackup} />}
        {...troubleIf(lastBackup?.ok === false, t.backupLastFailed)}
      />
    </div>
  );
}

export function SyncCard({ connection, refusedCount }: TerminalHealth) {
  const t = useStrings();
  return (
    <LinkCard
      title={t.settingsSyncCard}
      intro={t.settingsSyncCardIntro}
      to={ROUTES.sync.path}
      action={t.settingsSyncOpen}
    >
      <span>{t[CONNECTION_WORDS[connection.state]]}</span>
      {refusedCount > 0 && (
        <span className="text-destructive">
          <Latin>{formatNumber(refusedCount)}</Latin> {t.syncRefusedWrites}
        </span>
      )}
    </LinkCard>
  );
}

export function BackupCard({ lastBackup, backupCount }: TerminalHealth) {
  const t = useStrings();
  return (
    <LinkCard
      title={t.settingsBackupCard}
      intro={t.settingsBackupCardIntro}
      to={ROUTES.backup.path}
      action={t.settingsBackupOpen}
    >
      <LastBackup lastBackup={lastBackup} />
      <span className="font-normal text-muted-foreground">
        <Latin>{formatNumber(backupCount)}</Latin> {backupCount === 1 ? t.backupCountOne : t.backupCountTitle}
      </span>
    </LinkCard>
  );
}

interface LinkCardProps {
  readonly title: string;
  readonly intro: string;
  readonly to: string;
  readonly action: string;
  /** The line of state. */
  readonly children: ReactNode;
}

const LinkCard = ({ title, intro, to, action, children }: LinkCardProps) => (
  <Section title={title} intro={intro}>
    <div className="flex items-center justify-between gap-group">
      <p className="flex flex-wrap gap-x-group font-label">{children}</p>
      <ButtonLink to={to} variant="outline">
        {action}
      </ButtonLink>
    </div>
  </Section>
);

function LastBackup({ lastBackup }: Pick<TerminalHealth, "lastBackup">) {
  const t = useStrings();
  return lastBackup ? <Latin>{lastBackup.dateText}</Latin> : <span>{t.backupLastNever}</span>;
}

const troubleIf = (isTrouble: boolean, note: string) => (isTrouble ? ({ tone: "destructive", note } as const) : {});
