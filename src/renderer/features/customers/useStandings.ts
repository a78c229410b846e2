import { useEffect, useState } from "react";
import type { CustomerStanding } from "#shared/business/customers/standing.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { SEARCH_DEBOUNCE_MS } from "#ui/constants/search.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import type { CustomerMatch } from "#ui/db/customers/directory.ts";
import { customerStanding$ } from "#ui/db/customers/standing.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";

/**
 * The standings of the customers that a search found, by the customer's id. `what` names the read in the log. They need
 * all orders of these customers, so they are read once the typing pauses.
 */
export function useStandings(
  what: string,
  found: readonly CustomerMatch[] | undefined,
  branch: (Branch & { readonly currencyCode: CurrencyCode }) | undefined,
): ReadonlyMap<string, CustomerStanding> | undefined {
  const [customerIds, setCustomerIds] = useState<readonly string[]>();
  useEffect(() => {
    const timer = setTimeout(() => setCustomerIds(found?.map(({ id }) => id).sort()), SEARCH_DEBOUNCE_MS);
    return () => clearTimeout(timer);
  }, [found]);
  return useTolerantStream(what, customerStanding$, branch && customerIds && { ...branch, customerIds });
}
