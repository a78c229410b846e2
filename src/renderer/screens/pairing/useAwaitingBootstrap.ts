import { combineLatest, map } from "rxjs";
import type { LiveQuery } from "#ui/hooks/live-reads.ts";
import { useTolerantStreamState } from "#ui/hooks/streams.ts";

/**
 * Whether nobody can sign in yet, because no account has arrived from head office. Not known for a moment at the start:
 * a form shown so long would go again under the hands of whoever begins to type.
 */
export function useAwaitingBootstrap(): boolean | undefined {
  const { status, value } = useTolerantStreamState("the bootstrap gate", hasNoAccount$, true);
  return status === "loading" ? undefined : value === true;
}

/**
 * Of anybody: an account of the platform belongs to no brand. The passwords can come before the people, to whom the
 * sign-in would then say that theirs is wrong.
 */
const hasNoAccount$: LiveQuery<true, boolean> = (database) => {
  const any = { selector: { deletedAt: "" }, index: ["deletedAt", "updatedAt"], limit: 1 } as const;
  return combineLatest([database.user_credentials.find(any).$, database.users.find(any).$]).pipe(
    map((collections) => collections.some((documents) => documents.length === 0)),
  );
};
