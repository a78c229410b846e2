/*
 * Shows one person's alerts, either the open ones or one of two history lists. The chosen tab is
 * local state and decides which component fills the card: the open tab works on the shared alerts
 * provider, a history tab fetches its own list. Both get the same reader, and without one the card
 * is left out while the header and the note below stay.
 */
import { useEffect, useState } from "react";
import { Card } from "#ui/components/Card.tsx";
import { Screen, ScreenBody, ScreenHeader } from "#ui/components/Screen.tsx";
import { Segmented } from "#ui/components/Segmented.tsx";
import type { AlertReader } from "#ui/features/alerts/AlertParts.tsx";
import { LiveAlertPanel } from "#ui/features/alerts/LiveAlertPanel.tsx";
import { useTillAlerts } from "#ui/features/alerts/TillAlertsProvider.tsx";
import { useAlertReader } from "#ui/features/alerts/useAlertReader.ts";
import { SwitchStaffDialog } from "#ui/features/staff-switch/SwitchStaffDialog.tsx";
import { HistoryTab } from "#ui/screens/alerts/HistoryTab.tsx";
import type { HistoryView } from "#ui/screens/alerts/useAlertHistory.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function AlertsScreen() {
  const t = useStrings();
  const reader = useAlertReader();
  // "open" isn't a `HistoryView`, so the check for it narrows the type for `HistoryTab`. That tab
  // is keyed by person and view, so a change of either mounts it afresh and no state carries over.
  const [tab, setTab] = useState<"open" | HistoryView>("open");
  return (
    <Screen>
      <ScreenHeader title={t.alTitle}>
        <Segmented
          label={t.alTitle}
          value={tab}
          onChange={setTab}
          options={[
            { value: "open", label: t.tlAlViewOpen },
            { value: "handled", label: t.tlAlViewHandled },
            { value: "archived", label: t.tlAlViewArchived },
          ]}
        />
      </ScreenHeader>
      <ScreenBody className="grid auto-rows-max grid-cols-1 gap-field">
        {reader && (
          <Card className="gap-0 overflow-hidden py-0">
            {tab === "open" ? (
              <OpenTab reader={reader} />
            ) : (
              <HistoryTab key={`${reader.userId} ${tab}`} view={tab} reader={reader} />
            )}
          </Card>
        )}
        <p className="text-xs text-muted-foreground">{t.tlAlHistoryScope}</p>
      </ScreenBody>
    </Screen>
  );
}

function OpenTab({ reader }: { readonly reader: AlertReader }) {
  const { loadView, closeView, markSeen } = useTillAlerts();
  // The id both opens the dialog and preselects the person; undefined means closed.
  const [switchingTo, setSwitchingTo] = useState<string>();
  // Opening the tab loads the list and marks the alerts as seen; leaving it closes the view. The
  // three functions must keep their identity between renders, or this would close and reload each
  // time.
  useEffect(() => {
    loadView();
    markSeen();
    return closeView;
  }, [loadView, closeView, markSeen]);
  return (
    <>
      <LiveAlertPanel reader={reader} bounded={false} onSwitch={setSwitchingTo} />
      {switchingTo && <SwitchStaffDialog preselectedId={switchingTo} onClose={() => setSwitchingTo(undefined)} />}
    </>
  );
}
