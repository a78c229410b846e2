import { canAccessStore } from "#shared/business/access/capability-checks.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { Store } from "#shared/collections/store/store.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import { isDesignerRole, USER_ROLES } from "#shared/constants/roles.ts";

type Person = Pick<User, "role" | "storeIds" | "brandId">;

/** A terminal that is paired with a store serves only that store, whoever signs in. */
const isServableHere = (
  person: Person,
  store: Pick<Store, "id" | "brandId">,
  terminalStoreId: string | undefined,
): boolean =>
  (terminalStoreId === undefined || terminalStoreId === store.id) && canAccessStore(person, store.id, store.brandId);

export const servableStores = (
  person: Person,
  stores: readonly Store[],
  terminalStoreId: string | undefined,
): readonly Store[] => stores.filter((store) => isServableHere(person, store, terminalStoreId));

export const isQuickSwitchEnabled = (brand: Pick<Brand, "quickSwitchEnabled"> | undefined): boolean =>
  brand?.quickSwitchEnabled === true;

/** Only counter staff may take over a till without the current user signing out. */
export const mayTakeOverTill = (person: Person, store: Pick<Store, "id" | "brandId">): boolean =>
  !USER_ROLES[person.role].isPlatformRole &&
  !isDesignerRole(person.role) &&
  canAccessStore(person, store.id, store.brandId);
