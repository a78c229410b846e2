import { combineLatest, map } from "rxjs";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { LanguageCode } from "#shared/constants/languages.ts";
import { hasBrandWideStoreAccess } from "#shared/constants/roles.ts";
import type { LiveQuery } from "#ui/hooks/live-reads.ts";
import { mayTakeOverTill } from "#ui/session/reach.ts";

export type Candidate = Pick<User, "id" | "name" | "role">;

export interface SwitchCandidates {
  readonly storeName: string;
  readonly branch: readonly Candidate[];
  /** Users whose role gives access to every branch. */
  readonly headOffice: readonly Candidate[];
}

/** The users who may take over the till at a branch, sorted by name for the interface language. */
export const switchCandidates$: LiveQuery<
  { readonly brandId: string; readonly storeId: string; readonly language: LanguageCode },
  SwitchCandidates | undefined
> = (database, { brandId, storeId, language }) =>
  combineLatest([
    database.stores.get$(storeId),
    database.users.find({ selector: { deletedAt: "", brandId }, index: ["deletedAt", "brandId", "username"] }).$,
  ]).pipe(
    map(([store, users]) => {
      if (!store) return undefined;
      const people = users
        .filter((user) => user.active && mayTakeOverTill(user, store))
        .map(({ id, name, role }) => ({ id, name, role }))
        .sort((one, other) => one.name.localeCompare(other.name, language));
      return {
        storeName: store.name,
        branch: people.filter(({ role }) => !hasBrandWideStoreAccess(role)),
        headOffice: people.filter(({ role }) => hasBrandWideStoreAccess(role)),
      };
    }),
  );
