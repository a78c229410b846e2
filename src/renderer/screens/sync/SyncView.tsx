/*
 * Lays out the sync screen from one props object: header buttons, the outcome of an action, status
 * cards, warnings, refused and unreadable records, then the session, explanation and log cards.
 * Each warning has its own condition, so several can show together. The parts hold no replication
 * state: they call the actions they are given and redraw when the props change. The one local
 * state is whether a full sync is being confirmed, which puts a dialog between the header button
 * and the action.
 */
import CircleCheck from "lucide-react/icons/circle-check";
import Info from "lucide-react/icons/info";
import OctagonX from "lucide-react/icons/octagon-x";
import Play from "lucide-react/icons/play";
import RefreshCw from "lucide-react/icons/refresh-cw";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import Zap from "lucide-react/icons/zap";
import { useState } from "react";
import { Alert, AlertDescription } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { ConfirmDialog } from "#ui/components/ConfirmDialog.tsx";
import { Fact } from "#ui/components/Fact.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { Screen, ScreenBody, ScreenHeader } from "#ui/components/Screen.tsx";
import { PairAgainNotice } from "#ui/features/pairing/PairAgainNotice.tsx";
import { passingRefusal } from "#ui/features/pairing/usePairAgainReason.ts";
import { SyncFacts } from "#ui/features/sync/SyncFacts.tsx";
import { RefusedWrites } from "#ui/screens/sync/RefusedWrites.tsx";
import { HowSyncWorksCard, LogCard, SessionCard } from "#ui/screens/sync/SyncCards.tsx";
import { UnreadableRecords } from "#ui/screens/sync/UnreadableRecords.tsx";
import type { SyncActions, SyncNotice } from "#ui/screens/sync/useSyncActions.ts";
import type { SyncScreenModel } from "#ui/screens/sync/useSyncScreen.ts";
import { useStrings } from "#ui/strings/language.tsx";

type SyncViewProps = SyncScreenModel & SyncActions;

/** The replication status, and the actions on it. */
export function SyncView(props: SyncViewProps) {
  const { status, refused, unreadable, mayManage, notice, dismiss, fullResync } = props;
  const t = useStrings();
  // Falsy when there is nothing to report. Otherwise it is printed after the sentence, such as
  // NOT_AUTHENTICATED for an offline connection with that failure code.
  const refusal = passingRefusal(status.connection);
  // The header button only sets this. `fullResync` runs from the dialog's confirm button, so a
  // single press cannot start it.
  const [isConfirming, setConfirming] = useState(false);
  // The status wrapper stays mounted while notices come and go, because screen readers announce
  // changes inside a live region that already exists; `empty:hidden` takes it out of the layout
  // meanwhile. `isCompared` is tested against false itself, so an undefined value raises no
  // warning.
  return (
    <Screen>
      <ScreenHeader title={t.syncScreenTitle}>
        <HeaderActions {...props} onFullResync={() => setConfirming(true)} />
      </ScreenHeader>
      <ScreenBody className="grid auto-rows-max gap-group">
        <p className="text-muted-foreground">{t.syncScreenIntro}</p>
        <div role="status" className="empty:hidden">
          {notice && <Notice {...notice} />}
        </div>
        <PairAgainNotice />
        <StatusCards {...props} />
        {props.isDiskFull && <Notice tone="destructive" text={t.errorDiskFull} />}
        {refusal && <Notice tone="warning" text={t.syncTurnedAway} figure={refusal} />}
        {props.isAwaitingUpdate && <Notice tone="warning" text={t.syncAwaitsUpdate} />}
        {props.isAwaitingPairing && <Notice tone="warning" text={t.syncAwaitsPairing} />}
        {props.isCompared === false && <Notice tone="warning" text={t.syncNotCompared} />}
        {!status.startedAt && <StoppedNotice {...props} />}
        {refused.length > 0 && <RefusedWrites rows={refused} mayDismiss={mayManage} onDismiss={dismiss} />}
        {unreadable.length > 0 && <UnreadableRecords records={unreadable} />}
        <SessionCard {...props} />
        <HowSyncWorksCard {...status} />
        <LogCard {...props} />
      </ScreenBody>
      {isConfirming && (
        <ConfirmDialog
          title={t.syncFullResyncTitle}
          body={t.syncFullResyncBody}
          action={t.syncFullResyncConfirm}
          onClose={() => setConfirming(false)}
          onConfirm={fullResync}
        >
          <Alert role="presentation">
            <Info />
            {t.syncFullResyncKeeps}
          </Alert>
        </ConfirmDialog>
      )}
    </Screen>
  );
}

