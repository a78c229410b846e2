import { BUILD_COUNTRY } from "#shared/constants/build.ts";
import { Button } from "#ui/components/Button.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import { LastNumbers } from "#ui/features/backup/DataLossNotice.tsx";
import { useBackup } from "#ui/features/backup/useBackup.ts";
import { FirstReplication } from "#ui/screens/pairing/BootstrapGate.tsx";
import { EntranceCard } from "#ui/screens/sign-in/EntranceCard.tsx";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { instantText } from "#ui/utils/brand-dates.ts";

// The brand's own settings were lost too.
const DATES = { countryCode: BUILD_COUNTRY, calendarSystem: BUILD_COUNTRY === "IR" ? "jalali" : "gregorian" } as const;
const ZONE = { kind: "iana", name: new Intl.DateTimeFormat().resolvedOptions().timeZone } as const;

/**
 * Comes before everything else when a till starts with an empty database although it had one. Anybody may restore the
 * newest snapshot: it is this till's own, nobody can have worked since, and it shows nothing before a sign-in.
 */
export function RecoveryScreen({
  canSignIn,
  onSignIn,
}: {
  readonly canSignIn: boolean;
  readonly onSignIn: () => void;
}) {
  const t = useStrings();
  const { state, failure, busy, restoreSnapshot } = useBackup();
  const copy = state?.snapshots.find(({ holdsUnsentWork }) => holdsUnsentWork);
  return (
    <EntranceCard title={t.dataLossTitle}>
      <LastNumbers />
      <ErrorRegion error={failure} />
      {copy && (
        <>
          <p>{fill(t.dataLossCopy, { time: instantText(copy.createdAt, DATES, ZONE) })}</p>
          <Button className="w-full" autoFocus disabled={busy} onClick={() => void restoreSnapshot(copy.id)}>
            {t.snapshotRestore}
          </Button>
        </>
      )}
      {canSignIn ? (
        <Button variant="ghost" className="w-full" disabled={busy} onClick={onSignIn}>
          {t.signIn}
        </Button>
      ) : (
        <FirstReplication />
      )}
    </EntranceCard>
  );
}
