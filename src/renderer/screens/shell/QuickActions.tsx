import FilePlus from "lucide-react/icons/file-plus";
import Keyboard from "lucide-react/icons/keyboard";
import LayoutGrid from "lucide-react/icons/layout-grid";
import Search from "lucide-react/icons/search";
import { type ComponentType, type SVGProps, useState } from "react";
import { flushSync } from "react-dom";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { stopTypeAhead } from "#ui/components/focus/type-ahead.ts";
import { Kbd } from "#ui/components/Kbd.tsx";
import { Separator } from "#ui/components/Separator.tsx";
import { Tooltip, TooltipContent, TooltipTrigger } from "#ui/components/Tooltip.tsx";
import { FinderSlot } from "#ui/screens/shell/FinderSlot.tsx";
import { useQuickActions } from "#ui/screens/shell/useQuickActions.ts";
import { CTRL_SHORTCUTS, type ShortcutId, SHORTCUTS } from "#ui/shortcuts/shortcuts.ts";
import { ShortcutsSheet } from "#ui/shortcuts/ShortcutsSheet.tsx";
import { TINTS } from "#ui/shortcuts/tints.ts";
import { useCtrlShortcut, useShortcut } from "#ui/shortcuts/use-shortcut.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function QuickActions() {
  const t = useStrings();
  const { mayTakeOrders, mayShelve, goToNewOrder, goToShelves, mayFindOrders, rows } = useQuickActions();
  const [isSheetOpen, setSheetOpen] = useState(false);
  const [isFinderOpen, setFinderOpen] = useState(false);
  function openFinder() {
    stopTypeAhead();
    // Rendered before the next key arrives, which may come from a scanner.
    flushSync(() => setFinderOpen(true));
  }
  useShortcut("findOrder", openFinder, mayFindOrders);
  useCtrlShortcut("findOrder", openFinder, mayFindOrders);
  useShortcut("shortcuts", () => setSheetOpen(true));
  return (
    <div className="flex shrink-0 items-center gap-near">
      <Separator orientation="vertical" className="me-tight h-6 self-center!" />
      {mayTakeOrders && (
        <QuickAction id="newOrder" icon={FilePlus} label={t.navNewOrder} tint={TINTS.newOrder} onClick={goToNewOrder} />
      )}
      {mayFindOrders && (
        <QuickAction
          id="findOrder"
          alias={CTRL_SHORTCUTS.findOrder}
          icon={Search}
          label={t.orderFinderTitle}
          tint={TINTS.findOrder}
          onClick={openFinder}
        />
      )}
      {mayShelve && (
        <QuickAction id="shelves" icon={LayoutGrid} label={t.navShelves} tint={TINTS.shelves} onClick={goToShelves} />
      )}
      <QuickAction id="shortcuts" icon={Keyboard} label={t.shortcutsTitle} onClick={() => setSheetOpen(true)} />
      <FinderSlot open={isFinderOpen} onClose={() => setFinderOpen(false)} />
      <ShortcutsSheet open={isSheetOpen} onOpenChange={setSheetOpen} rows={rows} />
    </div>
  );
}

function QuickAction({
  id,
  alias,
  icon: Icon,
  label,
  tint,
  onClick,
}: {
  readonly id: ShortcutId;
  /** A second key that does the same. */
  readonly alias?: { readonly label: string; readonly ariaKeyShortcuts: string };
  readonly icon: ComponentType<SVGProps<SVGSVGElement>>;
  readonly label: string;
  readonly tint?: string;
  /** Absent on the screen that it leads to. The button then only keeps its place, so that the others stay in theirs. */
  readonly onClick: (() => void) | undefined;
}) {
  const { key, label: keyLabel } = SHORTCUTS[id];
  return (
    <Tooltip>
      <TooltipTrigger
        render={
          <Button
            variant="ghost"
            size="icon-sm"
            className={cn(tint, !onClick && "invisible")}
            aria-keyshortcuts={alias ? `${key} ${alias.ariaKeyShortcuts}` : key}
            onClick={onClick}
          />
        }
      >
        <Icon />
        <span className="sr-only">{label}</span>
      </TooltipTrigger>
      <TooltipContent side="bottom">
        {label}
        <Kbd>{keyLabel}</Kbd>
        {alias && <Kbd>{alias.label}</Kbd>}
      </TooltipContent>
    </Tooltip>
  );
}
