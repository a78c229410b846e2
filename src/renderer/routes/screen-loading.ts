import { type ComponentType, createElement, lazy, useState } from "react";
import { type AppRoute, type RouteKey, type RouteParams, ROUTES } from "#ui/routes/route-table.ts";
import { ScreenChunkError } from "#ui/routes/screen-chunk-error.ts";

/** One loader for each route, in alphabetical order. The compiler keeps this table and the route table in step. */
const SCREEN_IMPORTS: ScreenLoaders = {
  alerts: async () => (await import("#ui/screens/alerts/AlertsScreen.tsx")).AlertsScreen,
  amendOrder: async () => (await import("#ui/screens/amend-order/AmendOrderScreen.tsx")).AmendOrderScreen,
  artisan: async () => (await import("#ui/screens/pay/artisan/ArtisanScreen.tsx")).ArtisanScreen,
  backup: async () => (await import("#ui/screens/backup/BackupScreen.tsx")).BackupScreen,
  customerEdit: async () => (await import("#ui/screens/customers/EditCustomerScreen.tsx")).EditCustomerScreen,
  customerNew: async () => (await import("#ui/screens/customers/NewCustomerScreen.tsx")).NewCustomerScreen,
  customerRecord: async () => (await import("#ui/screens/customers/CustomerRecordScreen.tsx")).CustomerRecordScreen,
  customers: async () => (await import("#ui/screens/customers/CustomersScreen.tsx")).CustomersScreen,
  dayClosing: async () => (await import("#ui/screens/day-closing/DayClosingScreen.tsx")).DayClosingScreen,
  design: async () => (await import("#ui/screens/designers/DesignScreen.tsx")).DesignScreen,
  garments: async () => (await import("#ui/screens/garments/GarmentsScreen.tsx")).GarmentsScreen,
  myPay: async () => (await import("#ui/screens/pay/MyPayScreen.tsx")).MyPayScreen,
  newOrder: async () => (await import("#ui/screens/new-order/NewOrderScreen.tsx")).NewOrderScreen,
  orders: async () => (await import("#ui/screens/orders/OrdersScreen.tsx")).OrdersScreen,
  orderSummary: async () => (await import("#ui/screens/orders/OrderSummaryScreen.tsx")).OrderSummaryScreen,
  payouts: async () => (await import("#ui/screens/pay/payouts/PayoutsScreen.tsx")).PayoutsScreen,
  printTags: async () => (await import("#ui/screens/tags/PrintTagsScreen.tsx")).PrintTagsScreen,
  returns: async () => (await import("#ui/screens/returns/ReturnsScreen.tsx")).ReturnsScreen,
  settings: async () => (await import("#ui/screens/settings/SettingsScreen.tsx")).SettingsScreen,
  shelves: async () => (await import("#ui/screens/shelves/ShelvesScreen.tsx")).ShelvesScreen,
  sync: async () => (await import("#ui/screens/sync/SyncScreen.tsx")).SyncScreen,
  trials: async () => (await import("#ui/screens/trials/TrialsScreen.tsx")).TrialsScreen,
  tappeEditor: async () => (await import("#ui/screens/tappe/editor/TappeEditorScreen.tsx")).TappeEditorScreen,
  tappeLibrary: async () => (await import("#ui/screens/tappe/library/TappeLibraryScreen.tsx")).TappeLibraryScreen,
  tappeList: async () => (await import("#ui/screens/tappe/list/TappeListScreen.tsx")).TappeListScreen,
};

type Routes = typeof ROUTES;
type ScreenLoaders = {
  // The home screen comes with the shell.
  readonly [Key in Exclude<RouteKey, "home">]: () => Promise<ComponentType<RouteParams<Routes[Key]["path"]>>>;
};
type Loader = () => Promise<ComponentType<Record<string, string>>>;

interface LoadedRoute extends AppRoute {
  readonly key: RouteKey;
  readonly Screen: ReturnType<typeof screen<Record<string, string>>>;
}

/** The routes whose screen is a separate chunk, loaded on first use. */
export const LOADED_ROUTES: readonly LoadedRoute[] = (Object.entries(SCREEN_IMPORTS) as [RouteKey, Loader][]).map(
  ([key, load]) => ({ ...ROUTES[key], key, Screen: screen(key, load) }),
);

/** Not in the route table, because it is outside the shell. */
export const ClockScreen = screen(
  "clock",
  async () => (await import("#ui/screens/attendance/ClockScreen.tsx")).ClockScreen,
);

/**
 * Like React's `lazy`, but renders at once when the chunk is already loaded. `lazy` alone would suspend even then, and
 * React delays the reveal by 300 ms.
 */
export function screen<P extends object>(key: string, load: () => Promise<ComponentType<P>>) {
  let fetched: ComponentType<P> | undefined;
  const fetch = async () => {
    try {
      fetched = await load();
      return { default: fetched };
    } catch (error) {
      throw new ScreenChunkError(key, error);
    }
  };
  const Late = lazy(fetch);
  function Screen(props: P) {
    const [Shown] = useState(() => fetched ?? Late);
    return createElement(Shown as ComponentType<P>, props);
  }
  return Object.assign(Screen, { fetch });
}

/** Loads every screen's chunk when the page is next idle, so that navigating never waits. */
export const prefetchScreens = (): void => prefetch(LOADED_ROUTES.map(({ Screen }) => Screen));

export function prefetch(screens: readonly { readonly fetch: () => Promise<unknown> }[]): void {
  // A failure is ignored here; it is reported when the user opens that screen.
  const fetchAll = () => {
    for (const { fetch } of screens) fetch().catch(() => {});
  };
  if (typeof requestIdleCallback === "function") requestIdleCallback(fetchAll, { timeout: 2000 });
  else setTimeout(fetchAll, 500);
}