/**
 * The connection test is offered in any state, `syncNow` only online, and the full sync only with
 * `mayManage`. `onFullResync` opens the dialog. The `fullResync` that also arrives in the props
 * must not be wired to the button, or the confirmation is skipped.
 */
function HeaderActions({
  status,
  mayManage,
  isRunning,
  probe,
  syncNow,
  onFullResync,
}: SyncViewProps & { readonly onFullResync: () => void }) {
  const t = useStrings();
  return (
    <>
      <Button variant="outline" size="sm" disabled={isRunning("probe")} onClick={probe}>
        <Zap />
        {isRunning("probe") ? t.syncTesting : t.syncTestConnection}
      </Button>
      {status.connection.state === "online" && (
        <Button variant="outline" size="sm" onClick={syncNow}>
          <RefreshCw />
          {t.syncNow}
        </Button>
      )}
      {mayManage && (
        <Button size="sm" disabled={isRunning("resync")} onClick={onFullResync}>
          {isRunning("resync") ? t.syncFullResyncRunning : t.syncFullResync}
        </Button>
      )}
    </>
  );
}

/**
 * The keys are the tones, which `Notice` also passes on as the alert's variant. A new tone needs
 * an icon here, or there is no component to render.
 */
const NOTICE_ICONS = { info: Info, success: CircleCheck, warning: TriangleAlert, destructive: OctagonX };

/**
 * The space before the figure is literal, so text and figure read as two words even though they
 * are separate elements.
 */
function Notice({ tone, text, figure, advice }: SyncNotice) {
  const Icon = NOTICE_ICONS[tone];
  return (
    <Alert variant={tone} role="presentation">
      <Icon />
      <p>
        {text} {figure && <Latin>{figure}</Latin>}
      </p>
      {advice && <AlertDescription>{advice}</AlertDescription>}
    </Alert>
  );
}

/**
 * Without a `lastActivityAt` the card says never, so `dateText` is not called without a date.
 */
function StatusCards({ status: { lastActivityAt }, dateText }: SyncViewProps) {
  const t = useStrings();
  return (
    <div className="grid grid-cols-2 gap-field lg:grid-cols-4">
      <SyncFacts />
      <Fact
        label={t.syncLastActivityCard}
        value={lastActivityAt ? <Latin>{dateText(lastActivityAt)}</Latin> : t.syncNever}
      />
    </div>
  );
}

/**
 * Rendered while `startedAt` is missing. A `lifecycleFailure` such as DEVICE_REVOKED turns the
 * notice destructive and is printed as it is; without one, the till is merely not running and the
 * tone is a warning. The start button serves both cases and is disabled while a start runs, so
 * that a second press cannot overlap it.
 */
function StoppedNotice({ status: { lifecycleFailure }, isRunning, start }: SyncViewProps) {
  const t = useStrings();
  const isStarting = isRunning("start");
  return (
    <Alert variant={lifecycleFailure ? "destructive" : "warning"} role="status" className="items-center">
      <TriangleAlert />
      <div className="flex items-center justify-between gap-group">
        {lifecycleFailure ? (
          <p>
            {t.syncStoppedAfterFailure} <Latin className="font-mono">{lifecycleFailure}</Latin>
          </p>
        ) : (
          <p>{t.syncNotRunning}</p>
        )}
        <Button variant="outline" size="sm" disabled={isStarting} onClick={start}>
          <Play className="mirrored" />
          {isStarting ? t.syncStarting : t.syncStart}
        </Button>
      </div>
    </Alert>
  );
}
