/*
 * Draws the rack of bins as a foldable section and reports which bin is pressed. The board chooses
 * between an empty notice and the bins themselves, which appear in a table laid out by row and
 * column, in a list for those outside it, or in both. The chosen bin is not stored here: its id
 * comes in as a prop and a press goes out through `onChoose`, while folding and transposing are
 * local state. Table and list share one box component, and the legend takes its colours from the
 * same record as the boxes.
 */
import FlipHorizontal2 from "lucide-react/icons/flip-horizontal-2";
import LayoutGrid from "lucide-react/icons/layout-grid";
import { useState } from "react";
import type { BinCell, RackCell, ShelfRack } from "#shared/business/workshop/rack.ts";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { CollapsibleSection } from "#ui/components/CollapsibleSection.tsx";
import { EmptyNotice } from "#ui/components/Empty.tsx";
import { moveThroughGrid } from "#ui/components/grid-keys.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface BinChoice {
  readonly chosenId: string | undefined;
  /** Called with `undefined` when the chosen bin is pressed again. */
  readonly onChoose: (binId: string | undefined) => void;
}

interface RackSectionProps extends BinChoice {
  /**
   * Undefined while the rack loads: the section then has no summary and no transpose button, and
   * its body shows the loading text.
   */
  readonly rack: ShelfRack | undefined;
  /** The rack is then folded at first, because it would push what was found out of the window. */
  readonly isSearching: boolean;
}

export function RackSection({ rack, isSearching, ...choice }: RackSectionProps) {
  const t = useStrings();
  // Two states keep the folds apart: opening the rack during a search does not change how it
  // stands after the search, and the reverse. Both hooks run on every render and only the pair in
  // use is picked afterwards, so the order of hooks stays fixed.
  const whileSearching = useState(false);
  const otherwise = useState(true);
  const [isOpen, setOpen] = isSearching ? whileSearching : otherwise;
  // Held at this level because the button in the section's head changes it and the board reads it.
  const [isTransposed, setTransposed] = useState(false);
  return (
    <CollapsibleSection
      id="shelf-rack"
      heading={t.shelvesRackTitle}
      summary={
        rack && (
          <>
            <Latin>{rack.occupiedBins}</Latin> {t.shelvesRackBinsOccupied} · <Latin>{rack.activeBins}</Latin>{" "}
            {t.shelvesRackBinsActive}
          </>
        )
      }
      actions={
        isOpen && rack && !rack.layoutMissing && hasBins(rack) ? (
          <Button variant="outline" size="sm" aria-pressed={isTransposed} onClick={() => setTransposed(!isTransposed)}>
            <FlipHorizontal2 />
            {t.shelvesRackTranspose}
          </Button>
        ) : undefined
      }
      open={isOpen}
      onToggle={() => setOpen(!isOpen)}
      showLabel={t.shelvesRackShow}
      hideLabel={t.shelvesRackHide}
    >
      {rack ? (
        <Board {...{ rack, isTransposed, ...choice }} />
      ) : (
        <p className="late text-muted-foreground">{t.loading}</p>
      )}
    </CollapsibleSection>
  );
}

/**
 * Only 0 active and 0 occupied bins give false; 0 active and 1 occupied still count as a rack with
 * bins. A bin that is in both counts does no harm, as the sum is only compared with zero.
 */
const hasBins = ({ activeBins, occupiedBins }: ShelfRack) => activeBins + occupiedBins > 0;

interface BoardProps extends BinChoice {
  readonly rack: ShelfRack;
  readonly isTransposed: boolean;
}

function Board(props: BoardProps) {
  const t = useStrings();
  const { rack } = props;
  // Tested before the bin counts, so a rack with no layout, no strays and no bins is reported as
  // lacking its layout.
  if (rack.layoutMissing && rack.strays.length === 0) {
    return <EmptyNotice icon={LayoutGrid} title={t.shelvesRackNoLayout} hint={t.shelvesRackNoLayoutHint} />;
  }
  // A layout alone is not enough: with both counts at 0 this notice replaces the table, the list
  // and the legend.
  if (!hasBins(rack)) {
    return <EmptyNotice icon={LayoutGrid} title={t.shelvesNoBins} hint={t.shelvesNoBinsHint} />;
  }
  // With a layout the table comes first and any strays follow it. Without one only the list is
  // drawn, and the first check above has made sure that it has an entry.
  return (
    <div className="-my-near grid grid-cols-1 gap-near">
      {!rack.layoutMissing && <Grid {...props} />}
      {rack.strays.length > 0 && <BinsOutsideGrid {...props} />}
      <Legend />
    </div>
  );
}

/** A set of bins has one tab stop; the arrow keys reach the others. */
const tabStopOf = (bins: readonly BinCell[], chosenId: string | undefined) =>
  bins.find(({ shelf }) => shelf.id === chosenId) ?? bins[0];

function BinsOutsideGrid({ rack: { strays }, chosenId, onChoose }: BoardProps) {
  const t = useStrings();
  // The boxes below are compared with this by identity, so it has to be one of the objects in
  // `strays` and not a copy.
  const tabStop = tabStopOf(strays, chosenId);
  return (
    <div className="grid gap-near rounded-card border border-dashed border-input p-field">
      <p>
        <span className="font-title">{t.shelvesRackStrays}</span>{" "}
        <span className="text-xs text-muted-foreground">{t.shelvesRackStraysHint}</span>
      </p>
      <div
        role="group"
        aria-label={t.shelvesRackStrays}
        className="grid grid-cols-[repeat(auto-fill,minmax(6.5rem,1fr))] gap-1"
        onKeyDown={moveThroughGrid}
      >
        {strays.map((cell) => (
          <CellBox key={cell.shelf.id} isTabStop={cell === tabStop} {...{ cell, chosenId, onChoose }} />
        ))}
      </div>
    </div>
  );
}

