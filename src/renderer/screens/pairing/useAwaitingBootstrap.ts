import type { UserCredential } from "#shared/collections/user-credential/user-credential.schema.ts";
import type { LiveQuery } from "#ui/hooks/live-reads.ts";
import { useTolerantStreamState } from "#ui/hooks/streams.ts";

/**
 * Whether nobody can sign in yet, because no account has arrived from head office. Not known for a moment at the start:
 * a form shown so long would go again under the hands of whoever begins to type.
 */
export function useAwaitingBootstrap(): boolean | undefined {
  const { status, value } = useTolerantStreamState("the bootstrap gate", anyCredential$, true);
  return status === "loading" ? undefined : value?.length === 0;
}

/** Of anybody: an account of the platform belongs to no brand. */
const anyCredential$: LiveQuery<true, readonly UserCredential[]> = (database) =>
  database.user_credentials.find({ selector: { deletedAt: "" }, index: ["deletedAt", "updatedAt"], limit: 1 }).$;
