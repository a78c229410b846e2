/*
 * Shows the branch's past closes in a collapsible section, with filters above the list. The chosen
 * period is part of the stream's input, while filterHistory narrows the rows that have arrived and
 * also yields the people to choose from, the number of applied filters and a key for the list.
 * Filters and the open state live here, so they survive a reload of the rows. Opening a day is
 * left to the parent through onOpenDay.
 */
import CalendarCheck from "lucide-react/icons/calendar-check";
import { useState } from "react";
import { VARIANCE_DIRECTIONS } from "#shared/business/day-closing/closing-figures.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import { cn } from "#ui/components/cn.ts";
import { CollapsibleSection } from "#ui/components/CollapsibleSection.tsx";
import { EmptyNotice } from "#ui/components/Empty.tsx";
import { FilterBar, ROOM_BELOW_FILTERS } from "#ui/components/FilterBar.tsx";
import { FilterChips, FilterToggle } from "#ui/components/FilterChips.tsx";
import { FilterDateRange } from "#ui/components/FilterDateRange.tsx";
import { FilterSelect } from "#ui/components/FilterSelect.tsx";
import { ScreenLoading } from "#ui/components/Screen.tsx";
import { closingHistory$, type ClosingScope, DAY_CLOSING_HISTORY_CEILING } from "#ui/db/day-closing/reads.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { DIRECTION_LABELS } from "#ui/screens/day-closing/Figures.tsx";
import { filterHistory, type HistoryFilters, NO_FILTERS } from "#ui/screens/day-closing/history-filters.ts";
import { HistoryRows } from "#ui/screens/day-closing/HistoryRows.tsx";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { BrandDateSettings } from "#ui/utils/brand-dates.ts";

interface ClosingHistoryProps {
  readonly scope: ClosingScope;
  readonly brand: BrandDateSettings;
  readonly onOpenDay: (day: BusinessDate) => void;
}

export function ClosingHistory({ scope, brand, onOpenDay }: ClosingHistoryProps) {
  const t = useStrings();
  const { brandId, storeId, zone, currencyCode } = scope;
  const [isOpen, setOpen] = useState(true);
  // NO_FILTERS is both the starting value and what clearing goes back to, so it must never be
  // changed in place; change() builds a new object instead.
  const [filters, setFilters] = useState(NO_FILTERS);
  // A new period changes the stream's input. The other filters are not in it, so they work on rows
  // that are already here.
  const history = useStream(closingHistory$, { brandId, storeId, range: filters.range });
  // Before the first result an empty list goes in, so rows.length is 0 while loading too. That is
  // why the markup tests history before it tests for no rows, and why the heading gets no count
  // until history is there. A new listKey remounts HistoryRows, which puts it back to its first
  // page.
  const { rows, closers, appliedCount, listKey } = filterHistory(history?.rows ?? [], filters, currencyCode);
  // Merges into the filters of the current render, so fields that change together belong in one
  // call: a second call in the same event would start from the old filters and drop the first. A
  // closedBy of undefined lifts that filter, which is what find() gives when the chosen id matches
  // nobody.
  const change = (changes: Partial<HistoryFilters>) => setFilters({ ...filters, ...changes });

  return (
    <CollapsibleSection
      id="closing-history"
      heading={t.dayClosingHistory}
      count={history && rows.length}
      open={isOpen}
      onToggle={() => setOpen(!isOpen)}
    >
      <div className={cn("flex flex-col gap-field", appliedCount > 0 && ROOM_BELOW_FILTERS)}>
        <FilterBar
          appliedCount={appliedCount}
          onClear={() => setFilters(NO_FILTERS)}
          chips={
            <>
              <FilterChips
                label={t.dayClosingFilterOutcome}
                options={VARIANCE_DIRECTIONS.map((value) => ({ value, label: t[DIRECTION_LABELS[value]] }))}
                value={filters.outcomes}
                onChange={(outcomes) => change({ outcomes })}
              />
              <FilterToggle
                group={t.dayClosingFilterCorrection}
                label={t.dayClosingAmendedBadge}
                pressed={filters.correctedOnly}
                onPressedChange={(correctedOnly) => change({ correctedOnly })}
              />
            </>
          }
        >
          <FilterDateRange
            label={t.dayClosingHistoryPeriod}
            value={filters.range}
            onChange={(range) => change({ range })}
            calendarSystem={brand.calendarSystem}
            countryCode={brand.countryCode}
            zone={zone}
          />
          {closers.length > 0 && (
            <FilterSelect
              label={t.dayClosingFiledBy}
              options={closers.map(({ id, name }) => ({ value: id, label: name }))}
              value={filters.closedBy?.id ?? ""}
              onChange={(chosen) => change({ closedBy: closers.find(({ id }) => id === chosen) })}
            />
          )}
        </FilterBar>
        {!history ? (
          <ScreenLoading />
        ) : rows.length === 0 ? (
          <NoCloses isFiltered={appliedCount > 0} />
        ) : (
          <HistoryRows
            key={listKey}
            rows={rows}
            refusedCorrectionIds={history.refusedCorrectionIds}
            scope={scope}
            brand={brand}
            onOpenDay={onOpenDay}
          />
        )}
        {history?.atCeiling && (
          <p className="text-xs text-muted-foreground">
            {fill(t.dayClosingHistoryCapped, { count: DAY_CLOSING_HISTORY_CEILING })}
          </p>
        )}
      </div>
    </CollapsibleSection>
  );
}

/**
 * An empty list has two meanings: with filters applied nothing matched, without them there is
 * nothing to list. The caller decides by appliedCount, since the rows alone cannot tell.
 */
function NoCloses({ isFiltered }: { readonly isFiltered: boolean }) {
  const t = useStrings();
  return (
    <EmptyNotice
      icon={CalendarCheck}
      title={isFiltered ? t.dayClosingHistoryNoMatch : t.dayClosingHistoryNone}
      hint={isFiltered ? t.dayClosingHistoryNoMatchHint : t.dayClosingHistoryNoneHint}
    />
  );
}
