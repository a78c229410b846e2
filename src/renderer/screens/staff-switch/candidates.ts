/*
 * Watches a store and the users of its brand, and derives from both who may take over the till
 * there. A new result follows whenever either of the two changes, so an open list stays current.
 * The people are split by role into two groups, and nobody is in both.
 */
import { combineLatest, map } from "rxjs";
import type { User } from "#shared/collections/user/user.schema.ts";
import { hasBrandWideStoreAccess } from "#shared/constants/roles.ts";
import type { LiveQuery } from "#ui/hooks/live-reads.ts";
import { mayTakeOverTill } from "#ui/session/reach.ts";

export type Candidate = Pick<User, "id" | "name" | "role">;

export interface SwitchCandidates {
  readonly storeName: string;
  readonly branch: readonly Candidate[];
  /** Those whom the role alone opens every branch. */
  readonly headOffice: readonly Candidate[];
}

/** Who may take over the till at a branch, by name. */
export const switchCandidates$: LiveQuery<
  { readonly brandId: string; readonly storeId: string },
  SwitchCandidates | undefined
> = (database, { brandId, storeId }) =>
  combineLatest([
    database.stores.get$(storeId),
    database.users.find({ selector: { deletedAt: "", brandId }, index: ["deletedAt", "brandId", "username"] }).$,
  ]).pipe(
    map(([store, users]) => {
      // An unknown store gives `undefined`, which differs from a store with two empty groups.
      if (!store) return undefined;
      // `filter` has already made a new array, so sorting in place leaves the query's own result
      // untouched.
      const people = users
        .filter((user) => user.active && mayTakeOverTill(user, store))
        .map(({ id, name, role }) => ({ id, name, role }))
        .sort((one, other) => one.name.localeCompare(other.name));
      return {
        storeName: store.name,
        branch: people.filter(({ role }) => !hasBrandWideStoreAccess(role)),
        headOffice: people.filter(({ role }) => hasBrandWideStoreAccess(role)),
      };
    }),
  );
