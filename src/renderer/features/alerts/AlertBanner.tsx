import TriangleAlert from "lucide-react/icons/triangle-alert";
import { useNavigate } from "react-router";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { useTillAlerts } from "#ui/features/alerts/TillAlertsProvider.tsx";
import { useAlertWordingContext } from "#ui/features/alerts/useAlertWordingContext.ts";
import { alertAction, alertSentence } from "#ui/features/alerts/wording.ts";
import { fill } from "#ui/strings/fill.ts";

/** Names the latest critical alert above every screen. Offline there is no count, and so no banner. */
export function AlertBanner() {
  const { count, act, requestBell } = useTillAlerts();
  const context = useAlertWordingContext();
  const { deviceId } = useBoot().terminal;
  const navigate = useNavigate();
  if (!context || !count?.latestCritical || count.critical <= 0) return null;

  const { t } = context;
  const { critical, latestCritical: alert } = count;
  const link = alertAction(alert, deviceId, t);
  function open(): void {
    void act(alert.id, "read");
    if (link) void navigate(link.href);
    else requestBell();
  }
  return (
    <Alert
      variant="destructive"
      className="flex shrink-0 items-center rounded-none border-x-0 border-b-0 py-tight ps-screen pe-group [&>svg]:mt-0"
    >
      <TriangleAlert />
      <p className="min-w-0 flex-1">
        <span className="font-title">{alertSentence(alert, context).title}</span>
        {critical > 1 && ` · ${fill(t.alAndMore, { n: critical - 1 })}`}
      </p>
      <Button variant="outline" size="sm" onClick={open}>
        {link?.label ?? t.alOpen}
      </Button>
    </Alert>
  );
}
