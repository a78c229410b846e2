import type { Store } from "#shared/collections/store/store.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import { isDesignerRole, USER_ROLES } from "#shared/constants/roles.ts";
import { canAccessStore } from "#shared/utils/capability-checks.ts";

type Person = Pick<User, "role" | "storeIds" | "brandId">;

/** A terminal that stands in a store serves that store alone, whoever signs in. */
export const isServableHere = (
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

/** Taking over a till without the other person signing out is for the staff of the counter. */
export const mayTakeOverTill = (person: Person, store: Pick<Store, "id" | "brandId">): boolean =>
  !USER_ROLES[person.role].isPlatformRole &&
  !isDesignerRole(person.role) &&
  canAccessStore(person, store.id, store.brandId);
