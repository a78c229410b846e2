/*
 * Shows how the till stands with head office: whether its data was compared, how many writes wait
 * and for how long, how many were refused, and the connection. `SyncIndicator` gets the numbers
 * from `useSyncIndicator` and leaves the last part to `ConnectionBadge`, which lets a full disk or
 * a lost pairing take the place of the plain connection state. The parts are independent of each
 * other, except that the notice about comparing gives way as soon as a number of waiting writes is
 * shown.
 */
import Check from "lucide-react/icons/check";
import CloudOff from "lucide-react/icons/cloud-off";
import HardDrive from "lucide-react/icons/hard-drive";
import LoaderCircle from "lucide-react/icons/loader-circle";
import { Link } from "react-router";
import type { SyncStatus } from "#bridge/sync.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { resyncAll } from "#ui/db/replication/replication.ts";
import { passingRefusal, usePairAgainReason } from "#ui/features/pairing/usePairAgainReason.ts";
import { useDiskFull } from "#ui/hooks/useDiskFull.ts";
import { PAIRING_PATH, ROUTES } from "#ui/routes/route-table.ts";
import { useSyncIndicator } from "#ui/screens/shell/useSyncIndicator.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** The connection state, and the numbers of unsent and refused writes. */
export function SyncIndicator() {
  const t = useStrings();
  // `isCompared` is tested against `false` below, because `undefined` means that it is not known
  // yet, and a notice then would flash up at each start.
  const { connection, waiting, refused, isCompared, unsentHours } = useSyncIndicator();
  return (
    <div className="flex items-center gap-near text-xs whitespace-nowrap">
      {waiting === 0 && isCompared === false && (
        <Link
          to={ROUTES.sync.path}
          title={t.syncNotCompared}
          className="font-label whitespace-normal text-warning underline-offset-4 hover:underline"
        >
          {t.syncNotComparedShort}
        </Link>
      )}
      {waiting > 0 && (
        // In a crowded header the two halves stand on two lines.
        <span className="whitespace-normal text-muted-foreground *:whitespace-nowrap max-xl:hidden">
          <span>
            <Latin className="font-title text-foreground">{formatNumber(waiting)}</Latin> {t.syncPendingWrites}
          </span>
          {unsentHours >= UNSENT_WARN_HOURS && (
            <>
              {"\u00a0· "}
              <span className="font-label text-warning">
                {fill(t.tlSyncUnsentFor, { n: formatNumber(unsentHours) })}
              </span>
            </>
          )}
        </span>
      )}
      {refused > 0 && (
        <Link
          to={ROUTES.sync.path}
          title={t.syncRefusedWritesHint}
          className="font-label text-destructive underline-offset-4 hover:underline"
        >
          <Latin className="font-title">{formatNumber(refused)}</Latin> {t.syncRefusedWrites}
        </Link>
      )}
      <ConnectionBadge {...connection} />
      {connection.state === "online" && (
        <Button variant="ghost" size="sm" title={t.syncNow} onClick={resyncAll}>
          {t.syncNow}
        </Button>
      )}
    </div>
  );
}

/**
 * Compared with full hours, which are rounded down: after 1 hour and 59 minutes `unsentHours` is 1
 * and nothing is said, and at 2 hours the warning appears.
 */
const UNSENT_WARN_HOURS = 2;

/**
 * Picks one cause, the gravest first: a full disk, then a pairing that has to be renewed, then the
 * state of the connection.
 */
function ConnectionBadge(connection: SyncStatus) {
  const t = useStrings();
  // Read before the first return, since React needs the same hooks in the same order at every
  // render.
  const pairAgainReason = usePairAgainReason();
  if (useDiskFull()) {
    return (
      <Badge variant="destructive" title={t.errorDiskFull}>
        <HardDrive />
        {t.syncDiskFull}
      </Badge>
    );
  }
  if (pairAgainReason) {
    return (
      <>
        <Badge variant="destructive" title={t[pairAgainReason]}>
          <CloudOff />
          {t.syncOffline}
        </Badge>
        <Link to={PAIRING_PATH} className="font-label text-destructive underline underline-offset-4">
          {t.pairAgain}
        </Link>
      </>
    );
  }
  const { tone, label, icon: Icon } = CONNECTIONS[connection.state];
  // A refusal does not change the badge itself. It only adds a title with the reason, and without
  // a refusal there is no title.
  const refusal = passingRefusal(connection);
  return (
    <Badge variant={tone} title={refusal && `${t.syncTurnedAway} ${refusal}`}>
      <Icon />
      {t[label]}
    </Badge>
  );
}

/**
 * The type check demands an entry for each connection state, so a state added to `SyncStatus`
 * fails to compile until it has a look here. Standing below its users is fine, because it is read
 * only when a badge renders.
 */
const CONNECTIONS = {
  online: { tone: "success", label: "syncOnline", icon: Check },
  connecting: { tone: "warning", label: "syncConnecting", icon: LoaderCircle },
  offline: { tone: "warning", label: "syncOffline", icon: CloudOff },
} as const satisfies Record<SyncStatus["state"], unknown>;
