import { useState } from "react";
import { useBoot } from "#ui/boot/boot-value.ts";
import { garmentTermSelector$, ticketLookup$ } from "#ui/db/orders/ticket-lookup.ts";
import { type TrialRow, trialsList$ } from "#ui/db/trials/trials-list.ts";
import { mayRecordTrials } from "#ui/features/order-actions/offers.ts";
import { useBrand, useBusinessDate } from "#ui/hooks/frame.ts";
import { useFreshStream, useStream } from "#ui/hooks/streams.ts";
import { useSettledTerm } from "#ui/hooks/useSettledTerm.ts";
import { useBranch } from "#ui/hooks/workshop.ts";
import { useAskedView } from "#ui/routes/asked-view.ts";
import {
  countFilters,
  filterOptionsOf,
  filtersInForce,
  NO_FILTERS,
  shownRows,
  type TrialFilters,
  type TrialsTab,
} from "#ui/screens/trials/trial-filters.ts";
import { useSession } from "#ui/session/session-value.ts";

export type TrialsModel = ReturnType<typeof useTrials>;

export function useTrials() {
  const thisDeviceId = useBoot().terminal.deviceId;
  const { can } = useSession();
  const brand = useBrand();
  const today = useBusinessDate();
  const search = useSettledTerm();
  const [tab, setTab] = useState<TrialsTab>("today");
  const [chosen, setChosen] = useState(NO_FILTERS);
  const [dialog, setDialog] = useState<{ readonly kind: "record" | "move"; readonly row: TrialRow }>();

  useAskedView((view) => {
    if (view !== "missed") return;
    setTab("missed");
    setChosen(NO_FILTERS);
    search.settle("");
  });

  const term = search.settled.trim();
  const branch = useBranch();
  const list = useStream(
    trialsList$,
    branch && brand && today && { ...branch, today, workflow: brand.businessLineWorkflow },
  );
  const ticket = useFreshStream(ticketLookup$, branch && { ...branch, thisDeviceId, term });
  const meant = useFreshStream(garmentTermSelector$, branch && { ...branch, term });
  const customerIds = meant?.kind === "text" ? meant.customerIds : undefined;

  const tabRows = list?.[tab] ?? [];
  const options = filterOptionsOf(tabRows, tab);
  const filters = filtersInForce(chosen, options);
  const otherCount = countFilters(filters);
  const clearOthers = () => setChosen(NO_FILTERS);
  const matching = { term, country: brand?.countryCode, customerIds };
  const otherTab: TrialsTab = tab === "today" ? "missed" : "today";
  const otherRows = list?.[otherTab] ?? [];

  return {
    brand,
    today,
    list,
    ticket,
    search,
    tab,
    setTab,
    options,
    filters,
    tabTotal: tabRows.length,
    rows: shownRows(tabRows, matching, filters),
    /** A customer who comes a day late is looked for among today's trials first. */
    elsewhere: {
      tab: otherTab,
      count: term
        ? shownRows(otherRows, matching, filtersInForce(chosen, filterOptionsOf(otherRows, otherTab))).length
        : 0,
    },
    appliedCount: otherCount + Number(term !== ""),
    hasOtherFilters: otherCount > 0,
    mayRecord: mayRecordTrials(can),
    mayMove: can("order.update"),
    dialog,
    setDialog,
    filter: (change: Partial<TrialFilters>) => setChosen((current) => ({ ...current, ...change })),
    clearOthers,
    clearAll() {
      search.settle("");
      clearOthers();
    },
  };
}
