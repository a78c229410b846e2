import { ORDER_DETAIL_STATUSES } from "#shared/constants/garment-statuses.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { ChipGroup } from "#ui/components/ChipGroup.tsx";
import { FilterBar } from "#ui/components/FilterBar.tsx";
import { FilterToggle } from "#ui/components/FilterChips.tsx";
import { FilterDateRange } from "#ui/components/FilterDateRange.tsx";
import { FilterSearch } from "#ui/components/FilterSearch.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { LineAndTierChips } from "#ui/features/workshop/LineAndTierChips.tsx";
import type { useScanBox } from "#ui/hooks/useScanBox.ts";
import {
  backlogChoice,
  DEFAULT_FILTERS,
  isShowingReturned,
  releaseChoice,
  returnedToggle,
  stuckToggle,
} from "#ui/screens/garments/garment-filters.ts";
import type { GarmentsModel } from "#ui/screens/garments/useGarmentsScreen.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { garmentStatusLabel } from "#ui/strings/statuses.ts";
import type { Strings } from "#ui/strings/string-table.ts";

interface Props {
  readonly model: GarmentsModel;
}

export function GarmentFilterBar({ model, boxProps }: Props & Pick<ReturnType<typeof useScanBox>, "boxProps">) {
  const t = useStrings();
  const { brand, zone, choice, filter } = model;
  const dateSettings = brand && { calendarSystem: brand.calendarSystem, countryCode: brand.countryCode, zone };
  return (
    <FilterBar appliedCount={model.appliedCount} onClear={() => model.clearAll()} chips={<Chips model={model} />}>
      <FilterSearch {...boxProps} placeholder={t.garmentsSearchPlaceholder} hint={t.garmentsSearchHint} />
      {dateSettings && (
        <>
          <FilterDateRange
            {...dateSettings}
            label={t.garmentsColumnTaken}
            value={model.takenRange ?? undefined}
            onChange={(range) => filter({ taken: range ?? null })}
          />
          <FilterDateRange
            {...dateSettings}
            label={t.garmentsColumnDue}
            value={choice.due === "overdue" ? undefined : (choice.due ?? undefined)}
            onChange={(range) => filter({ due: range ?? null })}
          />
        </>
      )}
    </FilterBar>
  );
}

const RELEASES = ["held", "released"] as const;
const STATUSES = keysOf(ORDER_DETAIL_STATUSES);
const releaseLabel = (release: "held" | "released", t: Strings) =>
  release === "held" ? t.garmentsHeld : t.garmentsSent;

function Chips({ model }: Props) {
  const t = useStrings();
  const { brand, choice, filter, quarantine, returned, backlog } = model;
  const showsReturned = isShowingReturned(choice);
  // One read counts them all. Chips that were here before it would be pushed aside by those with a count.
  const isCounted = quarantine !== undefined && returned !== undefined;
  return (
    <>
      <ChipGroup
        label={t.garmentsFilterDesign}
        all={RELEASES}
        labelOf={releaseLabel}
        value={choice.release ? [choice.release] : []}
        onChange={(chosen) => filter(releaseChoice(chosen.find((release) => release !== choice.release) ?? null))}
      />
      {choice.due === "overdue" && (
        <FilterToggle
          group={t.garmentsColumnDue}
          label={t.shelvesOverdue}
          pressed
          onPressedChange={() => filter(DEFAULT_FILTERS)}
        />
      )}
      {isCounted && (
        <>
          {(quarantine.ids.length > 0 || choice.stuckOnly) && (
            <FilterToggle
              group={t.garmentsFilterStuck}
              label={<Counted count={quarantine.ids.length} what={t.garmentsStuck} />}
              pressed={choice.stuckOnly}
              onPressedChange={(isOn) => filter(stuckToggle(isOn, choice))}
            />
          )}
          {(returned > 0 || showsReturned) && (
            <FilterToggle
              label={<Counted count={returned} what={t.garmentBackFromArtisan} />}
              pressed={showsReturned}
              onPressedChange={(isOn) => filter(returnedToggle(isOn))}
            />
          )}
          {backlog !== undefined && backlog > 0 && (
            <FilterToggle
              group={t.garmentsColumnTaken}
              label={<Counted count={backlog} what={t.garmentsBacklog} />}
              pressed={false}
              onPressedChange={() => filter(backlogChoice(choice))}
            />
          )}
          <ChipGroup
            label={t.ordersColumnWork}
            all={STATUSES}
            labelOf={garmentStatusLabel}
            value={choice.statuses}
            onChange={(statuses) => filter({ statuses })}
          />
          <LineAndTierChips brand={brand} chosen={choice} onChange={filter} />
        </>
      )}
    </>
  );
}

const Counted = ({ count, what }: { readonly count: number; readonly what: string }) => (
  <span>
    <Latin className="font-title">{formatNumber(count)}</Latin> {what}
  </span>
);
