import SearchX from "lucide-react/icons/search-x";
import Users from "lucide-react/icons/users";
import { useState } from "react";
import { isOwed, type PayoutBalance, type PayoutLedger } from "#shared/business/pay/payout-ledger.ts";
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

export function Balances({ ledger, ...actions }: BalanceActions & { readonly ledger: PayoutLedger | undefined }) {
  const t = useStrings();
  const [isOpen, setOpen] = useState(true);
  const [kind, setKind] = useState<Kind>("all");
  const [term, setTerm] = useState("");
  const [owedOnly, setOwedOnly] = useState(false);

  // Whoever is paid keeps the row, or the next person's "Pay" would go from under the hand.
  const [opened, setOpened] = useState(ledger?.balances);
  if (ledger && !opened) setOpened(ledger.balances);
  const rows = new Map(opened?.map(({ user }, row) => [user.id, row]));
  const rowOf = ({ user }: PayoutBalance) => rows.get(user.id) ?? rows.size;
  const isPaidSince = (one: PayoutBalance) => one.paidOut.amount !== (opened?.[rowOf(one)] ?? one).paidOut.amount;

  const needle = foldLettersForMatching(term);
  const matches = ({ role, name }: User) => inKind(role, kind) && someContain([name], needle);
  const balances = (ledger?.balances ?? [])
    .filter((one) => matches(one.user) && (!owedOnly || isOwed(one) || isPaidSince(one)))
    .sort((a, b) => rowOf(a) - rowOf(b));
  const unreadable = ledger?.unreadable.filter(matches) ?? [];
  const paidElsewhere = owedOnly ? [] : (ledger?.paidElsewhere.filter(({ user }) => matches(user)) ?? []);
  const count = balances.length + unreadable.length + paidElsewhere.length;

  function emptyPanel(all: PayoutLedger) {
    if (kind === "counter" && !owedOnly && !needle) {
      const action = (
        <Button variant="outline" onClick={() => setKind("all")}>
          {t.staffShowEveryone}
        </Button>
      );
      return <EmptyNotice icon={Users} title={t.staffCounterEmpty} hint={t.staffCounterEmptyHint} action={action} />;
    }
    return all.balances.length + all.paidElsewhere.length === 0 ? (
      <EmptyNotice icon={Users} title={t.payoutsNoArtisans} hint={t.payoutsNoArtisansHint} />
    ) : (
      <EmptyNotice icon={SearchX} title={t.payoutsNoMatch} hint={t.payoutsNoMatchHint} />
    );
  }

  const controls = (
    <>
      <Segmented
        label={t.staffKindLabel}
        value={kind}
        onChange={setKind}
        options={[
          { value: "all", label: t.staffKindAll },
          { value: "artisans", label: t.staffKindArtisans },
          { value: "counter", label: t.staffKindCounter },
        ]}
      />
      <FilterSearch value={term} onChange={setTerm} placeholder={t.payoutsSearch} shortcut={false} className="w-52" />
      <FilterToggle label={t.payoutsOwedOnly} pressed={owedOnly} onPressedChange={setOwedOnly} />
    </>
  );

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

const inKind = (role: UserRole, kind: Kind): boolean =>
  kind === "all" || isSalariedStaffRole(role) === (kind === "counter");
