/*
 * Joins the shelves screen together from three hooks: the model supplies the data and filters, the
 * scan box feeds the model's search, and the actions hold the state of notices and dialogs.
 * Pressing a bin in the rack sets `binId` in the filters, from where it returns to the rack as the
 * chosen bin. The picker reports its batches to the same `acts` that the notices read, so what it
 * shelves is confirmed at the top of the screen.
 */
import Package from "lucide-react/icons/package";
import { useEffect } from "react";
import { BusinessLineChips } from "#ui/components/BusinessLineChips.tsx";
import { FilterBar } from "#ui/components/FilterBar.tsx";
import { FilterToggle } from "#ui/components/FilterChips.tsx";
import { FilterSearch } from "#ui/components/FilterSearch.tsx";
import { Screen, ScreenBody, ScreenHeader } from "#ui/components/Screen.tsx";
import { BinPickerDialog } from "#ui/features/shelves/BinPickerDialog.tsx";
import { HandOverDialog } from "#ui/features/shelves/HandOverDialog.tsx";
import { TicketLookupNotice } from "#ui/features/ticket-lookup/TicketLookupNotice.tsx";
import { useScanBox } from "#ui/hooks/useScanBox.ts";
import { Lanes } from "#ui/screens/shelves/Lanes.tsx";
import { Notices } from "#ui/screens/shelves/Notices.tsx";
import { RackSection } from "#ui/screens/shelves/RackSection.tsx";
import { type ShelfActions, useShelfActions } from "#ui/screens/shelves/useShelfActions.ts";
import { type ShelvesModel, useShelves } from "#ui/screens/shelves/useShelves.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** The pickup bins, the garments that wait for one, and those that wait in one for their customer. */
export function ShelvesScreen() {
  const t = useStrings();
  const model = useShelves();
  const scan = useScanBox(model.search);
  // Links the two hooks: the actions can make the box ready for the next scan without holding the
  // box itself.
  const acts = useShelfActions(() => scan.readyForNextScan());
  const { results } = scan;
  const { station, rack, filters, filter } = model;

  // The rack fills the window, so the contents of a chosen bin are brought into view.
  const shownBinId = station?.binId;
  // Follows the bin named in the loaded `station`, not `filters.binId`, which is what a press
  // sets. Clearing the choice leaves no id and nothing scrolls. With `nearest` the window also
  // stays still when the lane is already fully in view.
  useEffect(() => {
    if (shownBinId) results.current?.querySelector("#shelf-lane-on-shelf")?.scrollIntoView({ block: "nearest" });
  }, [shownBinId, results]);

  return (
    <Screen>
      <ScreenHeader title={t.shelvesTitle} />
      <Notices acts={acts} />
      <ScreenBody className="flex flex-col gap-field *:shrink-0" onKeyDown={scan.onKeyDown}>
        <FilterBar appliedCount={model.appliedCount} onClear={() => model.clearAll()} chips={<Chips model={model} />}>
          <FilterSearch {...scan.boxProps} placeholder={t.shelvesSearchPlaceholder} hint={t.shelvesSearchHint} />
        </FilterBar>
        <div aria-live="polite" className="empty:hidden">
          <TicketNotice model={model} />
        </div>
        <RackSection
          rack={rack}
          isSearching={Boolean(station?.term.trim())}
          chosenId={filters.binId}
          onChoose={(binId) => filter({ binId })}
        />
        <div ref={results} aria-live="polite" aria-busy={!station} className="grid grid-cols-1 gap-field">
          <Lanes model={model} acts={acts.rowActions} />
          {station?.capped && <p className="text-center text-xs text-muted-foreground">{t.shelvesTruncated}</p>}
        </div>
      </ScreenBody>
      <Dialogs {...{ model, acts }} />
    </Screen>
  );
}

interface ModelProps {
  readonly model: ShelvesModel;
}

function Chips({ model: { brand, filters, filter } }: ModelProps) {
  const t = useStrings();
  // Until the brand is there the chips get an empty list, while the overdue toggle works without
  // it.
  const lines = brand?.enabledBusinessLines ?? [];
  return (
    <>
      <BusinessLineChips
        lines={lines}
        value={filters.businessLines}
        onChange={(businessLines) => filter({ businessLines })}
      />
      <FilterToggle
        group={t.shelvesFilterState}
        label={t.shelvesOverdue}
        pressed={filters.overdueOnly}
        onPressedChange={(overdueOnly) => filter({ overdueOnly })}
      />
    </>
  );
}

function TicketNotice({ model: { station, hasOtherFilters, clearOthers } }: ModelProps) {
  // Silent while the data loads, and for a search that is not a ticket.
  if (!station || station.ticket.kind === "not_a_ticket") return null;
  // One row in either lane is enough to drop the notice, since the lanes then have something to
  // show. Only a ticket with 0 + 0 rows gets it, along with a way to clear the other filters if
  // some are set.
  if (station.toShelve.length + station.onShelf.length > 0) return null;
  return (
    <TicketLookupNotice
      lookup={station.ticket}
      level="garment"
      icon={Package}
      filtered={hasOtherFilters}
      onClearOtherFilters={clearOthers}
      openTicket={{}}
    />
  );
}

/**
 * The picker needs the rack, so a target picked before the rack has loaded opens the dialog only
 * once it arrives. `onProgress` writes straight to the shelving notice, whereas the finished batch
 * goes through `onShelved`. The hand-over dialog depends on neither the rack nor the picker.
 */
const Dialogs = ({ model: { rack, brand }, acts }: ModelProps & { readonly acts: ShelfActions }) => (
  <>
    {acts.picking && rack && (
      <BinPickerDialog
        {...{ rack, brand }}
        target={acts.picking}
        onClose={acts.closePicker}
        onProgress={acts.setJustShelved}
        onDone={(batch) => acts.onShelved(batch)}
      />
    )}
    {acts.handingOver && (
      <HandOverDialog
        order={acts.handingOver.order}
        garmentId={acts.handingOver.garment.id}
        brand={brand}
        onClose={acts.closeHandOver}
        onHandedOver={() => acts.onHandedOver()}
      />
    )}
  </>
);
