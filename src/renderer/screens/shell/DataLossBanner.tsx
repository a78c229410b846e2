import { acceptDataLoss } from "#ui/db/open/data-loss.ts";
import { DataLossNotice } from "#ui/features/backup/DataLossNotice.tsx";
import { ReminderButtons } from "#ui/screens/shell/ReminderButtons.tsx";
import { useStrings } from "#ui/strings/language.tsx";

/** Everybody sees it. Managers can restore a snapshot or a backup, and end the notice. */
export const DataLossBanner = () => (
  <DataLossNotice className="shrink-0 rounded-none border-x-0 border-b-0 px-screen py-near">
    <ReminderButtons endHint={useStrings().dataLossDoneBody} onEnd={acceptDataLoss} />
  </DataLossNotice>
);
