import Plus from "lucide-react/icons/plus";
import { type KeyboardEvent, useRef, useState } from "react";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Button } from "#ui/components/Button.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import { focusUnlessCovered } from "#ui/components/focus/modal-focus.tsx";
import { Input } from "#ui/components/Input.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { FloatingResults } from "#ui/components/Popover.tsx";
import { moveThroughRows } from "#ui/components/row-keys.ts";
import {
  SEARCH_HINT_PADDING,
  SEARCH_SHORTCUT,
  SearchShortcutHint,
  useSearchShortcut,
} from "#ui/components/search-shortcut.tsx";
import type { CustomerMatch } from "#ui/db/customers/directory.ts";
import { CUSTOMER_SEARCH_LIMIT, customerSearch$, isPhoneLikeTerm } from "#ui/db/customers/search.ts";
import { CustomerNumber } from "#ui/features/customers/CustomerNumber.tsx";
import { FoundStatus } from "#ui/features/customers/FoundStatus.tsx";
import { QuickRegistration } from "#ui/features/customers/QuickRegistration.tsx";
import { MoneyBadges, TierBadge } from "#ui/features/customers/Standing.tsx";
import { useStandings } from "#ui/features/customers/useStandings.ts";
import { firstFailureText, useTolerantStreamState } from "#ui/hooks/streams.ts";
import { useSession } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";

export const CUSTOMER_BOX_ID = "customer-picker-box";

interface CustomerPickerProps {
  readonly onPick: (customer: CustomerMatch) => void;
  readonly disabled: boolean;
  readonly storeId: string;
  readonly currencyCode: CurrencyCode;
  readonly showEmail?: boolean;
}

/** Finds a customer, or registers one on the spot. */
export function CustomerPicker(props: CustomerPickerProps) {
  const { onPick, disabled, storeId, showEmail = false } = props;
  const t = useStrings();
  const { brandId } = useBoot().terminal;
  const mayRegister = useSession().can("customer.create");
  const [term, setTerm] = useState("");
  const [isRegistering, setRegistering] = useState(false);
  const [isListOpen, setListOpen] = useState(true);
  const frame = useRef<HTMLDivElement>(null);
  const box = useRef<HTMLInputElement>(null);
  const list = useRef<HTMLDivElement>(null);
  useSearchShortcut(box, { passThroughWhenFocused: false });

  // The search runs in memory, so it follows every key without a pause.
  const wanted = term.trim();
  const read = useTolerantStreamState(
    "customer search",
    customerSearch$,
    brandId && wanted && { brandId, term: wanted },
  );
  const found = read.value;
  const readFailure = firstFailureText(read, t);

  function closeList() {
    box.current?.focus();
    setListOpen(false);
  }

  function handleKey(event: KeyboardEvent) {
    moveThroughRows(event, box.current, list.current);
    if (event.key === "Escape") closeList();
    if (event.key !== "Enter" || event.target !== box.current) return;
    event.preventDefault();
    if (read.status === "ready" && read.value.length === 1 && read.value[0]) onPick(read.value[0]);
    else list.current?.querySelector("button")?.focus();
  }

  if (isRegistering) {
    return (
      <QuickRegistration
        searched={wanted}
        storeId={storeId}
        showEmail={showEmail}
        onPick={(customer) => {
          onPick(customer);
          setRegistering(false);
          setTerm("");
        }}
        onClose={() => {
          setRegistering(false);
          requestAnimationFrame(() => focusUnlessCovered(box.current));
        }}
      />
    );
  }

  const isListShown = wanted !== "" && !readFailure && isListOpen;
  const newCustomerButton = (className?: string) =>
    mayRegister && (
      <Button
        variant="outline"
        size="sm"
        className={className}
        disabled={disabled}
        onClick={() => setRegistering(true)}
      >
        <Plus />
        {t.orderNewCustomer}
      </Button>
    );
  return (
    <div
      role="presentation"
      className="grid gap-near"
      onKeyDown={handleKey}
      onBlur={({ currentTarget, relatedTarget }) =>
        setListOpen((isOpen) => isOpen && currentTarget.contains(relatedTarget))
      }
    >
      <div ref={frame} className="relative">
        <Input
          ref={box}
          id={CUSTOMER_BOX_ID}
          type="search"
          dir={term === "" ? undefined : "auto"}
          autoComplete="off"
          aria-label={t.orderCustomerSearch}
          aria-keyshortcuts={SEARCH_SHORTCUT.ariaKeyShortcuts}
          placeholder={t.customerSearchPlaceholder}
          className={term === "" ? SEARCH_HINT_PADDING : undefined}
          disabled={disabled}
          value={term}
          // Nothing else in here opens the list: it hides the button below, which must not go when it gets the focus.
          onFocus={() => setListOpen(true)}
          onChange={(event) => {
            setTerm(event.currentTarget.value);
            setListOpen(true);
          }}
        />
        <SearchShortcutHint visible={term === ""} />
      </div>
      <FoundStatus found={wanted ? found : undefined} />
      <ErrorRegion error={readFailure} />
      {/* Keeps its place under the results. */}
      {newCustomerButton(isListShown ? "invisible" : undefined)}
      {isListShown && (
        <FloatingResults anchor={frame}>
          <div ref={list} className="contents text-xs text-muted-foreground">
            {!found && <p className="p-near">{t.loading}</p>}
            {found?.length === 0 && (
              <div className="flex items-center justify-between gap-near p-near">
                <p>
                  {t.customerSearchNoResults} {!mayRegister && t.customerCreateNoCapability}
                </p>
                {newCustomerButton()}
              </div>
            )}
            {found && found.length > 0 && <FoundCustomers {...props} found={found} />}
            {found?.length === CUSTOMER_SEARCH_LIMIT && (
              <p className="border-t p-near">
                {isPhoneLikeTerm(wanted) ? t.customerSearchTruncated : t.customerSearchTruncatedName}
              </p>
            )}
          </div>
        </FloatingResults>
      )}
    </div>
  );
}

function FoundCustomers(props: CustomerPickerProps & { readonly found: readonly CustomerMatch[] }) {
  const { found, storeId, currencyCode, disabled, onPick } = props;
  const { brandId } = useBoot().terminal;
  const standings = useStandings(
    "a customer's tier and outstanding balance in the order screen's picker",
    found,
    brandId ? { brandId, storeId, currencyCode } : undefined,
  );
  return (
    <ul className="min-h-0 divide-y overflow-y-auto overscroll-contain text-sm text-foreground">
      {found.map((customer) => (
        <li key={customer.id}>
          <button
            type="button"
            disabled={disabled}
            className="grid w-full grid-cols-1 rounded-card px-field py-tight text-start -outline-offset-3 hover:bg-accent"
            onClick={() => onPick(customer)}
          >
            {/* The badges come a moment later. They have their room before, or the next row would move under the hand. */}
            <span className="flex min-w-0 items-center gap-tight">
              <bdi className="truncate font-label">{customer.name}</bdi>
              <TierBadge standing={standings?.get(customer.id)} />
              <span className="ms-auto flex shrink-0">
                <CustomerNumber {...customer} />
              </span>
            </span>
            <span className="flex min-h-5.5 flex-wrap items-center gap-x-near">
              <Latin className="text-xs text-muted-foreground">{customer.phone}</Latin>
              <MoneyBadges standing={standings?.get(customer.id)} />
            </span>
          </button>
        </li>
      ))}
    </ul>
  );
}
