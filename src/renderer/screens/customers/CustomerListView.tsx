/*
 * Draws the customer search screen from a model the caller supplies, keeping nothing of its own
 * but two element refs. Typed text goes out through `search` and comes back as `term`, while the
 * matches go to `CustomerResults` along with the rest of the model. The refs tie the search box to
 * the rows below it, so that a submit or a key press can act on the results.
 */
import Plus from "lucide-react/icons/plus";
import { useRef } from "react";
import { FilterBar } from "#ui/components/FilterBar.tsx";
import { FilterSearch } from "#ui/components/FilterSearch.tsx";
import { moveThroughRows } from "#ui/components/row-keys.ts";
import { Screen, ScreenBody, ScreenHeader } from "#ui/components/Screen.tsx";
import { FoundStatus } from "#ui/features/customers/FoundStatus.tsx";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { ROUTES } from "#ui/routes/route-table.ts";
import { CustomerResults } from "#ui/screens/customers/CustomerResults.tsx";
import type { CustomerListModel } from "#ui/screens/customers/useCustomerList.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function CustomerListView(props: CustomerListModel) {
  const { term, search, found, mayRegister } = props;
  const t = useStrings();
  const box = useRef<HTMLInputElement>(null);
  const list = useRef<HTMLDivElement>(null);
  // Runs when the search box is submitted. One match is opened by clicking its link, while with
  // three the first row takes focus and the user chooses. During loading there is no link in the
  // list, so the optional calls do nothing.
  const goToResults = () => {
    const first = list.current?.querySelector("a");
    // With nobody found it is the link to register them, which a code scanned here must not open.
    if (found?.length === 1) first?.click();
    else first?.focus();
  };
  return (
    <Screen>
      <ScreenHeader title={t.customersTitle}>
        {mayRegister && (
          <ButtonLink to={ROUTES.customerNew.path} size="sm">
            <Plus />
            {t.addCustomer}
          </ButtonLink>
        )}
      </ScreenHeader>
      {/* The search box stays fixed; only the results scroll. */}
      <ScreenBody
        className="flex flex-col gap-group overflow-hidden"
        onKeyDown={(event) => moveThroughRows(event, box.current, list.current)}
      >
        <FilterBar appliedCount={term.trim() === "" ? 0 : 1} onClear={() => search("")}>
          <FilterSearch
            inputRef={box}
            value={term}
            onChange={search}
            onSubmit={goToResults}
            placeholder={t.customerSearchPlaceholder}
            hint={t.customerSearchHint}
            autoFocus
          />
        </FilterBar>
        <FoundStatus found={props.isBlank ? undefined : found} />
        <div ref={list} className="flex min-h-0 flex-col">
          <CustomerResults {...props} />
        </div>
      </ScreenBody>
    </Screen>
  );
}
