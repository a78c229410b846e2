/*
 * Draws the bar from three sources: the route gives the title, the sidebar's state gives the label
 * of its toggle, and the boot data tells whether the development badge shows. The indicators, the
 * store and the quick actions get no props here, so each has to look up its own state, and a new
 * one can be added without passing anything through.
 */
import { useLocation } from "react-router";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { Separator } from "#ui/components/Separator.tsx";
import { SidebarTrigger } from "#ui/components/Sidebar.tsx";
import { useSidebar } from "#ui/components/SidebarFrame.tsx";
import { AlertBell } from "#ui/features/alerts/AlertBell.tsx";
import { PrintFailedIndicator } from "#ui/features/printing/PrintFailedIndicator.tsx";
import { PrintingHaltedIndicator } from "#ui/features/printing/PrintingHaltedIndicator.tsx";
import { UpdateIndicator } from "#ui/features/updates/UpdateIndicator.tsx";
import { activeNavItem, useNavItems } from "#ui/routes/navigation.ts";
import { ActiveStore } from "#ui/screens/shell/ActiveStore.tsx";
import { QuickActions } from "#ui/screens/shell/QuickActions.tsx";
import { SyncIndicator } from "#ui/screens/shell/SyncIndicator.tsx";
import { useStrings } from "#ui/strings/language.tsx";

/** The bar above every screen: the title, the status indicators and the quick actions. */
export function ShellHeader() {
  const t = useStrings();
  const { appInfo } = useBoot();
  // The toggle is named after what a press will do, so a collapsed sidebar gets the label for
  // expanding.
  const { state } = useSidebar();
  // Empty on a screen that matches no navigation item, where the title falls back to the app's
  // name.
  const active = activeNavItem(useLocation().pathname, useNavItems());
  return (
    <header className="flex h-header shrink-0 items-center gap-field bg-card px-group">
      <SidebarTrigger aria-label={state === "collapsed" ? t.navExpand : t.navCollapse} />
      <Separator orientation="vertical" className="my-group" />
      <p className="min-w-0 flex-1 truncate text-muted-foreground">{active ? t[active.label] : t.appName}</p>
      {/* It comes by itself, so it stands where only the title makes room for it. */}
      <PrintFailedIndicator />
      {!appInfo.isPackaged && (
        <Badge variant="warning" aria-label={t.devBuildBadgeLabel}>
          <Latin>{t.devBuildBadge}</Latin>
        </Badge>
      )}
      <PrintingHaltedIndicator />
      <UpdateIndicator />
      <AlertBell />
      <SyncIndicator />
      <ActiveStore />
      <QuickActions />
    </header>
  );
}
