/*
 * Shows one artisan's work in a period: filters on top, then figures, then the table of spells.
 * The filter state lives in the record, not here, so a change of dates or outcomes goes up through
 * its setters and comes back as a new range and a new filtered list. The figures and the table
 * read that same list and so agree with each other. Corrections and their dialogs go through the
 * writes object, whose error is shown above the table while no dialog is open.
 */
import Scissors from "lucide-react/icons/scissors";
import SearchX from "lucide-react/icons/search-x";
import { CLOSING_ASSIGNMENT_OUTCOMES } from "#shared/constants/catalogue.ts";
import { Caption } from "#ui/components/Caption.tsx";
import { EmptyNotice } from "#ui/components/Empty.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import { Fact } from "#ui/components/Fact.tsx";
import { FilterBar } from "#ui/components/FilterBar.tsx";
import { FilterChips } from "#ui/components/FilterChips.tsx";
import { FilterDateRange } from "#ui/components/FilterDateRange.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { ScreenLoading } from "#ui/components/Screen.tsx";
import { SpellTable } from "#ui/screens/pay/artisan/SpellTable.tsx";
import type { ArtisanRecord } from "#ui/screens/pay/artisan/useArtisanRecord.ts";
import type { ArtisanWrites } from "#ui/screens/pay/artisan/useArtisanWrites.ts";
import { Amount, Count, Tiles } from "#ui/screens/pay/pieces.tsx";
import type { PayDesk } from "#ui/screens/pay/usePayDesk.ts";
import { designerOutcomeLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { dayText } from "#ui/utils/brand-dates.ts";

interface WorkHistoryProps {
  readonly desk: PayDesk;
  readonly record: ArtisanRecord;
  readonly writes: ArtisanWrites;
}

export function WorkHistory(props: WorkHistoryProps) {
  const t = useStrings();
  const { brand, zone } = props.desk;
  const { record } = props;
  // The spells are already filtered by outcome, so the tiles follow the chips: with one outcome
  // other than "completed" chosen, the finished count is 0. They are undefined while loading and
  // when the read was capped, hence the optional chaining in both counts.
  const { range, outcomes, spells, isPerGarment } = record;

  // Clearing the range sets it to undefined instead of to today's default dates, so the record
  // goes on working out its default period from the current day.
  function clearFilters() {
    record.setChosenRange(undefined);
    record.setOutcomes([]);
  }

  // The applied count is per filter, not per chip: a chosen range with three outcomes gives 2, and
  // three outcomes alone give 1. An empty outcome list has length 0 and is dropped by the Boolean
  // filter.
  return (
    <>
      <FilterBar appliedCount={[record.chosenRange, outcomes.length].filter(Boolean).length} onClear={clearFilters}>
        <div className="self-center">
          <FilterDateRange
            label={t.designArtisanHistory}
            value={range}
            onChange={record.setChosenRange}
            calendarSystem={brand.calendarSystem}
            countryCode={brand.countryCode}
            zone={zone}
          />
        </div>
        <FilterChips
          label={t.designColumnOutcome}
          options={CLOSING_ASSIGNMENT_OUTCOMES.map((value) => ({ value, label: designerOutcomeLabel(value, t) }))}
          value={outcomes}
          onChange={record.setOutcomes}
        />
      </FilterBar>
      <div className="flex flex-col gap-near">
        <Tiles busy={record.isLoading}>
          <Fact
            label={t.designFinished}
            value={<Count value={spells?.filter(({ outcome }) => outcome === "completed").length} />}
          />
          {isPerGarment && <Fact label={t.designEarned} value={<Amount money={record.earned} />} />}
          <Fact label={t.designArtisanHistory} value={<Count value={spells?.length} />} />
        </Tiles>
        <Caption>
          <Latin>{dayText(range.from, brand)}</Latin> – <Latin>{dayText(range.to, brand)}</Latin> ·{" "}
          {t.designArtisanBranchOnly}
        </Caption>
        {record.artisan && !isPerGarment && !record.salaryTerms && <Caption>{t.designNoCommission}</Caption>}
      </div>
      <section data-slot="spells" className="flex min-h-52 flex-col gap-field rounded-card border bg-card p-group">
        <SpellList {...props} />
      </section>
    </>
  );
}

function SpellList({ desk, record, writes }: WorkHistoryProps) {
  const t = useStrings();
  const { spells, outcomes, chosenRange } = record;
  // This check has to come before the next one. The spells are undefined both while loading and
  // when there are too many, so the other order would report too much work during every load.
  if (record.isLoading) return <ScreenLoading />;
  if (!spells) return <EmptyNotice title={t.designArtisanTooMany} />;
  if (spells.length === 0) {
    // An empty list has two meanings. Without chosen outcomes the period itself holds no work;
    // with some chosen, the filter may have hidden it, so the notice speaks of no match.
    return outcomes.length === 0 ? (
      <EmptyNotice icon={Scissors} title={t.designArtisanNothing} hint={t.designArtisanNothingHint} />
    ) : (
      <EmptyNotice icon={SearchX} title={t.designArtisanNoMatch} hint={t.designArtisanNoMatchHint} />
    );
  }
  // The key makes React mount a new table whenever the chosen range or the outcomes change, which
  // drops state such as how many rows were unfolded. The values are serialised because a fresh
  // array would never equal the previous key.
  return (
    <>
      {/* An open dialog shows its own failure. The button that failed may be far down the table. */}
      <div className="sticky -top-group z-20 has-[>:empty]:hidden">
        <ErrorRegion error={writes.dialog ? undefined : writes.dialogProps.error} />
      </div>
      <SpellTable
        key={JSON.stringify([chosenRange, outcomes])}
        spells={spells}
        desk={desk}
        record={record}
        writes={writes}
      />
    </>
  );
}
