import { findStore$ } from "#ui/db/readers.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";
import { useSession } from "#ui/session/session-value.ts";

/** The branch in which the signed-in person works. */
export const useActiveStoreName = (): string | undefined =>
  useTolerantStream("the account menu branch", findStore$, useSession().session?.activeStoreId)?.name;
