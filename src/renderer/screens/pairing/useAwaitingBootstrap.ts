import { combineLatest, map } from "rxjs";
import type { LiveQuery } from "#ui/hooks/live-reads.ts";
import { useTolerantStreamState } from "#ui/hooks/streams.ts";

/**
 * True while no account has arrived from head office. `undefined` until the first read: a form shown meanwhile might
 * disappear while somebody types.
 */
export function useAwaitingBootstrap(): boolean | undefined {
  const { status, value } = useTolerantStreamState("the bootstrap gate", hasNoAccount$, true);
  return status === "loading" ? undefined : value === true;
}

/**
 * Not limited to the brand, because a platform account has none. Both collections are needed: with credentials but no
 * users, a correct password would be called wrong.
 */
const hasNoAccount$: LiveQuery<true, boolean> = (database) => {
  const any = { selector: { deletedAt: "" }, index: ["deletedAt", "updatedAt"], limit: 1 } as const;
  return combineLatest([database.user_credentials.find(any).$, database.users.find(any).$]).pipe(
    map((collections) => collections.some((documents) => documents.length === 0)),
  );
};
