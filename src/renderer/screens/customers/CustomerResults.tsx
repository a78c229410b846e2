/*
 * Draws what a customer search has come to: an error, an invitation to type, a loading line, an
 * empty result or a list of links. `CustomerResults` tests these cases in turn and returns at the
 * first that holds, so their order is part of the behaviour. For a list, each match goes to
 * `CustomerRow` together with the typed digits to mark in its phone number and its standing, if
 * known.
 */
import ChevronRight from "lucide-react/icons/chevron-right";
import Plus from "lucide-react/icons/plus";
import UserRoundSearch from "lucide-react/icons/user-round-search";
import UserRoundX from "lucide-react/icons/user-round-x";
import { Link } from "react-router";
import type { CustomerStanding } from "#shared/business/customers/standing.ts";
import { Empty, EmptyContent, EmptyDescription, EmptyHeader, EmptyTitle } from "#ui/components/Empty.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import type { CustomerMatch } from "#ui/db/customers/directory.ts";
import { CUSTOMER_SEARCH_LIMIT } from "#ui/db/customers/search.ts";
import { CustomerNumber } from "#ui/features/customers/CustomerNumber.tsx";
import { CustomerStandingBadges } from "#ui/features/customers/Standing.tsx";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { PhoneMatch } from "#ui/screens/customers/PhoneMatch.tsx";
import type { CustomerListModel } from "#ui/screens/customers/useCustomerList.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function CustomerResults({
  term,
  isBlank,
  found,
  standings,
  failure,
  typedDigits,
  typedKey,
  mayRegister,
}: CustomerListModel) {
  const t = useStrings();
  // A failure comes first, since with no `found` beside it the screen would otherwise say it is
  // loading and never explain itself.
  if (failure !== undefined) return <ErrorRegion error={errorText(renderError(failure, t))} />;
  // Tested before `found`, so an empty box shows the invitation whether or not results from an
  // earlier search remain.
  if (isBlank) {
    return (
      <Empty>
        <EmptyHeader>
          <UserRoundSearch />
          <EmptyDescription>{t.customerSearchEmpty}</EmptyDescription>
        </EmptyHeader>
      </Empty>
    );
  }
  // Only `undefined` counts as loading here: an empty array is truthy and passes on to the next
  // case.
  if (!found) {
    return (
      <p role="status" className="late text-muted-foreground">
        {t.loading}
      </p>
    );
  }
  // The trimmed search text travels in the link's navigation state, so the screen for a new
  // customer can receive what was typed. Without the right to register, an explanation takes the
  // place of the link.
  if (found.length === 0) {
    return (
      <Empty>
        <EmptyHeader>
          <UserRoundX />
          <EmptyTitle>{t.customerSearchNoResults}</EmptyTitle>
          {!mayRegister && <EmptyDescription>{t.customerCreateNoCapability}</EmptyDescription>}
        </EmptyHeader>
        {mayRegister && (
          <EmptyContent>
            <ButtonLink variant="outline" to={ROUTES.customerNew.path} state={{ searched: term.trim() }}>
              <Plus />
              {t.addCustomer}
            </ButtonLink>
          </EmptyContent>
        )}
      </Empty>
    );
  }
  // The standings may arrive after the matches, so rows are drawn without them at first. A list
  // that fills the limit is treated as cut off, because its length alone cannot tell whether more
  // matched. The advice under it depends on whether digits were typed.
  return (
    <>
      <ul className="min-h-0 overflow-y-auto rounded-card border bg-card p-tight">
        {found.map((customer) => (
          <CustomerRow
            key={customer.id}
            {...customer}
            typedDigits={typedDigits}
            typedKey={typedKey}
            standing={standings?.get(customer.id)}
          />
        ))}
      </ul>
      {found.length >= CUSTOMER_SEARCH_LIMIT && (
        <p className="pt-field text-center text-xs text-muted-foreground">
          {typedDigits === "" ? t.customerSearchTruncatedName : t.customerSearchTruncated}
        </p>
      )}
    </>
  );
}

/**
 * Taking the two typed fields from the list model keeps their types in step with it.
 */
interface CustomerRowProps extends CustomerMatch, Pick<CustomerListModel, "typedDigits" | "typedKey"> {
  readonly standing: CustomerStanding | undefined;
}

/**
 * The fields not named here collect in `number` and go to `CustomerNumber`; naming another one
 * takes it away from there.
 */
const CustomerRow = ({ id, name, phone, typedDigits, typedKey, standing, ...number }: CustomerRowProps) => (
  <li className="not-first:border-t">
    <Link
      to={pathTo(ROUTES.customerRecord, { customerId: id })}
      className="flex min-h-row items-center gap-group rounded-control px-field py-near hover:bg-accent focus-visible:bg-selected focus-visible:-outline-offset-3"
    >
      <span className="grid min-w-0 flex-1">
        <span className="flex min-w-0 items-center gap-near">
          <bdi className="truncate font-title">{name}</bdi>
          <CustomerStandingBadges standing={standing} />
        </span>
        <span className="text-muted-foreground">
          <PhoneMatch phone={phone} typedDigits={typedDigits} typedKey={typedKey} />
        </span>
      </span>
      <CustomerNumber {...number} />
      <ChevronRight className="mirrored size-4 shrink-0 text-muted-foreground" />
    </Link>
  </li>
);
