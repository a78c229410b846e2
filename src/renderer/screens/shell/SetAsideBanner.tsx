import TriangleAlert from "lucide-react/icons/triangle-alert";
import { useEffect, useState } from "react";
import { useLocation } from "react-router";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Alert, AlertTitle } from "#ui/components/Alert.tsx";
import { replacedStorages } from "#ui/db/open/live-storage.ts";
import { useSnapshots } from "#ui/hooks/useSnapshots.ts";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { ROUTES } from "#ui/routes/route-table.ts";
import { useSession } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Everybody sees it: a customer may hold the ticket of an order that was set aside. */
export function SetAsideBanner() {
  // The backup screen lists it, and leaving it reads anew what is still missing.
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

/** Whether a restore has replaced data with work that head office may lack. The backup screen finds out what it has by now. */
function useIsWorkSetAside(): boolean {
  const { terminal } = useBoot();
  const [isInStorage, setInStorage] = useState(false);
  useEffect(() => {
    replacedStorages().then(
      (replaced) => setInStorage(replaced.some(({ isSent }) => !isSent)),
      () => {},
    );
  }, []);
  const snapshots = useSnapshots(terminal.snapshotRestoredAt !== undefined);
  return isInStorage || snapshots.some((one) => one.holdsUnsentWork && one.reason === "before_restore");
}
