import { ChipGroup } from "#ui/components/ChipGroup.tsx";
import { FilterBar } from "#ui/components/FilterBar.tsx";
import { FilterToggle } from "#ui/components/FilterChips.tsx";
import { FilterSearch } from "#ui/components/FilterSearch.tsx";
import { FilterSelect } from "#ui/components/FilterSelect.tsx";
import { NoticeArea, Screen, ScreenBody, ScreenHeader } from "#ui/components/Screen.tsx";
import { Segmented } from "#ui/components/Segmented.tsx";
import { OldTickets } from "#ui/features/printing/OldTickets.tsx";
import { ChangeTrialDateDialog } from "#ui/features/trials/ChangeTrialDateDialog.tsx";
import { TrialDialog } from "#ui/features/trials/TrialDialog.tsx";
import { useScanBox } from "#ui/hooks/useScanBox.ts";
import { TrialResults } from "#ui/screens/trials/TrialResults.tsx";
import { type TrialsModel, useTrials } from "#ui/screens/trials/useTrials.ts";
import { fill } from "#ui/strings/fill.ts";
import { businessLineLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";

/** The trials that are due today, and those that nobody came to. */
export function TrialsScreen() {
  const t = useStrings();
  const model = useTrials();
  const scan = useScanBox(model.search);
  const { results, boxProps, onKeyDown } = scan;
  const { list, options, filters, filter } = model;
  const hasChips = options.lines.length > 0 || options.states.length > 0 || options.hasRush;
  return (
    <Screen>
      <ScreenHeader title={t.navTrials}>
        <Segmented
          label={t.navTrials}
          value={model.tab}
          onChange={model.setTab}
          options={[
            { value: "today", label: `${t.trialsToday} · ${list?.today.length ?? 0}` },
            { value: "missed", label: `${t.trialsMissed} · ${list?.missed.length ?? 0}` },
          ]}
        />
      </ScreenHeader>
      <NoticeArea>
        <OldTickets />
      </NoticeArea>
      <ScreenBody className="flex flex-col gap-near *:shrink-0" onKeyDown={onKeyDown}>
        <FilterBar
          appliedCount={model.appliedCount}
          onClear={() => model.clearAll()}
          summary={list ? summaryOf(model, t) : ""}
          chips={hasChips && <Chips model={model} />}
        >
          <FilterSearch {...boxProps} placeholder={t.trialsSearch} hint={t.trialsSearchHint} />
          {options.artisans.length > 0 && (
            <FilterSelect
              label={t.designFilterArtisan}
              options={options.artisans}
              value={filters.artisanId}
              onChange={(artisanId) => filter({ artisanId })}
            />
          )}
        </FilterBar>
        <div ref={results} aria-busy={!list}>
          <TrialResults model={model} />
        </div>
      </ScreenBody>
      <OpenDialog
        model={model}
        onClose={() => {
          model.setDialog(undefined);
          scan.readyForNextScan();
        }}
      />
    </Screen>
  );
}

const summaryOf = ({ appliedCount, rows, tabTotal }: TrialsModel, t: Strings): string =>
  appliedCount > 0
    ? fill(t.trialsSummaryShown, { shown: rows.length, total: tabTotal })
    : fill(t.trialsSummaryAll, { n: tabTotal });

function Chips({ model: { options, filters, filter } }: { readonly model: TrialsModel }) {
  const t = useStrings();
  return (
    <>
      {options.lines.length > 0 && (
        <ChipGroup
          label={t.orderBusinessLine}
          all={options.lines}
          labelOf={businessLineLabel}
          value={filters.lines}
          onChange={(lines) => filter({ lines })}
        />
      )}
      {options.states.length > 0 && (
        <ChipGroup
          label={t.trialsFilterState}
          all={options.states}
          labelOf={(state) => (state === "today" ? t.trialsDueToday : t.trialsNotBack)}
          value={filters.states}
          onChange={(states) => filter({ states })}
        />
      )}
      {options.hasRush && (
        <FilterToggle
          group={t.garmentsColumnTier}
          label={t.orderTierRush}
          pressed={filters.rushOnly}
          onPressedChange={(rushOnly) => filter({ rushOnly })}
        />
      )}
    </>
  );
}

function OpenDialog({
  model: { dialog, brand },
  onClose,
}: {
  readonly model: TrialsModel;
  readonly onClose: () => void;
}) {
  if (!dialog || !brand) return null;
  const { garment, order } = dialog.row;
  const Dialog = dialog.kind === "record" ? TrialDialog : ChangeTrialDateDialog;
  return <Dialog key={garment.id} {...{ garment, order, brand, onClose }} />;
}
