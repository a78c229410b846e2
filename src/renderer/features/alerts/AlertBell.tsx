import Bell from "lucide-react/icons/bell";
import { useEffect, useRef, useState } from "react";
import { useNavigate } from "react-router";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { Popover, PopoverContent, PopoverHeader, PopoverTitle, PopoverTrigger } from "#ui/components/Popover.tsx";
import { LiveAlertPanel } from "#ui/features/alerts/LiveAlertPanel.tsx";
import { useTillAlerts } from "#ui/features/alerts/TillAlertsProvider.tsx";
import { useAlertReader } from "#ui/features/alerts/useAlertReader.ts";
import { SwitchStaffDialog } from "#ui/features/staff-switch/SwitchStaffDialog.tsx";
import { ROUTES } from "#ui/routes/route-table.ts";
import { fill } from "#ui/strings/fill.ts";

const MAX_BADGE = 99;

export function AlertBell() {
  const reader = useAlertReader();
  const navigate = useNavigate();
  const { count, state } = useTillAlerts();
  const { isOpen, openingNumber, open, close } = useBellPopover();
  const [switchingTo, setSwitchingTo] = useState<string>();
  const popup = useRef<HTMLDivElement>(null);
  if (!reader) return null;

  const { t } = reader.context;
  const badge = badgeText(count?.unseen ?? 0);
  function switchTo(userId: string): void {
    close();
    setSwitchingTo(userId);
  }
  function seeAll(): void {
    close();
    void navigate(ROUTES.alerts.path);
  }
  return (
    <>
      <Popover open={isOpen} onOpenChange={(opens) => (opens ? open(badge !== undefined) : close())}>
        <PopoverTrigger
          aria-label={badge ? fill(t.alBellLabel, { n: badge }) : t.alTitle}
          render={<Button variant="outline" size="icon-sm" />}
          className={cn(
            state === "offline" && "border-border text-muted-foreground",
            count && count.critical > 0 && "border-destructive text-destructive",
          )}
        >
          <Bell />
          {badge && (
            <span
              aria-hidden
              className="absolute -end-2 -top-2 h-4.5 min-w-4.5 rounded-full bg-primary px-tight text-xs/4.5 text-primary-foreground"
            >
              <Latin>{badge}</Latin>
            </span>
          )}
        </PopoverTrigger>
        {/* The popup takes the focus, not its first button: a second Enter must not mark an alert reviewed. */}
        <PopoverContent
          ref={popup}
          initialFocus={popup}
          align="end"
          sideOffset={8}
          className="w-112 gap-0 overflow-hidden p-0"
        >
          <PopoverHeader className="border-b p-field">
            <PopoverTitle className="font-title">{t.alTitle}</PopoverTitle>
          </PopoverHeader>
          <LiveAlertPanel key={openingNumber} reader={reader} bounded onSwitch={switchTo} onLeave={close} />
          <div className="border-t p-near">
            <Button variant="ghost" size="sm" className="w-full" onClick={seeAll}>
              {t.tlAlSeeAll}
            </Button>
          </div>
        </PopoverContent>
      </Popover>
      {switchingTo && <SwitchStaffDialog preselectedId={switchingTo} onClose={() => setSwitchingTo(undefined)} />}
    </>
  );
}

/** Opens on a click or on the banner's request, and keeps the provider's view loaded while it is open. */
function useBellPopover() {
  const { bellRequest, loadView, closeView, markSeen } = useTillAlerts();
  const [opening, setOpening] = useState({ isOpen: false, number: 0, marksSeen: false });
  const open = (marksSeen: boolean) => setOpening({ isOpen: true, number: opening.number + 1, marksSeen });

  const [handledRequest, setHandledRequest] = useState(bellRequest);
  if (bellRequest !== handledRequest) {
    setHandledRequest(bellRequest);
    open(true);
  }

  useEffect(() => {
    if (!opening.isOpen) return undefined;
    loadView();
    if (opening.marksSeen) markSeen();
    return closeView;
  }, [opening, loadView, closeView, markSeen]);

  return {
    isOpen: opening.isOpen,
    openingNumber: opening.number,
    open,
    close: () => setOpening((last) => ({ ...last, isOpen: false })),
  };
}

function badgeText(unseen: number): string | undefined {
  if (unseen <= 0) return undefined;
  return unseen > MAX_BADGE ? `${MAX_BADGE}+` : String(unseen);
}
