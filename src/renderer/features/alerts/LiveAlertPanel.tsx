/*
 * Feeds the panel from the shared alerts context and turns a followed link into a page change.
 * Keying the panel by user id remounts it on a staff switch, which drops the rows remembered for
 * the previous person.
 */
import { useNavigate } from "react-router";
import { AlertPanel } from "#ui/features/alerts/AlertPanel.tsx";
import type { AlertReader } from "#ui/features/alerts/AlertParts.tsx";
import type { TillAlert } from "#ui/features/alerts/till-alert.ts";
import { useTillAlerts } from "#ui/features/alerts/TillAlertsProvider.tsx";

interface LiveAlertPanelProps {
  readonly reader: AlertReader;
  readonly bounded: boolean;
  readonly onSwitch: (userId: string) => void;
  /** Called before a link is followed. */
  readonly onLeave?: () => void;
}

/** The panel, joined to the provider and the router. */
export function LiveAlertPanel({ reader, onLeave, ...props }: LiveAlertPanelProps) {
  const { view, state, act, refresh } = useTillAlerts();
  const navigate = useNavigate();
  function follow(alert: TillAlert, href: string): void {
    // Not awaited, so a slow answer does not delay the navigation. An alert that was already read
    // sends nothing.
    if (!alert.readAt) void act(alert.id, "read");
    onLeave?.();
    void navigate(href);
  }
  return (
    <AlertPanel
      key={reader.userId}
      {...reader}
      {...props}
      view={view}
      state={state}
      act={act}
      onRetry={refresh}
      onFollow={follow}
    />
  );
}
