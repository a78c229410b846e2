/*
 * Filters the tiles and draws the matches as cards. The controls write to `filters`, a deferred
 * copy of it drives the matching, and only the first part of the result is drawn. The names of the
 * libraries are collected from all tiles, not from the matches, and serve both the library filter
 * and the suggestions in the cards' forms.
 */
import { memo, useDeferredValue, useMemo, useState } from "react";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import { TAPPE_TILE_KINDS } from "#shared/constants/patterns.ts";
import { FilterBar } from "#ui/components/FilterBar.tsx";
import { FilterChips, FilterToggle } from "#ui/components/FilterChips.tsx";
import { FilterSearch } from "#ui/components/FilterSearch.tsx";
import { FormSelect } from "#ui/components/FormSelect.tsx";
import { Count } from "#ui/screens/tappe/Count.tsx";
import {
  ANY,
  appliedCountOf,
  libraryNamesOf,
  matchingTiles,
  NO_FILTERS,
  type TileFilters,
  UNNAMED,
} from "#ui/screens/tappe/library/tile-filters.ts";
import { TileCard } from "#ui/screens/tappe/library/TileCard.tsx";
import { useStrings } from "#ui/strings/language.tsx";

/**
 * Limits the cards that are mounted, not the matches that are counted: with 300 matches, 120 cards
 * are drawn, the summary gets 120 of 300, and the note below the grid appears.
 */
const DRAW_CAP = 120;

interface TileBrowserProps {
  readonly tiles: readonly TappeTile[];
  readonly userId: string | undefined;
}

/** The filter bar, and the cards of the tiles that match. */
export const TileBrowser = memo(function TileBrowser({ tiles, userId }: TileBrowserProps) {
  const t = useStrings();
  const [filters, setFilters] = useState(NO_FILTERS);
  // Merges into the state before it, so a control passes only its own field and two changes in one
  // batch do not undo each other.
  const change = (changes: Partial<TileFilters>) => setFilters((before) => ({ ...before, ...changes }));
  // The controls show `filters` at once while the cards may lag behind for a moment. Filtering by
  // `filters` directly would make each key press wait for the cards.
  const settled = useDeferredValue(filters);
  const matched = useMemo(() => matchingTiles(tiles, settled), [tiles, settled]);
  const shown = matched.slice(0, DRAW_CAP);

  // Compared as text, so that a change of one tile keeps the same list object for all other cards.
  const namesText = useMemo(() => JSON.stringify(libraryNamesOf(tiles)), [tiles]);
  const libraryNames = useMemo(() => JSON.parse(namesText) as string[], [namesText]);
  // The entry for unnamed tiles stays while it is chosen, even after the last such tile got a
  // library, so the select still has an option for its value. The select needs more than two
  // entries: if all tiles are in "zeh", the list is `ANY` and "zeh", which leaves nothing to
  // choose.
  const libraryOptions = [
    { value: ANY, label: t.tdAllLibraries },
    ...(filters.library === UNNAMED || tiles.some(({ library }) => !library)
      ? [{ value: UNNAMED, label: t.tdUnnamedLibrary }]
      : []),
    ...libraryNames.map((name) => ({ value: name, label: name })),
  ];

  return (
    <>
      <FilterBar
        appliedCount={appliedCountOf(filters)}
        onClear={() => setFilters(NO_FILTERS)}
        summary={<Count label={t.tdShownCount} value={shown.length} total={matched.length} />}
        chips={<Chips filters={filters} onChange={change} />}
      >
        <FilterSearch
          value={filters.search}
          onChange={(search) => change({ search })}
          placeholder={t.tdSearchTiles}
          autoFocus
        />
        {libraryOptions.length > 2 && (
          <FormSelect
            aria-label={t.tdLibraryFilter}
            className="w-48"
            options={libraryOptions}
            value={filters.library}
            onValueChange={(library) => change({ library: library || ANY })}
          />
        )}
      </FilterBar>
      {matched.length === 0 ? (
        <p className="p-screen text-center text-muted-foreground">{t.tdNoMatchFilters}</p>
      ) : (
        <ul className="grid grid-cols-2 items-start gap-field lg:grid-cols-3 xl:grid-cols-4">
          {shown.map((tile) => (
            <TileCard key={tile.id} {...{ tile, libraryNames, userId }} />
          ))}
        </ul>
      )}
      {matched.length > shown.length && (
        <p role="status" className="text-center text-muted-foreground">
          {t.tdCapNote}
        </p>
      )}
    </>
  );
});

/**
 * Translates between the single `kind` and the list of chips. One chosen chip gives its kind; none
 * or both give "all", which is shown as no chosen chip.
 */
function Chips({
  filters,
  onChange,
}: {
  readonly filters: TileFilters;
  readonly onChange: (changes: Partial<TileFilters>) => void;
}) {
  const t = useStrings();
  return (
    <>
      <FilterChips
        label={t.tdKindFilter}
        options={[
          { value: "strip", label: t.tdKindStrips },
          { value: "motif", label: t.tdKindMotifs },
        ]}
        value={filters.kind === "all" ? [] : [filters.kind]}
        onChange={(chosen) =>
          onChange({ kind: TAPPE_TILE_KINDS.find((kind) => chosen.length === 1 && chosen[0] === kind) ?? "all" })
        }
      />
      <FilterToggle
        label={t.tdShowRetired}
        pressed={filters.showsRetired}
        onPressedChange={(showsRetired) => onChange({ showsRetired })}
      />
    </>
  );
}
