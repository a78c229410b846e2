/*
 * Filters the ledger's people by kind, name and whether they are owed, and passes the result to
 * the balance table inside a section that can be closed. The filters and the list of ids already
 * on screen are the state that matters: a change of filter empties that list, and the next render
 * fills it again from the ledger. In between, ledger updates may add rows but don't drop somebody
 * for having been paid. Without a ledger it shows loading, and without rows a notice that depends
 * on the filters.
 */
import SearchX from "lucide-react/icons/search-x";
import Users from "lucide-react/icons/users";
import { useState } from "react";
import { isListed, isOwed, type PayoutLedger } from "#shared/business/pay/payout-ledger.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import { isSalariedStaffRole, type UserRole } from "#shared/constants/roles.ts";
import { foldLettersForMatching, someContain } from "#shared/utils/text-folding.ts";
import { Button } from "#ui/components/Button.tsx";
import { Caption } from "#ui/components/Caption.tsx";
import { CollapsibleSection } from "#ui/components/CollapsibleSection.tsx";
import { EmptyNotice } from "#ui/components/Empty.tsx";
import { FilterToggle } from "#ui/components/FilterChips.tsx";
import { FilterSearch } from "#ui/components/FilterSearch.tsx";
import { ScreenLoading } from "#ui/components/Screen.tsx";
import { Segmented } from "#ui/components/Segmented.tsx";
import { BalanceTable, type BalanceActions } from "#ui/screens/pay/payouts/BalanceTable.tsx";
import { useStrings } from "#ui/strings/language.tsx";

type Kind = "all" | "artisans" | "counter";

/**
 * Both the starting filters and the type that change() accepts. The cast keeps kind from being
 * fixed to "all".
 */
const ALL = { kind: "all" as Kind, term: "", owedOnly: false };

export function Balances({ ledger, ...actions }: BalanceActions & { readonly ledger: PayoutLedger | undefined }) {
  const t = useStrings();
  const [isOpen, setOpen] = useState(true);
  const [{ kind, term, owedOnly }, setFilters] = useState(ALL);
  // Whoever is listed keeps the row until the filters change, or the next person's "Pay" would go from under the hand.
  const [listed, setListed] = useState<readonly string[]>([]);
  // The filters and the kept rows have to change together: if listed stayed, people who don't
  // match the new filters would remain in the table.
  function change(changes: Partial<typeof ALL>) {
    setFilters((current) => ({ ...current, ...changes }));
    setListed([]);
  }

  const needle = foldLettersForMatching(term);
  const matches = ({ role, name }: User) => inKind(role, kind) && someContain([name], needle);
  // A Map keeps the ledger's order and lets a kept id find its current balance, so a row that
  // stays still shows fresh figures.
  const people = new Map(ledger?.balances.map((one) => [one.user.id, one]));
  const found = [...people.values()].filter((one) => matches(one.user) && (owedOnly ? isOwed : isListed)(one));
  // Kept ids come first and newcomers go to the end. With a and b listed and b and c found, the
  // rows are a, b, c, even though a no longer matches.
  const rows = [...new Set([...listed, ...found.map(({ user }) => user.id)])];
  // Setting state while rendering makes React render again at once. It ends there: rows starts
  // with everything in listed, so it is longer only when somebody was added, and the second pass
  // finds equal lengths.
  if (rows.length > listed.length) setListed(rows);
  // An id that has left the ledger yields nothing, so its row goes.
  const balances = rows.flatMap((id) => people.get(id) ?? []);
  // Not narrowed by owedOnly, unlike the people paid elsewhere below.
  const unreadable = ledger?.unreadable.filter(matches) ?? [];
  const paidElsewhere = owedOnly ? [] : (ledger?.paidElsewhere.filter(({ user }) => matches(user)) ?? []);
  const count = balances.length + unreadable.length + paidElsewhere.length;

  // The ledger comes in as an argument because the check for undefined made in the JSX doesn't
  // carry over into this function.
  function emptyPanel(all: PayoutLedger) {
    if (kind === "counter" && !owedOnly && !needle) {
      const action = (
        <Button variant="outline" onClick={() => change({ kind: "all" })}>
          {t.staffShowEveryone}
        </Button>
      );
      return <EmptyNotice icon={Users} title={t.staffCounterEmpty} hint={t.staffCounterEmptyHint} action={action} />;
    }
    return all.balances.some(isListed) || all.paidElsewhere.length > 0 ? (
      <EmptyNotice icon={SearchX} title={t.payoutsNoMatch} hint={t.payoutsNoMatchHint} />
    ) : (
      <EmptyNotice icon={Users} title={t.payoutsNoArtisans} hint={t.payoutsNoArtisansHint} />
    );
  }

  const controls = (
    <>
      <Segmented
        label={t.staffKindLabel}
        value={kind}
        onChange={(chosen) => change({ kind: chosen })}
        options={[
          { value: "all", label: t.staffKindAll },
          { value: "artisans", label: t.staffKindArtisans },
          { value: "counter", label: t.staffKindCounter },
        ]}
      />
      <FilterSearch
        value={term}
        onChange={(text) => change({ term: text })}
        placeholder={t.payoutsSearch}
        shortcut={false}
        className="w-52"
      />
      <FilterToggle
        label={t.payoutsOwedOnly}
        pressed={owedOnly}
        onPressedChange={(pressed) => change({ owedOnly: pressed })}
      />
    </>
  );

  // The controls leave with the closed section, but their values live in this component, so they
  // are back when it opens.
  return (
    <CollapsibleSection
      id="payouts-balances"
      heading={t.payoutsOwedNow}
      count={ledger && count}
      actions={isOpen ? controls : undefined}
      open={isOpen}
      onToggle={() => setOpen(!isOpen)}
    >
      {!ledger ? (
        <ScreenLoading />
      ) : count === 0 ? (
        emptyPanel(ledger)
      ) : (
        <div className="flex flex-col gap-near">
          <Caption>{t.staffSortedNote}</Caption>
          <BalanceTable balances={balances} unreadable={unreadable} paidElsewhere={paidElsewhere} {...actions} />
          <Caption>{t.staffDashNote}</Caption>
        </div>
      )}
    </CollapsibleSection>
  );
}

/**
 * For "artisans" the right side is false, so it keeps the roles that are not salaried; for
 * "counter" it is true and keeps those that are.
 */
const inKind = (role: UserRole, kind: Kind): boolean =>
  kind === "all" || isSalariedStaffRole(role) === (kind === "counter");
