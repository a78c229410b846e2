import { isSoundCopy } from "#bridge/backup.ts";
import { Button } from "#ui/components/Button.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import { LastNumbers } from "#ui/features/backup/DataLossNotice.tsx";
import { useBackup } from "#ui/features/backup/useBackup.ts";
import { FirstReplication } from "#ui/screens/pairing/BootstrapGate.tsx";
import { EntranceCard } from "#ui/screens/sign-in/EntranceCard.tsx";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { instantOnThisComputer } from "#ui/utils/brand-dates.ts";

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
  const copy = state?.snapshots.find((one) => one.holdsUnsentWork && isSoundCopy(one));
  return (
    <EntranceCard title={t.dataLossTitle}>
      <LastNumbers />
      <ErrorRegion error={failure} />
      {copy && (
        <>
          <p>{fill(t.dataLossCopy, { time: instantOnThisComputer(copy.createdAt) })}</p>
          <Button className="w-full" autoFocus disabled={busy} onClick={() => void restoreSnapshot(copy.id, true)}>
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
