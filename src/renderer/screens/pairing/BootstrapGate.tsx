import CloudOff from "lucide-react/icons/cloud-off";
import { formatNumber } from "#shared/utils/numbers.ts";
import { useReplication } from "#ui/boot/replication.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import type { ReplicationStatus } from "#ui/db/replication/status.ts";
import { EntranceCard } from "#ui/screens/sign-in/EntranceCard.tsx";
import { useStrings } from "#ui/strings/language.tsx";

/** Stands in for the sign-in form until the accounts of the staff have arrived. */
export function BootstrapGate() {
  const { connection, ready, total } = useReplication();
  return <BootstrapView connection={connection} ready={ready.size} total={total} />;
}

export function BootstrapView({
  connection,
  ready,
  total,
}: Pick<ReplicationStatus, "connection" | "total"> & { readonly ready: number }) {
  const t = useStrings();
  const isRevoked = connection.failureCode === "DEVICE_REVOKED";
  return (
    <EntranceCard title={t.syncPreparingTitle} detail={t.syncPreparingBody}>
      <div role="status" aria-atomic className="grid gap-near">
        {connection.state === "online" ? (
          <>
            <progress value={ready} max={Math.max(total, 1)} aria-hidden className={PROGRESS} />
            <p className="text-muted-foreground">
              <Latin>
                {formatNumber(ready)} / {formatNumber(total)}
              </Latin>{" "}
              {t.syncCollectionsReady}
            </p>
          </>
        ) : (
          <Alert variant={isRevoked ? "destructive" : "info"} role="presentation">
            <CloudOff />
            {isRevoked ? t.syncDeviceRevoked : t.syncPreparingOffline}
          </Alert>
        )}
      </div>
    </EntranceCard>
  );
}

const PROGRESS = [
  "h-1.5 w-full appearance-none overflow-hidden rounded-full bg-muted",
  "[&::-webkit-progress-bar]:bg-muted [&::-webkit-progress-value]:bg-primary",
  "[&::-webkit-progress-value]:transition-[width] [&::-webkit-progress-value]:duration-(--motion-panel)",
].join(" ");
