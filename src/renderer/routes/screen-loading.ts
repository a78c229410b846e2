import { type ComponentType, createElement, lazy, useState } from "react";
import { type AppRoute, type RouteKey, type RouteParams, ROUTES } from "#ui/routes/route-table.ts";
import { ScreenChunkError } from "#ui/routes/screen-chunk-error.ts";

/** One loader for each built route, in alphabetical order. The compiler keeps this table and the route table in step. */
const SCREENS: ScreenLoaders = {
  customerEdit: async () => (await import("#ui/screens/customers/EditCustomerScreen.tsx")).EditCustomerScreen,
  customerNew: async () => (await import("#ui/screens/customers/NewCustomerScreen.tsx")).NewCustomerScreen,
  customerRecord: async () => (await import("#ui/screens/customers/CustomerRecordScreen.tsx")).CustomerRecordScreen,
  customers: async () => (await import("#ui/screens/customers/CustomersScreen.tsx")).CustomersScreen,
  sync: async () => (await import("#ui/screens/sync/SyncScreen.tsx")).SyncScreen,
};

type Routes = typeof ROUTES;
type ScreenLoaders = {
  // The home screen comes with the shell.
  readonly [Key in Exclude<RouteKey, "home"> as Routes[Key]["isBuilt"] extends true ? Key : never]: () => Promise<
    ComponentType<RouteParams<Routes[Key]["path"]>>
  >;
};
type Loader = () => Promise<ComponentType<Record<string, string>>>;

interface LoadedRoute extends AppRoute {
  readonly key: RouteKey;
  readonly Screen: ReturnType<typeof screen<Record<string, string>>>;
}

/** The routes whose screen is a file of its own, fetched when it is first shown. */
export const LOADED_ROUTES: readonly LoadedRoute[] = (Object.entries(SCREENS) as [RouteKey, Loader][]).map(
  ([key, load]) => ({ ...ROUTES[key], key, Screen: screen(key, load) }),
);

/**
 * Shows a screen at once if its file was fetched before. React's own `lazy` alone would say "loading" even then, and hold
 * back for 300 ms what follows that.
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

/** Fetches every screen at the next idle moment, so that going to one doesn't wait. */
export function prefetchScreens(): void {
  // What cannot be fetched is told when somebody goes there.
  const fetchAll = () => {
    for (const { Screen } of LOADED_ROUTES) Screen.fetch().catch(() => {});
  };
  if (typeof requestIdleCallback === "function") requestIdleCallback(fetchAll, { timeout: 2000 });
  else setTimeout(fetchAll, 500);
}
