import TriangleAlert from "lucide-react/icons/triangle-alert";
import type { TerminalInfo } from "#bridge/contract.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Field } from "#ui/components/Field.tsx";
import { Input } from "#ui/components/Input.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { useFocusOnFailure } from "#ui/hooks/useTask.ts";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { ROUTES } from "#ui/routes/route-table.ts";
import type { PairingModel } from "#ui/screens/pairing/usePairing.ts";
import { EntranceCard } from "#ui/screens/sign-in/EntranceCard.tsx";
import { EntranceForm } from "#ui/screens/sign-in/EntranceForm.tsx";
import { SubmitButton } from "#ui/screens/sign-in/SubmitButton.tsx";
import { useStrings } from "#ui/strings/language.tsx";

type Terminal = Pick<TerminalInfo, "fingerprint" | "deviceCode" | "configPath" | "secretsAvailable" | "provisioned">;

export function PairingView({
  terminal,
  code,
  setCode,
  error,
  isBusy,
  pair,
}: PairingModel & { readonly terminal: Terminal }) {
  const t = useStrings();
  const box = useFocusOnFailure(error);
  return (
    <EntranceCard title={t.notPairedTitle} detail={t.notPairedDetail}>
      {!terminal.secretsAvailable && (
        <Alert variant="destructive" role="status">
          <TriangleAlert />
          {t.secureStorageUnavailable}
        </Alert>
      )}
      {terminal.provisioned && <Alert role="presentation">{t.pairAgainKeeps}</Alert>}
      <EntranceForm error={error} onSubmit={pair}>
        <Field label={t.pairingCodeLabel} hint={t.pairingCodeHint}>
          <Input
            ref={box}
            autoFocus
            dir="ltr"
            value={code}
            onValueChange={setCode}
            placeholder={t.pairingCodePlaceholder}
            autoComplete="off"
            spellCheck={false}
            disabled={isBusy}
            aria-invalid={error !== undefined}
            className="h-button font-mono tracking-widest"
          />
        </Field>
        <SubmitButton
          isBusy={isBusy}
          disabled={code.trim() === ""}
          label={t.pairingSubmit}
          busyLabel={t.pairingInProgress}
        />
      </EntranceForm>
      {terminal.provisioned && !isBusy && (
        <ButtonLink to={ROUTES.home.path} replace variant="ghost">
          {t.cancel}
        </ButtonLink>
      )}
      <dl className="grid grid-cols-[auto_1fr] gap-x-group gap-y-tight border-t pt-field text-xs">
        <Fact label={t.fingerprint} value={terminal.fingerprint} />
        <Fact label={t.deviceCode} value={terminal.deviceCode} />
        <Fact label={t.configFile} value={terminal.configPath} />
      </dl>
    </EntranceCard>
  );
}

/** For the person on the telephone with head office. */
const Fact = ({ label, value }: { readonly label: string; readonly value: string }) => (
  <>
    <dt className="text-muted-foreground">{label}</dt>
    <dd className="min-w-0">
      <Latin className="font-mono wrap-anywhere select-text">{value}</Latin>
    </dd>
  </>
);
