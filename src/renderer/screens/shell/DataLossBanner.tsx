import { useState } from "react";
import { Button } from "#ui/components/Button.tsx";
import { ConfirmDialog } from "#ui/components/ConfirmDialog.tsx";
import { acceptDataLoss } from "#ui/db/open/data-loss.ts";
import { DataLossNotice } from "#ui/features/backup/DataLossNotice.tsx";
import { useWrite } from "#ui/hooks/useWrite.ts";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { ROUTES } from "#ui/routes/route-table.ts";
import { useSession } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Everybody sees it. Managers can restore a snapshot or a backup, and end the notice. */
export const DataLossBanner = () => (
  <DataLossNotice className="shrink-0 rounded-none border-x-0 border-b-0 px-screen py-near">
    {useSession().can("device.manage") && <ManagersButtons />}
  </DataLossNotice>
);

function ManagersButtons() {
  const t = useStrings();
  const { isBusy, error, run } = useWrite("backup");
  const [isAsked, setAsked] = useState(false);
  return (
    <>
      <ButtonLink to={ROUTES.backup.path} variant="outline" size="sm">
        {t.backupTitle}
      </ButtonLink>
      <Button variant="outline" size="sm" onClick={() => setAsked(true)}>
        {t.dataLossDone}
      </Button>
      {isAsked && (
        <ConfirmDialog
          title={t.dataLossDone}
          body={t.dataLossDoneBody}
          action={t.dataLossDone}
          isBusy={isBusy}
          error={error}
          onConfirm={() => run("the end of a data loss could not be recorded", acceptDataLoss)}
          onClose={() => setAsked(false)}
        />
      )}
    </>
  );
}
