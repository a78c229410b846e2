import { useState } from "react";
import { useBoot } from "#ui/boot/boot-value.ts";
import { garmentTermSelector$, ticketLookup$ } from "#ui/db/orders/ticket-lookup.ts";
import { type TrialRow, trialsList$ } from "#ui/db/trials/trials-list.ts";
import { mayRecordTrials } from "#ui/features/order-actions/offers.ts";
import { useBrand, useBusinessDate } from "#ui/hooks/frame.ts";
import { useFreshStream, useStream } from "#ui/hooks/streams.ts";
import { appliedCounts, useListFilters } from "#ui/hooks/useListFilters.ts";
import { useBranch } from "#ui/hooks/workshop.ts";
import { useAskedView } from "#ui/routes/asked-view.ts";
import {
  filterOptionsOf,
  filtersInForce,
  NO_FILTERS,
  shownRows,
  type TrialsTab,
} from "#ui/screens/trials/trial-filters.ts";
import { useSession } from "#ui/session/session-value.ts";

export type TrialsModel = ReturnType<typeof useTrials>;

export function useTrials() {
  const thisDeviceId = useBoot().terminal.deviceId;
  const { can } = useSession();
  const brand = useBrand();
  const today = useBusinessDate();
  const filtering = useListFilters(NO_FILTERS);
  const { search, filters: chosen } = filtering;
  const [tab, setTab] = useState<TrialsTab>("today");
  const [dialog, setDialog] = useState<{ readonly kind: "record" | "move"; readonly row: TrialRow }>();

  useAskedView((view) => {
    if (view !== "missed") return;
    setTab("missed");
    filtering.clearAll();
  });

  const term = search.settled.trim();
  const branch = useBranch();
  const list = useStream(
    trialsList$,
    branch && brand && today && { ...branch, today, workflow: brand.businessLineWorkflow },
  );
  const ticket = useFreshStream(ticketLookup$, branch && { ...branch, thisDeviceId, term });
  const meant = useFreshStream(garmentTermSelector$, branch && { ...branch, term });

  const tabRows = list?.[tab] ?? [];
  const options = filterOptionsOf(tabRows, tab);
  const filters = filtersInForce(chosen, options);
  const matching = { term, country: brand?.countryCode, meant };
  const otherTab: TrialsTab = tab === "today" ? "missed" : "today";
  const otherRows = list?.[otherTab] ?? [];

  return {
    ...filtering,
    ...appliedCounts(search, filters),
    brand,
    today,
    list,
    ticket,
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
    mayRecord: mayRecordTrials(can),
    mayMove: can("order.update"),
    dialog,
    setDialog,
  };
}
