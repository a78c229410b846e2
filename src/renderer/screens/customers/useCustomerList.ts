import { useState } from "react";
import { phoneKeyIn } from "#shared/business/customers/phone-key.ts";
import type { CustomerStanding } from "#shared/business/customers/standing.ts";
import { digitsOf } from "#shared/utils/phone.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import type { CustomerMatch } from "#ui/db/customers/directory.ts";
import { customerSearch$, isPhoneLikeTerm } from "#ui/db/customers/search.ts";
import { useStandings } from "#ui/features/customers/useStandings.ts";
import { useBrand } from "#ui/hooks/frame.ts";
import { useTolerantStreamState } from "#ui/hooks/streams.ts";
import { isOpenTo, useRouteAccess } from "#ui/routes/navigation.ts";
import { ROUTES } from "#ui/routes/route-table.ts";
import { useSession } from "#ui/session/session-value.ts";

export interface CustomerListModel {
  /** The text in the search box. */
  readonly term: string;
  readonly search: (term: string) => void;
  /** There is nothing to search for yet: the term has no letter or digit. */
  readonly isBlank: boolean;
  /** `undefined` while the customer directory is still loading. */
  readonly found: readonly CustomerMatch[] | undefined;
  /** By the customer's id. They arrive after the rows. */
  readonly standings: ReadonlyMap<string, CustomerStanding> | undefined;
  readonly failure: unknown;
  /** The digits of a phone search. Empty for a name search. */
  readonly typedDigits: string;
  /** The same, as a stored phone number would begin with them. */
  readonly typedKey: string;
  readonly mayRegister: boolean;
}

/** The search runs in memory on every keystroke, so it needs no debounce and has no stale results. */
export function useCustomerList(): CustomerListModel {
  const { brandId } = useBoot().terminal;
  const storeId = useSession().session?.activeStoreId;
  const brand = useBrand();
  const country = brand?.countryCode;
  const [term, search] = useState("");
  const isPhone = isPhoneLikeTerm(term);
  const read = useTolerantStreamState("customer search", customerSearch$, brandId && { brandId, term: term.trim() });
  const standings = useStandings(
    "customer tiers and outstanding balances on the customers directory",
    read.value,
    brand && storeId ? { brandId: brand.id, storeId, currencyCode: brand.currencyCode } : undefined,
  );
  return {
    standings,
    term,
    search,
    isBlank: !/[\p{L}\p{N}]/u.test(term),
    found: read.value,
    failure: read.status === "failed" ? read.error : undefined,
    typedDigits: isPhone ? digitsOf(term) : "",
    typedKey: isPhone ? phoneKeyIn(country, term) : "",
    mayRegister: isOpenTo(ROUTES.customerNew, useRouteAccess()),
  };
}
