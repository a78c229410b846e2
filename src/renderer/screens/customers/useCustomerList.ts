import { useState } from "react";
import { phoneKeyIn } from "#shared/business/customers/phone-key.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { type CustomerMatch, customerSearch$, isPhoneLikeTerm } from "#ui/db/customers/search.ts";
import { useBrand } from "#ui/hooks/frame.ts";
import { useTolerantStreamState } from "#ui/hooks/streams.ts";
import { isOpenTo, useVisitor } from "#ui/routes/navigation.ts";
import { ROUTES } from "#ui/routes/route-table.ts";

export interface CustomerListModel {
  /** What stands in the search box. */
  readonly term: string;
  readonly search: (term: string) => void;
  /** Nothing is looked for yet: the box is empty, or holds the plus of a number still to come. */
  readonly isBlank: boolean;
  /** Who fits it; nothing while the till still reads its customers for the first time. */
  readonly found: readonly CustomerMatch[] | undefined;
  readonly failure: unknown;
  /** The digits typed, as they are compared; empty while a name is looked for. */
  readonly typedDigits: string;
  readonly mayRegister: boolean;
}

/** The answer belongs to the very letter that was typed last: there is no pause, and no older answer to throw away. */
export function useCustomerList(): CustomerListModel {
  const { brandId } = useBoot().terminal;
  const country = useBrand()?.countryCode;
  const [term, search] = useState("");
  const read = useTolerantStreamState("customer search", customerSearch$, brandId && { brandId, term: term.trim() });
  return {
    term,
    search,
    isBlank: !/[\p{L}\p{N}]/u.test(term),
    found: read.value,
    failure: read.status === "failed" ? read.error : undefined,
    typedDigits: isPhoneLikeTerm(term) ? phoneKeyIn(country, term) : "",
    mayRegister: isOpenTo(ROUTES.customerNew, useVisitor()),
  };
}
