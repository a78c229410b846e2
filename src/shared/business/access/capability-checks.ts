import { type Capability, ROLE_CAPABILITIES } from "#shared/constants/capabilities.ts";
import { hasBrandWideStoreAccess, isConfigurableRole, USER_ROLES, type UserRole } from "#shared/constants/roles.ts";

/** A brand's choice of what a role may do, in one store or, without `storeId`, in all of them. */
interface RoleConfig {
  readonly role: UserRole;
  readonly storeId?: string;
  readonly capabilities: readonly Capability[];
  readonly deletedAt: string;
}

/**
 * What a role may do: the store's choice, else the brand's, else the default. Each replaces the next and is never merged
 * with it, so an empty list grants nothing.
 */
export function capabilitiesFor(
  role: UserRole,
  storeId: string | undefined,
  configs: readonly RoleConfig[],
): readonly Capability[] {
  const own = isConfigurableRole(role)
    ? configs.filter((config) => config.role === role && config.deletedAt === "")
    : [];
  const chosen =
    (storeId === undefined ? undefined : own.find((config) => config.storeId === storeId)) ??
    own.find((config) => config.storeId === undefined);
  return chosen?.capabilities ?? ROLE_CAPABILITIES[role];
}

export const can = (
  user: { readonly role: UserRole; readonly active: boolean },
  capability: Capability,
  { storeId, configs }: { readonly storeId?: string; readonly configs: readonly RoleConfig[] },
): boolean => user.active && capabilitiesFor(user.role, storeId, configs).includes(capability);

interface StoreUser {
  readonly role: UserRole;
  readonly storeIds: readonly string[];
  readonly brandId?: string;
}

/** Whether the person may work in the store. Administrators reach all stores of their brand, whatever their list says. */
export function canAccessStore(user: StoreUser, storeId: string, brandId: string): boolean {
  if (!hasBrandWideStoreAccess(user.role)) return user.storeIds.includes(storeId);
  return USER_ROLES[user.role].isPlatformRole || user.brandId === undefined || user.brandId === brandId;
}

/** Whether the person may do it in that store: they work there and hold the capability there. */
export const canInStore = (
  user: StoreUser & { readonly active: boolean },
  capability: Capability,
  store: { readonly id: string; readonly brandId: string },
  configs: readonly RoleConfig[],
): boolean => canAccessStore(user, store.id, store.brandId) && can(user, capability, { storeId: store.id, configs });