const AXIS_HEADER = "px-tight font-mono text-xs font-label text-muted-foreground";

/**
 * The table and the list of strays each work out their own tab stop. When the chosen bin lies
 * outside the table, the table falls back to its first bin, so both stay reachable with the Tab
 * key.
 */
function Grid({ rack, isTransposed, chosenId, onChoose }: BoardProps) {
  const t = useStrings();
  // Only the headers trade places. `rack.cells` stays ordered by row and then column, which is why
  // the lookup of a cell has to swap its indexes too.
  const [down, across] = isTransposed ? [rack.columnHeaders, rack.rowHeaders] : [rack.rowHeaders, rack.columnHeaders];
  // A missing place draws no button, so it must not become the tab stop, or the table's bins would
  // have none.
  const bins = rack.cells.flat().filter((cell) => cell.state !== "missing");
  const tabStop = tabStopOf(bins, chosenId);
  return (
    <div
      role="region"
      aria-label={t.shelvesRackTitle}
      tabIndex={0}
      className="overflow-x-auto rounded-control pb-0.5"
      onKeyDown={moveThroughGrid}
    >
      <table className="w-full border-separate border-spacing-1">
        <thead>
          <tr>
            <td className="w-0" />
            {across.map((header) => (
              <th key={header} scope="col" className={AXIS_HEADER}>
                {header}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {down.map((header, y) => (
            <tr key={header}>
              <th scope="row" className={cn(AXIS_HEADER, "sticky start-0 bg-card")}>
                {header}
              </th>
              {across.map((key, x) => {
                // When transposed, `y` counts columns and `x` counts rows. With rows A and B and
                // columns 1 and 2, the second line starts at y = 1, x = 0, which reads
                // `cells[0][1]`, the bin A2. An index beyond the cells gives undefined and leaves
                // the table cell empty.
                const cell = isTransposed ? rack.cells[x]?.[y] : rack.cells[y]?.[x];
                return (
                  <td key={key} className="p-0">
                    {cell && <CellBox isTabStop={cell === tabStop} {...{ cell, chosenId, onChoose }} />}
                  </td>
                );
              })}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}

/**
 * The record type demands a look for each state, so adding a state to `RackCell` fails to compile
 * until it has one here.
 */
const LOOKS: Readonly<Record<RackCell["state"], string>> = {
  empty: "border-dashed border-input text-muted-foreground",
  occupied: "border-input",
  full: "border-input bg-secondary text-secondary-foreground",
  over: "border-warning bg-warning-surface text-warning",
  retired: "border-dashed border-input bg-muted text-muted-foreground",
  missing: "border-dashed text-muted-foreground opacity-60",
};

const BOX =
  "flex min-h-7.5 w-full min-w-12 flex-wrap items-center justify-center gap-x-near rounded-control border px-0.5 text-xs";

function CellBox({
  cell,
  isTabStop,
  chosenId,
  onChoose,
}: BinChoice & { readonly cell: RackCell; readonly isTabStop: boolean }) {
  const t = useStrings();
  // Has to come first: the code below reads the shelf, label and counts of a real bin. The place
  // keeps the common box, so the gap stays visible in the table.
  if (cell.state === "missing") return <div className={cn(BOX, LOOKS.missing)}>{t.shelvesRackNoBin}</div>;
  const isChosen = cell.shelf.id === chosenId;
  return (
    <div className={cn(BOX, LOOKS[cell.state], "relative hover:border-foreground", isChosen && "ring-2 ring-primary")}>
      {/* Covers the texts instead of containing them: a screen reader skips the content of a labelled button. */}
      <button
        type="button"
        aria-label={`${t.shelvesRackShowBin} ${cell.label}`}
        aria-pressed={isChosen}
        tabIndex={isTabStop ? 0 : -1}
        onClick={() => onChoose(isChosen ? undefined : cell.shelf.id)}
        className="absolute -inset-px rounded-control"
      />
      <Latin className="font-mono text-sm font-title">{cell.label}</Latin>
      <span>{fill(t.countOf, { n: cell.occupancy, total: cell.capacity })}</span>
      {/* No width of its own, or it would widen the whole column. */}
      {cell.state === "retired" && <span className="w-0 min-w-full">{t.shelvesRackLegendRetired}</span>}
    </div>
  );
}

/**
 * `as const` keeps the pairs literal, so each state is checked as a key of `LOOKS` and each label
 * as a key of the strings. A missing place needs no entry, as its box says in words that there is
 * no bin.
 */
const LEGEND = [
  ["empty", "shelvesRackLegendEmpty"],
  ["full", "shelvesRackLegendFull"],
  ["over", "shelvesRackLegendOver"],
  ["retired", "shelvesRackLegendRetired"],
] as const;

function Legend() {
  const t = useStrings();
  return (
    <ul className="flex flex-wrap gap-x-group text-xs text-muted-foreground">
      {LEGEND.map(([state, label]) => (
        <li key={state} className="flex items-center gap-tight">
          <span className={cn("h-3.5 w-5 rounded-chip border", LOOKS[state])} />
          {t[label]}
        </li>
      ))}
    </ul>
  );
}
