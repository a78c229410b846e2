import { useCallback, useState } from "react";
import { requiresCuttingStep } from "#shared/business/workshop/business-line-workflow.ts";
import type { WorkPath } from "#shared/business/workshop/roster.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import { BUSINESS_LINES } from "#shared/constants/business-lines.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import { type DateRange, presetRange } from "#ui/components/dates.ts";
import { type BoardFilters, type DesignerBoard, designerBoard$ } from "#ui/db/workshop/designer-board.ts";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";
import type { ShelvingBatch } from "#ui/features/shelves/useBinPicker.ts";
import type { WorkBatch } from "#ui/features/workshop/work-batch.ts";
import { useBrand, useBusinessDate, useStoreZone } from "#ui/hooks/frame.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { useListFilters } from "#ui/hooks/useListFilters.ts";
import { useAssignableRoster, useStationInput } from "#ui/hooks/workshop.ts";

/** What the counter is doing with some garments. Each kind has its dialog. */
export type StationAction =
  | { readonly kind: "reassign" | "take_back" | "finish"; readonly row: GarmentWithOrder }
  | { readonly kind: "shelve"; readonly rows: readonly GarmentWithOrder[] }
  /** A garment that was just cut is offered to the next artisan. */
  | { readonly kind: "pass_on"; readonly row: GarmentWithOrder; readonly finished: WorkBatch };

/** What the last act did. */
export interface Notices {
  readonly work?: WorkBatch;
  readonly shelving?: ShelvingBatch;
}

export type StationModel = ReturnType<typeof useDesignerStation>;

interface Filters extends Required<Pick<BoardFilters, "businessLines" | "tiers" | "overdueOnly">> {
  /** With the name: somebody who has left is no longer among the board's artisans, and may still hold garments. */
  readonly artisan?: Pick<User, "id" | "name"> | undefined;
  readonly dueRange?: BoardFilters["dueRange"];
}

const NO_FILTERS: Filters = {
  businessLines: [],
  tiers: [],
  overdueOnly: false,
};

export function useDesignerStation() {
  const brand = useBrand();
  const zone = useStoreZone();
  const filtering = useListFilters(NO_FILTERS);
  const { search, filters, filter } = filtering;
  const [path, setPath] = useState<WorkPath>("hand");
  const [chosenPeriod, choosePeriod] = useState<DateRange>();
  const [act, setAct] = useState<StationAction>();
  const [notices, setNotices] = useState<Notices>({});

  const period =
    chosenPeriod ?? (brand && zone && presetRange("last_30_days", brand.calendarSystem, brand.countryCode, zone));
  const board = useDesignerBoard(path, search.settled, filters, period);
  const roster = useAssignableRoster();

  const workflow = brand?.businessLineWorkflow;
  const offersCutting =
    path === "cutting" ||
    keysOf(BUSINESS_LINES).some((line) => requiresCuttingStep(workflow, line)) ||
    Boolean(roster?.master.some(({ holdingNow }) => holdingNow > 0));

  return {
    ...filtering,
    brand,
    zone,
    board,
    roster,
    path,
    offersCutting,
    choosePath: (next: WorkPath) => {
      setPath(next);
      filter({ artisan: undefined });
      setNotices({});
    },
    period,
    choosePeriod,
    act,
    /** A stable reference. */
    begin: useCallback((next: StationAction) => {
      setNotices({});
      setAct(next);
    }, []),
    /** Closes the open dialog. */
    end: () => setAct(undefined),
    notices,
    notify: setNotices,
  };
}

function useDesignerBoard(
  path: WorkPath,
  term: string,
  { artisan, ...filters }: Filters,
  range: DateRange | undefined,
): DesignerBoard | undefined {
  const input = useStationInput();
  const today = useBusinessDate();
  return useStream(
    designerBoard$,
    input && today && range && { ...input, ...filters, designerId: artisan?.id, path, term, range, today },
  );
}
