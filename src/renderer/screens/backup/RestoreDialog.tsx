import FolderOpen from "lucide-react/icons/folder-open";
import ShieldCheck from "lucide-react/icons/shield-check";
import type { SubmitEvent } from "react";
import type { BackupInspection, BackupManifest } from "#bridge/backup.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import { Button } from "#ui/components/Button.tsx";
import {
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogScrollBody,
  DialogTitle,
} from "#ui/components/dialog-parts.tsx";
import { Dialog } from "#ui/components/Dialog.tsx";
import { Field } from "#ui/components/Field.tsx";
import { Input } from "#ui/components/Input.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { Progress } from "#ui/components/Progress.tsx";
import { useBrand, useStoreZone } from "#ui/hooks/frame.ts";
import { usePendingWrites } from "#ui/hooks/usePendingWrites.ts";
import { useFocusOnFailure } from "#ui/hooks/useTask.ts";
import { DangerAlert } from "#ui/screens/backup/DangerAlert.tsx";
import { type Restore, useRestore } from "#ui/screens/backup/useRestore.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { instantIn } from "#ui/utils/brand-dates.ts";

/** Open for as long as it is rendered. It stays while a restore runs: work done behind it would be replaced. */
export function RestoreDialog({ onClose, onFailed }: { readonly onClose: () => void; readonly onFailed: () => void }) {
  const t = useStrings();
  const restore = useRestore(onFailed);
  const { hasFile, inspection, restored, failure, mayProceed, isWorking } = restore;
  const isRestoring = restored !== undefined;
  return (
    <Dialog open isBusy={isRestoring} onOpenChange={() => onClose()}>
      <DialogContent className="sm:max-w-128" showCloseButton={!isRestoring}>
        <DialogHeader>
          <DialogTitle>{t.restoreTitle}</DialogTitle>
          <DialogDescription>{t.backupIntro}</DialogDescription>
        </DialogHeader>
        <DialogScrollBody className="grid grid-cols-1 content-start gap-group">
          {failure && (
            <DangerAlert>
              <bdi>{failure}</bdi>
            </DangerAlert>
          )}
          {hasFile ? (
            <PassphraseStep {...restore} />
          ) : (
            <Button variant="outline" className="justify-self-start" onClick={restore.chooseFile}>
              <FolderOpen />
              {t.restoreChoose}
            </Button>
          )}
          {inspection && <RestoreFacts {...inspection.manifest} />}
          {inspection && (inspection.verdict === "ok" ? <CodeStep {...restore} /> : <Refusal {...inspection} />)}
          {inspection && isRestoring && (
            <Progress aria-label={t.restoreWorking} value={restored} max={documentsIn(inspection.manifest)} />
          )}
        </DialogScrollBody>
        <DialogFooter>
          <Button variant="outline" disabled={isRestoring} onClick={onClose}>
            {t.restoreKeep}
          </Button>
          <Button variant="destructive" disabled={!mayProceed || isWorking} onClick={restore.start}>
            {isWorking ? t.restoreWorking : t.restoreGo}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}

function PassphraseStep({ passphrase, setPassphrase, inspection, inspect, isWorking, failure }: Restore) {
  const t = useStrings();
  const box = useFocusOnFailure(failure);
  function submit(event: SubmitEvent): void {
    event.preventDefault();
    if (!inspection) inspect();
  }
  return (
    <form className="grid gap-field" onSubmit={submit}>
      <Field label={t.restorePassphrase} required>
        <Input
          ref={box}
          type="password"
          autoComplete="off"
          autoFocus
          readOnly={isWorking}
          value={passphrase}
          onValueChange={setPassphrase}
        />
      </Field>
      {!inspection && (
        <Button type="submit" variant="outline" className="justify-self-start" disabled={!passphrase || isWorking}>
          <ShieldCheck />
          {t.backupVerify}
        </Button>
      )}
    </form>
  );
}

function RestoreFacts(manifest: BackupManifest) {
  const t = useStrings();
  const facts = [
    [t.restoreWritten, instantIn(useBrand(), useStoreZone(), manifest.createdAt)],
    [t.restoreContains, formatNumber(documentsIn(manifest))],
    [t.restoreFrom, manifest.deviceCode],
  ];
  return (
    <dl className="flex flex-wrap justify-between gap-group rounded-card bg-muted p-field">
      {facts.map(([label, value]) => (
        <div key={label}>
          <dt className="text-xs text-muted-foreground">{label}</dt>
          <dd className="font-label">
            <Latin>{value}</Latin>
          </dd>
        </div>
      ))}
    </dl>
  );
}

function Refusal({ verdict, manifest }: BackupInspection) {
  const t = useStrings();
  if (verdict === "wrong_terminal") return <DangerAlert>{t.restoreWrongTerminal}</DangerAlert>;
  return (
    <DangerAlert>
      <p>{t.restoreIncompatible}</p>
      <p className="text-xs">
        {t.restoreIncompatibleHint} <Latin>{manifest.appVersion}</Latin>
      </p>
    </DangerAlert>
  );
}

function CodeStep({ typedCode, setTypedCode, deviceCode, isWorking }: Restore) {
  const t = useStrings();
  const { waiting, refused } = usePendingWrites();
  const unsent = waiting.length + refused.length;
  return (
    <>
      {unsent > 0 && <DangerAlert>{fill(t.restoreUnsent, { n: formatNumber(unsent) })}</DangerAlert>}
      <Field label={t.restoreTypeCode} required>
        <Input
          dir="ltr"
          autoComplete="off"
          autoFocus
          readOnly={isWorking}
          value={typedCode}
          onValueChange={setTypedCode}
        />
        <span className="text-xs text-muted-foreground">
          {t.restoreTypeCodeHint} <Latin className="font-label text-foreground">{deviceCode}</Latin>
        </span>
      </Field>
    </>
  );
}

const documentsIn = ({ documentCounts }: BackupManifest) => sumOf(Object.values(documentCounts));
