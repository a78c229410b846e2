import Info from "lucide-react/icons/info";
import { useState } from "react";
import type { UpdateState, UpdateStatus } from "#bridge/contract.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { ConfirmDialog } from "#ui/components/ConfirmDialog.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { Section } from "#ui/components/Section.tsx";
import { useUpdate } from "#ui/features/updates/useUpdate.ts";
import { FailureNotice, Row, Rows } from "#ui/screens/settings/Rows.tsx";
import { useSession } from "#ui/session/session-value.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { StringKey } from "#ui/strings/string-table.ts";

const WORKING_STATES: readonly UpdateState[] = ["checking", "downloading", "verifying"];

export function UpdatesCard() {
  const t = useStrings();
  const { appInfo } = useBoot();
  const mayInstall = useSession().can("device.manage");
  const { status, busy, failure, check, install } = useUpdate();
  const [isConfirming, setConfirming] = useState(false);
  const isWorking = busy !== undefined || WORKING_STATES.includes(status.state);
  return (
    <Section title={t.settingsUpdatesTitle} intro={t.settingsUpdatesIntro}>
      <Rows>
        <Row label={t.settingsAppVersion} value={appInfo.version} />
        <Row label={t.settingsRuntimeVersion} value={appInfo.shellVersion} />
        {status.availableVersion && <Row label={t.updateAvailableVersion} value={status.availableVersion} />}
      </Rows>
      {status.failureCode === "UPDATE_VERIFICATION_FAILED" && <FailureNotice>{t.updateNotVerified}</FailureNotice>}
      {failure && <FailureNotice>{errorText(renderError(failure, t))}</FailureNotice>}
      <div className="flex items-center gap-near border-t pt-field">
        <p role="status" className="min-w-0 flex-1">
          <UpdateStateLine status={status} />
        </p>
        <Button variant="outline" disabled={isWorking} focusableWhenDisabled onClick={() => void check()}>
          {isWorking ? t.updateCheckBusy : t.settingsCheckUpdates}
        </Button>
        {status.state === "ready" && mayInstall && (
          <Button disabled={busy !== undefined} onClick={() => setConfirming(true)}>
            {busy === "install" ? t.updateInstalling : t.updateInstallNow}
          </Button>
        )}
      </div>
      {isConfirming && mayInstall && (
        <InstallUpdateDialog onClose={() => setConfirming(false)} onConfirm={() => void install()} />
      )}
    </Section>
  );
}

const STATE_TEXTS = {
  idle: "updateStateIdle",
  checking: "updateStateChecking",
  downloading: "updateStateDownloading",
  verifying: "updateStateVerifying",
  ready: "updateStateReady",
  unavailable: "updateStateUpToDate",
  failed: "updateStateFailed",
} as const satisfies Partial<Record<UpdateState, StringKey>>;

function UpdateStateLine({ status: { state, failureCode, progressPercent = 0 } }: { readonly status: UpdateStatus }) {
  const t = useStrings();
  if (state === "unconfigured") {
    if (failureCode === "DEVICE_NOT_REGISTERED") return t.updateNeedsPairing;
    return failureCode === "PROVIDER_NOT_CONFIGURED" ? t.updateNoFeed : t.updateDevBuild;
  }
  return (
    <>
      {t[STATE_TEXTS[state]]} {state === "downloading" && <Latin>{formatNumber(progressPercent)}%</Latin>}
      {state === "failed" && failureCode && <Latin className="font-mono text-xs">{failureCode}</Latin>}
    </>
  );
}

function InstallUpdateDialog(props: { readonly onClose: () => void; readonly onConfirm: () => void }) {
  const t = useStrings();
  return (
    <ConfirmDialog title={t.updateInstallTitle} body={t.updateInstallBody} action={t.updateInstallConfirm} {...props}>
      <Alert role="presentation">
        <Info />
        {t.updateInstallKeeps}
      </Alert>
    </ConfirmDialog>
  );
}
