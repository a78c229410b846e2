import { FilterBar } from "#ui/components/FilterBar.tsx";
import { FilterToggle } from "#ui/components/FilterChips.tsx";
import { FilterDateRange } from "#ui/components/FilterDateRange.tsx";
import { FilterSearch } from "#ui/components/FilterSearch.tsx";
import { Below, Screen, ScreenBody, ScreenHeader } from "#ui/components/Screen.tsx";
import { Segmented } from "#ui/components/Segmented.tsx";
import { LineAndTierChips } from "#ui/features/workshop/LineAndTierChips.tsx";
import { useScanBox } from "#ui/hooks/useScanBox.ts";
import { ArtisansSection } from "#ui/screens/designers/ArtisansSection.tsx";
import { LaneSections } from "#ui/screens/designers/LaneSections.tsx";
import { StationDialogs } from "#ui/screens/designers/StationDialogs.tsx";
import { StationNotices } from "#ui/screens/designers/StationNotices.tsx";
import { type StationModel, useDesignerStation } from "#ui/screens/designers/useDesignerStation.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function DesignScreen() {
  const t = useStrings();
  const model = useDesignerStation();
  const { brand, zone, board, filters, filter } = model;
  const { boxProps, results, onKeyDown, readyForNextScan } = useScanBox(model.search);
  const paths = [
    { value: "cutting", label: t.designPathCutting },
    { value: "hand", label: t.designPathHand },
    { value: "digital", label: t.designPathDigital },
  ] as const;

  return (
    <Screen>
      <ScreenHeader title={t.designTitle}>
        <Segmented
          label={t.designPathLabel}
          value={model.path}
          onChange={model.choosePath}
          options={model.offersCutting ? paths : paths.slice(1)}
        />
      </ScreenHeader>
      <StationNotices notices={model.notices} onDismiss={() => model.notify({})} />
      <ScreenBody className="grid grid-cols-1 content-start gap-field" onKeyDown={onKeyDown}>
        <FilterBar appliedCount={model.appliedCount} onClear={() => model.clearAll()} chips={<Chips model={model} />}>
          <FilterSearch {...boxProps} placeholder={t.designSearchPlaceholder} hint={t.designSearchHint} />
          {brand && (
            <FilterDateRange
              value={filters.dueRange}
              onChange={(dueRange) => filter({ dueRange })}
              calendarSystem={brand.calendarSystem}
              countryCode={brand.countryCode}
              zone={zone}
              label={t.garmentsColumnDue}
            />
          )}
        </FilterBar>
        <div aria-live="polite" aria-busy={!board} className="grid grid-cols-1 gap-field">
          <ArtisansSection model={model} />
          <Below isWaiting={!board}>
            <div ref={results} className="grid grid-cols-1 gap-field">
              <LaneSections model={model} />
            </div>
          </Below>
          {board?.capped && <p className="text-center text-xs text-muted-foreground">{t.designTruncated}</p>}
        </div>
      </ScreenBody>
      <StationDialogs model={model} onDone={readyForNextScan} />
    </Screen>
  );
}

function Chips({ model: { brand, filters, filter } }: { readonly model: StationModel }) {
  const t = useStrings();
  return (
    <>
      <LineAndTierChips brand={brand} chosen={filters} onChange={filter} />
      <FilterToggle
        group={t.shelvesFilterState}
        label={t.shelvesOverdue}
        pressed={filters.overdueOnly}
        onPressedChange={(overdueOnly) => filter({ overdueOnly })}
      />
    </>
  );
}
