import CloudOff from "lucide-react/icons/cloud-off";
import { formatNumber } from "#shared/utils/numbers.ts";
import { useReplication } from "#ui/boot/replication.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Progress } from "#ui/components/Progress.tsx";
import { PairAgainNotice } from "#ui/features/pairing/PairAgainNotice.tsx";
import { usePairAgainReason } from "#ui/features/pairing/usePairAgainReason.ts";
import { EntranceCard } from "#ui/screens/sign-in/EntranceCard.tsx";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Shown instead of the sign-in form until the staff accounts have been replicated. */
export function BootstrapGate() {
  const t = useStrings();
  return (
    <EntranceCard title={t.syncPreparingTitle} detail={t.syncPreparingBody}>
      <FirstReplication />
    </EntranceCard>
  );
}

/** The progress of the first replication, or what is blocking it. */
export function FirstReplication() {
  const t = useStrings();
  const { connection, ready, total } = useReplication();
  if (usePairAgainReason()) return <PairAgainNotice />;
  return (
    <div role="status" aria-atomic className="grid gap-near">
      {connection.state === "online" ? (
        <>
          <Progress value={ready.size} max={Math.max(total, 1)} aria-hidden />
          <p className="text-muted-foreground">
            {fill(t.countOf, { n: formatNumber(ready.size), total: formatNumber(total) })} {t.syncCollectionsReady}
          </p>
        </>
      ) : (
        <Alert variant="info" role="presentation">
          <CloudOff />
          {t.syncPreparingOffline}
        </Alert>
      )}
    </div>
  );
}
