import type { ReactNode } from "react";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Fact } from "#ui/components/Fact.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { Section } from "#ui/components/Section.tsx";
import { SyncFacts, useConnectionWord } from "#ui/features/sync/SyncFacts.tsx";
import { usePendingWrites } from "#ui/hooks/usePendingWrites.ts";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { ROUTES } from "#ui/routes/route-table.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface LastBackupProps {
  readonly lastBackup: { readonly ok: boolean; readonly dateText: string } | undefined;
}

export function StatusCards({ lastBackup }: LastBackupProps) {
  const t = useStrings();
  return (
    <div className="grid grid-cols-2 gap-field lg:grid-cols-4">
      <SyncFacts explains />
      <Fact
        label={t.backupLastTitle}
        value={<LastBackup lastBackup={lastBackup} />}
        {...(lastBackup?.ok === false && { tone: "destructive", note: t.backupLastFailed })}
      />
    </div>
  );
}

export function SyncCard() {
  const t = useStrings();
  const { refused } = usePendingWrites();
  return (
    <LinkCard
      title={t.settingsSyncCard}
      intro={t.settingsSyncCardIntro}
      to={ROUTES.sync.path}
      action={t.settingsSyncOpen}
    >
      <span>{useConnectionWord()}</span>
      {refused.length > 0 && (
        <span className="text-destructive">
          <Latin>{formatNumber(refused.length)}</Latin> {t.syncRefusedWrites}
        </span>
      )}
    </LinkCard>
  );
}

/** `count` is `undefined` while the backup folder cannot be read. */
export function BackupCard({ lastBackup, count }: LastBackupProps & { readonly count: number | undefined }) {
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
        {count === undefined ? (
          t.backupListUnreadable
        ) : (
          <>
            <Latin>{formatNumber(count)}</Latin> {count === 1 ? t.backupCountOne : t.backupCountTitle}
          </>
        )}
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

function LastBackup({ lastBackup }: LastBackupProps) {
  const t = useStrings();
  return lastBackup ? <Latin>{lastBackup.dateText}</Latin> : <span>{t.backupLastNever}</span>;
}
