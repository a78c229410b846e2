import { matchRoutes } from "react-router";
import { isInventoryEnabled } from "#shared/business/stock/inventory-settings.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { Capability } from "#shared/constants/capabilities.ts";
import { useBrand } from "#ui/hooks/frame.ts";
import { type NavEntry, type AppRoute, ROUTES } from "#ui/routes/route-table.ts";
import { useSession } from "#ui/session/session-value.ts";

export type NavItem = NavEntry & Pick<AppRoute, "path">;

/** The user's capabilities and brand, which decide whether a route is open. */
interface RouteAccess {
  readonly can: (capability: Capability) => boolean;
  /** `undefined` while it loads. */
  readonly brand: Brand | undefined;
}

/** Returns the first capability group of the route that the user lacks, or `undefined` if none. */
export const missingCapabilitiesFor = (
  { needs }: AppRoute,
  can: RouteAccess["can"],
): readonly Capability[] | undefined => needs?.find((anyOf) => !anyOf.some(can));

/** Whether a colleague of this role could stay on the page at `pathname`. */
export function mayStayAt(pathname: string, mayDo: RouteAccess["can"]): boolean {
  const route = matchRoutes(Object.values<AppRoute>(ROUTES), pathname)?.[0]?.route;
  return !route || missingCapabilitiesFor(route, mayDo) === undefined;
}

export const brandHas = (brand: Brand | undefined, what: NonNullable<AppRoute["brandHas"]>): boolean =>
  what === "inventory" ? isInventoryEnabled(brand) : (brand?.enabledBusinessLines.includes(what) ?? false);

/** Whether to offer a link: the route's guards would let the user in. */
export const isOpenTo = (route: AppRoute, { can, brand }: RouteAccess): boolean =>
  (route.brandHas === undefined || brandHas(brand, route.brandHas)) && missingCapabilitiesFor(route, can) === undefined;

/** For links outside the navigation: `isOpenTo(ROUTES.newOrder, access)`. */
export function useRouteAccess(): RouteAccess {
  return { can: useSession().can, brand: useBrand() };
}

const visibleNavItems = (access: RouteAccess): readonly NavItem[] =>
  Object.values<AppRoute>(ROUTES).flatMap((route) =>
    route.entry && isOpenTo(route, access) ? [{ path: route.path, ...route.entry }] : [],
  );

/** The navigation entries for the signed-in user, in order. Empty until the capabilities have loaded. */
export function useNavItems(): readonly NavItem[] {
  const access = useRouteAccess();
  return useSession().authorizationReady ? visibleNavItems(access) : [];
}

/** The entry to highlight and to use as the title: the one with the longest path that is a prefix of `pathname`. */
export const activeNavItem = (pathname: string, items: readonly NavItem[]): NavItem | undefined =>
  items
    .filter(({ path }) => pathname === path || (path !== "/" && pathname.startsWith(`${path}/`)))
    .reduce<NavItem | undefined>(
      (best, item) => (best && best.path.length >= item.path.length ? best : item),
      undefined,
    );
