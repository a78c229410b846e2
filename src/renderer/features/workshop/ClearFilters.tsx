import { Button } from "#ui/components/Button.tsx";
import { useStrings } from "#ui/strings/language.tsx";

interface FilteredList {
  readonly search: { readonly settled: string };
  readonly hasOtherFilters: boolean;
  readonly clearOthers: () => void;
  /** Some of the filters stay too. */
  readonly keepsSome?: boolean;
}

/** For a list that may be empty only because of its filters. The search term stays. */
export function ClearFilters({ list }: { readonly list: FilteredList }) {
  const t = useStrings();
  if (!list.hasOtherFilters) return null;
  return (
    <Button variant="outline" size="sm" onClick={() => list.clearOthers()}>
      {list.keepsSome || list.search.settled.trim() ? t.ticketClearOtherFilters : t.filterClearAll}
    </Button>
  );
}
