/*
 * Shows three cards about syncing: the traffic since it started, the settings it works with, and
 * the number of errors with the place of the log. The cards keep no state and take their figures
 * from the props or from the constants of the replication code. The first two lay out their
 * figures with `Value`, and text that must keep its direction inside a plain string goes through
 * `isolated`.
 */
import FolderOpen from "lucide-react/icons/folder-open";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import type { ReactNode } from "react";
import { SYNC_MAX_BATCH_SIZE } from "#shared/constants/collections.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Card, CardContent } from "#ui/components/Card.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { SectionHeading } from "#ui/components/SectionHeading.tsx";
import { SYNC_DEFAULT_BATCH_SIZE } from "#ui/db/replication/collection-replication.ts";
import type { ReplicationStatus } from "#ui/db/replication/status.ts";
import { RETRY_MS } from "#ui/db/replication/worker.ts";
import type { SyncActions } from "#ui/screens/sync/useSyncActions.ts";
import type { SyncScreenModel } from "#ui/screens/sync/useSyncScreen.ts";
import { useStrings } from "#ui/strings/language.tsx";

/**
 * Without a `startedAt` the heading says that syncing is not running, while both figures are still
 * shown. The heading's intro is a plain string, so the date cannot be wrapped in `<Latin>` and is
 * isolated by control characters instead.
 */
export function SessionCard({ status: { startedAt, received, sent }, dateText }: SyncScreenModel) {
  const t = useStrings();
  return (
    <Card>
      <CardContent className="flex items-start justify-between gap-screen">
        <SectionHeading
          title={t.syncSinceStartedTitle}
          intro={startedAt ? `${t.syncSince} ${isolated(dateText(startedAt))}` : t.syncNotRunning}
        />
        <dl data-figures className="flex gap-12">
          <Value label={t.syncReceived}>
            <Latin>{formatNumber(received)}</Latin>
          </Value>
          <Value label={t.syncSent}>
            <Latin>{formatNumber(sent)}</Latin>
          </Value>
        </dl>
      </CardContent>
    </Card>
  );
}

/**
 * The retry time and the batch sizes are the very constants that the replication uses, so the card
 * follows when they change. The retry time is held in milliseconds and shown in seconds: 5000
 * would read as 5. The usual batch size is the value, and the largest one stands in brackets in
 * the note. The warning appears for one failure code only; other connection failures are not
 * mentioned here.
 */
export function HowSyncWorksCard({ connection, total }: ReplicationStatus) {
  const t = useStrings();
  return (
    <Card>
      <CardContent className="grid gap-group">
        <SectionHeading title={t.syncHowTitle} intro={t.syncHowIntro} />
        {connection.failureCode === "PROVIDER_NOT_CONFIGURED" && (
          <Alert variant="warning" role="status">
            <TriangleAlert />
            {t.syncNotConfigured}
          </Alert>
        )}
        <dl className="grid grid-cols-2 gap-group lg:grid-cols-3">
          <Value label={t.syncHowMode}>{t.syncHowModeValue}</Value>
          <Value label={t.syncHowRetry}>
            <Latin>{formatNumber(RETRY_MS / 1000)}</Latin> {t.syncSeconds}
          </Value>
          <Value label={t.syncHowBatch} note={`${t.syncHowBatchNote} ${isolated(`(${SYNC_MAX_BATCH_SIZE})`)}`}>
            <Latin>{formatNumber(SYNC_DEFAULT_BATCH_SIZE)}</Latin>
          </Value>
          <Value label={t.syncHowConflicts}>{t.syncHowConflictsValue}</Value>
          <Value label={t.syncHowCollections} note={t.syncHowLocal}>
            <Latin>{formatNumber(total)}</Latin> {t.syncHowReplicated}
          </Value>
        </dl>
      </CardContent>
    </Card>
  );
}

/**
 * Zero errors give a sentence without a figure, one error takes the singular text and more take
 * the plural. The path is cut off when it is too long, so the full text is also in `title`; it can
 * be selected, and it is laid out left to right in any language.
 */
export function LogCard({ status: { errorCount }, logPath, openLogs }: SyncScreenModel & SyncActions) {
  const t = useStrings();
  return (
    <Card>
      <CardContent className="grid grid-cols-1 gap-field">
        <SectionHeading title={t.syncErrorsTitle} intro={t.syncErrorsKeptNote} />
        {errorCount === 0 ? (
          <p className="text-muted-foreground">{t.syncErrorsEmpty}</p>
        ) : (
          <p>
            <Latin className="font-title text-destructive">{formatNumber(errorCount)}</Latin>{" "}
            {errorCount === 1 ? t.syncErrorCountOne : t.syncErrorCount}
          </p>
        )}
        <div className="flex items-end justify-between gap-group border-t pt-field">
          <div className="min-w-0">
            <p className="text-xs text-muted-foreground">{t.syncLogFile}</p>
            <p dir="ltr" title={logPath} className="truncate font-mono text-xs select-text">
              {logPath}
            </p>
          </div>
          <Button variant="outline" size="sm" onClick={openLogs}>
            <FolderOpen />
            {t.syncOpenLogFolder}
          </Button>
        </div>
      </CardContent>
    </Card>
  );
}

/**
 * One term with its value and, if given, a note as a second `<dd>`. It has to be a direct child of
 * a `<dl>`: the larger type applies only when the parent carries `data-figures`, so an extra
 * element between the two would lose it.
 */
const Value = ({
  label,
  note,
  children,
}: {
  readonly label: string;
  /**
   * Left out entirely when missing or empty, so no blank line remains.
   */
  readonly note?: string;
  readonly children: ReactNode;
}) => (
  <div>
    <dt className="text-xs text-muted-foreground">{label}</dt>
    <dd className="font-label [[data-figures]>div>&]:text-lg [[data-figures]>div>&]:font-title">{children}</dd>
    {note && <dd className="text-xs text-muted-foreground">{note}</dd>}
  </div>
);

/** Isolates left-to-right text inside a plain string, where `<Latin>` cannot be used. */
const isolated = (text: string): string => `\u2066${text}\u2069`;
