import FolderOpen from "lucide-react/icons/folder-open";
import { useState } from "react";
import { tryInvoke } from "#bridge/page/client.ts";
import { VALIDATORS } from "#shared/generated/validators.js";
import { useBoot } from "#ui/boot/boot-value.ts";
import { useDiskEncryption } from "#ui/boot/disk-encryption.ts";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { Section } from "#ui/components/Section.tsx";
import { FailureNotice, PathText, Row, Rows, WarningNotice } from "#ui/screens/settings/Rows.tsx";
import { useSession } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";

const ENCRYPTION_WORDS = {
  on: "diskEncryptionOn",
  off: "diskEncryptionOff",
  unknown: "diskEncryptionUnknown",
} as const;

/** What support asks for on the phone. */
export function TerminalCard({ supportEmail }: { readonly supportEmail: string | undefined }) {
  const t = useStrings();
  const { terminal, appInfo, database } = useBoot();
  const activeStoreId = useSession().session?.activeStoreId;
  const encryption = useDiskEncryption();
  const [hasLogFailed, setLogFailed] = useState(false);

  async function openLogs(): Promise<void> {
    setLogFailed(false);
    const { ok } = await tryInvoke("app:open-logs");
    setLogFailed(!ok);
  }

  return (
    <Section title={t.settingsTerminalTitle} intro={t.settingsTerminalIntro}>
      <Rows>
        <Row label={t.deviceCode} value={terminal.deviceCode} />
        <Row label={t.settingsDeviceRecord} value={terminal.deviceId ?? "—"} />
        <Row label={t.fingerprint} value={terminal.fingerprint}>
          {terminal.source === "random" && <span className="text-warning">{t.settingsNoHardwareId}</span>}
        </Row>
        <Row label={t.settingsDiskEncryption}>
          <span className={cn(encryption === "off" && "font-label text-warning")}>
            {t[ENCRYPTION_WORDS[encryption]]}
          </span>
        </Row>
        <Row label={t.settingsActiveStore} value={activeStoreId ?? "—"} />
        <Row label={t.settingsCollections} value={String(database.collectionNames.length)} />
        <Row label={t.settingsValidators} value={String(Object.keys(VALIDATORS).length)} />
        <Row label={t.settingsAppVersion} value={appInfo.version} />
        <Row label={t.settingsRuntimeVersion} value={appInfo.shellVersion} />
        <Row label={t.settingsPlatform} value={appInfo.platform} />
        <Row label={t.settingsPackaged} value={String(appInfo.isPackaged)} />
        {supportEmail && <Row label={t.settingsSupport} value={supportEmail} />}
      </Rows>
      {supportEmail && <p className="text-muted-foreground">{t.settingsSupportHours}</p>}
      {encryption === "off" && <WarningNotice>{t.diskEncryptionOffHint}</WarningNotice>}
      {encryption === "unknown" && <p className="text-muted-foreground">{t.diskEncryptionUnknownHint}</p>}
      {hasLogFailed && <FailureNotice>{t.syncOpenLogFailed}</FailureNotice>}
      <div className="flex items-end gap-screen border-t pt-field">
        <FileLocation label={t.configFile} path={terminal.configPath} />
        <FileLocation label={t.syncLogFile} path={appInfo.logPath} />
        <Button variant="outline" size="sm" onClick={() => void openLogs()}>
          <FolderOpen />
          {t.syncOpenLogFolder}
        </Button>
      </div>
    </Section>
  );
}

const FileLocation = ({ label, path }: { readonly label: string; readonly path: string }) => (
  <div className="min-w-0 flex-1">
    <p className="text-xs text-muted-foreground">{label}</p>
    <PathText path={path} />
  </div>
);
