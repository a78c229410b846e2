import { isInventoryEnabled } from "#shared/business/stock/inventory-settings.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { Capability } from "#shared/constants/capabilities.ts";
import { useBrand } from "#ui/hooks/frame.ts";
import { type NavEntry, type AppRoute, ROUTES } from "#ui/routes/route-table.ts";
import { useSession } from "#ui/session/session-value.ts";

export type NavItem = NavEntry & Pick<AppRoute, "path">;

/** Who asks for a route. */
export interface Visitor {
  readonly can: (capability: Capability) => boolean;
  /** Nothing while it loads. */
  readonly brand: Brand | undefined;
}

/** Of the first list that the person fails, the capabilities that would have opened the route. */
export const missingFor = ({ needs }: AppRoute, can: Visitor["can"]): readonly Capability[] | undefined =>
  needs?.find((anyOf) => !anyOf.some(can));

export const brandHas = (brand: Brand | undefined, what: NonNullable<AppRoute["brandHas"]>): boolean =>
  what === "inventory" ? isInventoryEnabled(brand) : (brand?.enabledBusinessLines.includes(what) ?? false);

/** Whether a link may lead there: the screen is built, and its guards would let the person in. */
export const isOpenTo = (route: AppRoute, { can, brand }: Visitor): boolean =>
  route.isBuilt &&
  (route.brandHas === undefined || brandHas(brand, route.brandHas)) &&
  missingFor(route, can) === undefined;

/** For links outside the navigation: `isOpenTo(ROUTES.newOrder, visitor)`. */
export function useVisitor(): Visitor {
  return { can: useSession().can, brand: useBrand() };
}

export const visibleNavItems = (visitor: Visitor): readonly NavItem[] =>
  Object.values<AppRoute>(ROUTES).flatMap((route) =>
    route.entry && isOpenTo(route, visitor) ? [{ path: route.path, ...route.entry }] : [],
  );

/** What the signed-in person is offered, in order. Nothing until it is known what they may do. */
export function useNavItems(): readonly NavItem[] {
  const visitor = useVisitor();
  return useSession().authorizationReady ? visibleNavItems(visitor) : [];
}

/** The entry that lights up, and whose label is the title: the longest one that leads to the address or above it. */
export const activeNavItem = (pathname: string, items: readonly NavItem[]): NavItem | undefined =>
  items
    .filter(({ path }) => pathname === path || (path !== "/" && pathname.startsWith(`${path}/`)))
    .reduce<NavItem | undefined>(
      (best, item) => (best && best.path.length >= item.path.length ? best : item),
      undefined,
    );
