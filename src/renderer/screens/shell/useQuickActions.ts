/*
 * Decides which quick actions the user has on the current screen, binds their shortcuts and lists
 * the keys that work there. Route access and the current path feed `navigatorTo`, whose result
 * serves as the button's handler, as the shortcut's handler and as the sign that a row belongs in
 * the list. So one decision keeps these three in step.
 */
import { useLocation } from "react-router";
import { SEARCH_SHORTCUT } from "#ui/components/search-shortcut.tsx";
import { useOpenPage } from "#ui/routes/leaving.ts";
import { isOpenTo, useRouteAccess } from "#ui/routes/navigation.ts";
import { type AppRoute, ROUTES } from "#ui/routes/route-table.ts";
import { useAccountActions } from "#ui/screens/shell/useAccountActions.ts";
import { CTRL_SHORTCUTS, SHORTCUTS } from "#ui/shortcuts/shortcuts.ts";
import type { ShortcutRow } from "#ui/shortcuts/ShortcutsSheet.tsx";
import { useShortcut } from "#ui/shortcuts/use-shortcut.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface QuickActionsModel {
  readonly mayTakeOrders: boolean;
  readonly mayShelve: boolean;
  /** `undefined` on that screen itself, and for a user who may not open it. */
  readonly goToNewOrder: (() => void) | undefined;
  /**
   * Missing in the same two cases, whereas `mayShelve` stays true on the shelves screen.
   */
  readonly goToShelves: (() => void) | undefined;
  readonly mayFindOrders: boolean;
  /** The keys that work on the current screen. */
  readonly rows: readonly ShortcutRow[];
}

/** The counter's most frequent actions, with their shortcuts. */
export function useQuickActions(): QuickActionsModel {
  const t = useStrings();
  const { pathname } = useLocation();
  const openPage = useOpenPage();
  const access = useRouteAccess();
  const { clock, switchStaff } = useAccountActions();

  const isAt = ({ path }: AppRoute) => pathname === path;
  // Returns the function only where it leads somewhere, so callers test for `undefined` instead of
  // asking about access and path again.
  const navigatorTo = (route: AppRoute, state?: object) =>
    isOpenTo(route, access) && !isAt(route) ? () => openPage(route.path, { state }) : undefined;
  const goToNewOrder = navigatorTo(ROUTES.newOrder);
  // The same screen as for a new order, told by the navigation state to begin with the parked
  // ones.
  const goToParked = navigatorTo(ROUTES.newOrder, { parked: true });
  const goToShelves = navigatorTo(ROUTES.shelves);
  const goToReturns = navigatorTo(ROUTES.returns);
  // The hook has to run at every render, so a missing target is passed as a do-nothing handler
  // with `false` rather than by skipping the call.
  useShortcut("newOrder", goToNewOrder ?? ignore, goToNewOrder !== undefined);
  useShortcut("parked", goToParked ?? ignore, goToParked !== undefined);
  useShortcut("shelves", goToShelves ?? ignore, goToShelves !== undefined);
  useShortcut("returns", goToReturns ?? ignore, goToReturns !== undefined);

  // Access alone, without regard to the current path, so these do not change when the user reaches
  // the screen.
  const mayTakeOrders = isOpenTo(ROUTES.newOrder, access);
  const mayShelve = isOpenTo(ROUTES.shelves, access);
  const mayFindOrders = isOpenTo(ROUTES.orderSummary, access);
  const isNewOrder = isAt(ROUTES.newOrder);
  // Each condition gives either a row or `false`, and the `false` ones are filtered out at the
  // end. The finish key is listed twice with different meanings, but a path cannot be both
  // screens, so at most one of them is left.
  const rows: readonly (ShortcutRow | false)[] = [
    goToNewOrder !== undefined && { keys: SHORTCUTS.newOrder.label, what: t.navNewOrder },
    mayFindOrders && { keys: SHORTCUTS.findOrder.label, what: t.orderFinderTitle },
    mayFindOrders && { keys: CTRL_SHORTCUTS.findOrder.label, what: t.orderFinderTitle },
    clock && { keys: CTRL_SHORTCUTS.clock.label, what: t.clockOpen },
    switchStaff && { keys: CTRL_SHORTCUTS.switchStaff.label, what: t.switchOpen },
    goToShelves !== undefined && { keys: SHORTCUTS.shelves.label, what: t.navShelves },
    goToReturns !== undefined && { keys: SHORTCUTS.returns.label, what: t.retNav },
    mayTakeOrders && { keys: SHORTCUTS.parked.label, what: t.orderParked },
    isNewOrder && { keys: SHORTCUTS.park.label, what: t.orderPark },
    isNewOrder && { keys: SHORTCUTS.finish.label, what: t.orderTake },
    isAt(ROUTES.returns) && { keys: SHORTCUTS.finish.label, what: t.shortcutsKeyFinishReturn },
    { keys: SHORTCUTS.shortcuts.label, what: t.shortcutsKeyList },
    { keys: SEARCH_SHORTCUT.label, what: t.shortcutsKeyFind },
    { keys: "Esc", what: t.shortcutsKeyEscape },
  ];
  return {
    mayTakeOrders,
    mayShelve,
    goToNewOrder,
    goToShelves,
    mayFindOrders,
    rows: rows.filter((row) => row !== false),
  };
}

const ignore = () => {};
