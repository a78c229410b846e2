import TriangleAlert from "lucide-react/icons/triangle-alert";
import { useEffect, useState } from "react";
import { useLocation } from "react-router";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Alert, AlertTitle } from "#ui/components/Alert.tsx";
import { replacedStorages } from "#ui/db/open/live-storage.ts";
import { useIsCompared } from "#ui/hooks/useIsCompared.ts";
import { usePendingWrites } from "#ui/hooks/usePendingWrites.ts";
import { useSnapshots } from "#ui/hooks/useSnapshots.ts";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { ROUTES } from "#ui/routes/route-table.ts";
import { useSession } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Everybody sees it: a customer may hold the ticket of an order that was set aside. */
export function SetAsideBanner() {
  // The backup screen lists it. On the way back from there it may be gone.
  return useLocation().pathname !== ROUTES.backup.path && <Banner />;
}

function Banner() {
  const t = useStrings();
  const mayRestore = useSession().can("device.manage");
  if (!useIsWorkSetAside()) return null;
  return (
    <Alert variant="warning" role="status" className="shrink-0 rounded-none border-x-0 border-b-0 px-screen py-near">
      <TriangleAlert />
      <div className="flex items-center gap-field">
        <div className="flex-1">
          <AlertTitle>{t.setAsideTitle}</AlertTitle>
          <p>{t.setAsideBody}</p>
        </div>
        {mayRestore && (
          <ButtonLink to={ROUTES.backup.path} variant="outline" size="sm">
            {t.backupTitle}
          </ButtonLink>
        )}
      </div>
    </Alert>
  );
}

/** Whether a restore has replaced data with work that head office may lack. */
function useIsWorkSetAside(): boolean {
  const { database, terminal } = useBoot();
  const { waiting } = usePendingWrites();
  const [isInStorage, setInStorage] = useState(false);
  const isAllSent = useIsCompared() && waiting.length === 0;
  useEffect(() => {
    async function look(): Promise<void> {
      let replaced = await replacedStorages();
      // The live data may have held the same work, and have sent it.
      if (isAllSent && replaced.some(({ isSent }) => !isSent)) {
        // Imported here, so that the start does not load what reads backups.
        const { reviewReplaced } = await import("#ui/db/backup/restore.ts");
        replaced = await reviewReplaced(database, terminal);
      }
      setInStorage(replaced.some(({ isSent }) => !isSent));
    }
    look().catch(() => {});
  }, [database, terminal, isAllSent]);
  const snapshots = useSnapshots(terminal.snapshotRestoredAt !== undefined);
  return isInStorage || snapshots.some((one) => one.holdsUnsentWork && one.reason === "before_restore");
}
