import HandCoins from "lucide-react/icons/hand-coins";
import { useState } from "react";
import type { DesignerPayment } from "#shared/collections/designer-payment/designer-payment.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import { sumMoney } from "#shared/utils/money.ts";
import { cn } from "#ui/components/cn.ts";
import { CollapsibleSection } from "#ui/components/CollapsibleSection.tsx";
import { EmptyNotice } from "#ui/components/Empty.tsx";
import { FilterBar, ROOM_BELOW_FILTERS } from "#ui/components/FilterBar.tsx";
import { FilterChips, FilterToggle } from "#ui/components/FilterChips.tsx";
import { FilterDateRange } from "#ui/components/FilterDateRange.tsx";
import { FilterSelect } from "#ui/components/FilterSelect.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { ScreenLoading } from "#ui/components/Screen.tsx";
import { branchPayouts$, type PayoutEntry } from "#ui/db/pay/payouts.ts";
import type { DayRange } from "#ui/db/workshop/garment-rows.ts";
import { METHOD_ORDER } from "#ui/features/payments/tender-rows.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { PayoutTable } from "#ui/screens/pay/PayoutTable.tsx";
import type { PayDesk } from "#ui/screens/pay/usePayDesk.ts";
import { paymentMethodLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface Filters {
  readonly range: DayRange | undefined;
  readonly methods: readonly string[];
  readonly voidedOnly: boolean;
  readonly person: User | undefined;
}

const NO_FILTERS: Filters = { range: undefined, methods: [], voidedOnly: false, person: undefined };

interface PayoutHistoryProps {
  readonly desk: PayDesk;
  /** Whom the person filter offers. */
  readonly people: readonly User[];
  readonly onVoid: ((payout: DesignerPayment) => void) | undefined;
}

export function PayoutHistory({ desk, people, onVoid }: PayoutHistoryProps) {
  const t = useStrings();
  const { zone } = desk;
  const { brandId, storeId, currencyCode } = desk.context;
  const [isOpen, setOpen] = useState(true);
  const [filters, setFilters] = useState(NO_FILTERS);
  const change = (changes: Partial<Filters>) => setFilters({ ...filters, ...changes });
  const { range, methods, voidedOnly, person } = filters;

  const entries = useStream(branchPayouts$, { brandId, storeId, zone, range })?.filter((entry) =>
    passes(entry, filters),
  );
  const liveAmounts = entries?.filter(({ voided }) => !voided).map(({ payout }) => payout.amount);
  // Somebody who has left is no longer offered once they are settled, but stays chosen here.
  const offered = !person || people.some(({ id }) => id === person.id) ? people : [...people, person];

  const appliedCount = [range, methods.length, voidedOnly, person].filter(Boolean).length;

  const summary = liveAmounts && (
    <>
      {t.payoutsPeriodTotal} · <MoneyText money={sumMoney(liveAmounts, currencyCode)} />
    </>
  );
  const chips = (
    <>
      <FilterChips
        label={t.payoutsColumnMethod}
        options={METHOD_ORDER.map((value) => ({ value, label: paymentMethodLabel(value, t) }))}
        value={methods}
        onChange={(chosen) => change({ methods: chosen })}
      />
      <FilterToggle
        group={t.payoutsFilterStatus}
        label={t.payoutsVoided}
        pressed={voidedOnly}
        onPressedChange={(pressed) => change({ voidedOnly: pressed })}
      />
    </>
  );

  return (
    <CollapsibleSection
      id="payouts-history"
      heading={t.payoutsHistory}
      count={entries?.length}
      summary={summary}
      open={isOpen}
      onToggle={() => setOpen(!isOpen)}
    >
      <div className={cn("flex flex-col gap-field", appliedCount > 0 && ROOM_BELOW_FILTERS)}>
        <FilterBar appliedCount={appliedCount} onClear={() => setFilters(NO_FILTERS)} chips={chips}>
          <FilterDateRange
            label={t.payoutsColumnDate}
            value={range}
            onChange={(chosen) => change({ range: chosen })}
            calendarSystem={desk.brand.calendarSystem}
            countryCode={desk.brand.countryCode}
            zone={zone}
          />
          <FilterSelect
            id="payouts-artisan-filter"
            label={t.staffDialogPerson}
            options={offered.map(({ id, name }) => ({ value: id, label: name }))}
            value={person?.id ?? ""}
            onChange={(chosen) => change({ person: offered.find(({ id }) => id === chosen) })}
          />
        </FilterBar>
        {!entries ? (
          <ScreenLoading />
        ) : entries.length === 0 ? (
          <EmptyNotice icon={HandCoins} title={t.payoutsHistoryNone} hint={t.payoutsHistoryNoneHint} />
        ) : (
          <PayoutTable
            key={JSON.stringify([range, methods, voidedOnly, person?.id])}
            entries={entries}
            desk={desk}
            showsName
            onVoid={onVoid}
          />
        )}
      </div>
    </CollapsibleSection>
  );
}

const passes = ({ payout, voided }: PayoutEntry, { methods, voidedOnly, person }: Filters): boolean =>
  (methods.length === 0 || methods.includes(payout.method)) &&
  (!voidedOnly || voided) &&
  (!person || payout.designerId === person.id);
