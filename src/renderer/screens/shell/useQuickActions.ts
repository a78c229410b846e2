import { useLocation, useNavigate } from "react-router";
import { isOpenTo, useVisitor } from "#ui/routes/navigation.ts";
import { type Place, PLACES } from "#ui/routes/places.ts";
import { useAccountActions } from "#ui/screens/shell/useAccountActions.ts";
import { CTRL_SHORTCUTS, SHORTCUTS } from "#ui/shortcuts/shortcuts.ts";
import type { ShortcutRow } from "#ui/shortcuts/ShortcutsSheet.tsx";
import { useShortcut } from "#ui/shortcuts/use-shortcut.ts";
import { useStrings } from "#ui/strings/language.tsx";

export interface QuickActionsModel {
  /** Absent where it would lead nowhere: on the screen itself, and for whom it isn't open. */
  readonly goToNewOrder: (() => void) | undefined;
  readonly goToShelves: (() => void) | undefined;
  /** The keys that work on the current screen. */
  readonly rows: readonly ShortcutRow[];
}

/** The counter's most frequent moves, with their keys. */
export function useQuickActions(): QuickActionsModel {
  const t = useStrings();
  const { pathname } = useLocation();
  const navigate = useNavigate();
  const visitor = useVisitor();
  const { switchStaff } = useAccountActions();

  const isAt = ({ path }: Place) => pathname === path;
  const wayTo = (place: Place, state?: object) =>
    isOpenTo(place, visitor) && !isAt(place) ? () => void navigate(place.path, { state }) : undefined;
  const goToNewOrder = wayTo(PLACES.newOrder);
  const goToParked = wayTo(PLACES.newOrder, { parked: true });
  const goToShelves = wayTo(PLACES.shelves);
  const goToReturns = wayTo(PLACES.returns);
  useShortcut("newOrder", goToNewOrder ?? ignore, goToNewOrder !== undefined);
  useShortcut("parked", goToParked ?? ignore, goToParked !== undefined);
  useShortcut("shelves", goToShelves ?? ignore, goToShelves !== undefined);
  useShortcut("returns", goToReturns ?? ignore, goToReturns !== undefined);

  const isNewOrder = isAt(PLACES.newOrder);
  const rows: readonly (ShortcutRow | false)[] = [
    goToNewOrder !== undefined && { keys: SHORTCUTS.newOrder.label, what: t.navNewOrder },
    switchStaff && { keys: CTRL_SHORTCUTS.switchStaff.label, what: t.switchOpen },
    goToShelves !== undefined && { keys: SHORTCUTS.shelves.label, what: t.navShelves },
    goToReturns !== undefined && { keys: SHORTCUTS.returns.label, what: t.retNav },
    isOpenTo(PLACES.newOrder, visitor) && { keys: SHORTCUTS.parked.label, what: t.orderParked },
    isNewOrder && { keys: SHORTCUTS.park.label, what: t.orderPark },
    isNewOrder && { keys: SHORTCUTS.finish.label, what: t.orderTake },
    isAt(PLACES.returns) && { keys: SHORTCUTS.finish.label, what: t.shortcutsKeyFinishReturn },
    { keys: SHORTCUTS.shortcuts.label, what: t.shortcutsKeyList },
    { keys: "Ctrl+F", what: t.shortcutsKeyFind },
    { keys: "Esc", what: t.shortcutsKeyEscape },
  ];
  return { goToNewOrder, goToShelves, rows: rows.filter((row) => row !== false) };
}

const ignore = () => {};
