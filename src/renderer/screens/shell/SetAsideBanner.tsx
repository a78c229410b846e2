import TriangleAlert from "lucide-react/icons/triangle-alert";
import { useEffect, useState } from "react";
import { useLocation } from "react-router";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Alert, AlertTitle } from "#ui/components/Alert.tsx";
import { keepIds, readKeptIds } from "#ui/db/kept-ids.ts";
import { type ReplacedStorage, replacedStorages } from "#ui/db/open/live-storage.ts";
import { useSnapshots } from "#ui/hooks/useSnapshots.ts";
import { ROUTES } from "#ui/routes/route-table.ts";
import { ReminderButtons } from "#ui/screens/shell/ReminderButtons.tsx";
import { useStrings } from "#ui/strings/language.tsx";

/** The copies of which a manager has ended the reminder. They stay, with their marks. */
const ENDED_KEY = "korvanest.backup.endedReminders";

/** Everybody sees it: a customer may hold the ticket of an order that was set aside. */
export function SetAsideBanner() {
  // The backup screen lists it, and leaving it reads anew what is still missing.
  return useLocation().pathname !== ROUTES.backup.path && <Banner />;
}

function Banner() {
  const t = useStrings();
  const [ended, setEnded] = useState(() => readKeptIds(ENDED_KEY));
  const copies = useUnsentCopies().filter((id) => !ended.includes(id));
  if (copies.length === 0) return null;

  function endReminder() {
    const ids = [...ended, ...copies];
    keepIds(ENDED_KEY, ids);
    setEnded(ids);
  }
  return (
    <Alert variant="warning" role="status" className="shrink-0 rounded-none border-x-0 border-b-0 px-screen py-near">
      <TriangleAlert />
      <div className="flex items-center gap-field">
        <div className="flex-1">
          <AlertTitle>{t.setAsideTitle}</AlertTitle>
          <p>{t.setAsideBody}</p>
        </div>
        <ReminderButtons endHint={t.setAsideDoneBody} onEnd={endReminder} />
      </div>
    </Alert>
  );
}

/** Names each copy that is marked as holding work that head office may lack. The backup screen reviews these marks. */
function useUnsentCopies(): readonly string[] {
  const { terminal } = useBoot();
  const [replaced, setReplaced] = useState<readonly ReplacedStorage[]>([]);
  useEffect(() => void replacedStorages().then(setReplaced, () => {}), []);
  const snapshots = useSnapshots(terminal.snapshotRestoredAt !== undefined);
  return [
    // Its name goes to another one after it was deleted.
    ...replaced.filter(({ isSent }) => !isSent).map(({ replacedAt }) => replacedAt),
    ...snapshots.filter((one) => one.holdsUnsentWork && one.reason === "before_restore").map(({ id }) => id),
  ];
}
