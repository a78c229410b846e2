import { combineLatest, map, type Observable } from "rxjs";
import type { BusinessLineWorkflow } from "#shared/business/workshop/business-line-workflow.ts";
import { IN_SHOP_STATUSES } from "#shared/business/workshop/garment-status.ts";
import { canAssignShelf, canCompleteAndShelve } from "#shared/business/workshop/shelving.ts";
import { promisedDateFor } from "#shared/business/workshop/trials.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import { type TicketLookup, ticketLookup$, type TicketSearch } from "#ui/db/orders/ticket-lookup.ts";
import { rack$ } from "#ui/db/shelves/rack.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { type GarmentRow, garmentRowOf, isChosen, isOverdue } from "#ui/db/workshop/garment-rows.ts";
import { garmentsOfTerm$ } from "#ui/db/workshop/garments-in-shop.ts";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";

const SHELF_LANE_LIMIT = 50;

export interface ShelfFilters {
  /** An empty list means all lines. */
  readonly businessLines: readonly BusinessLine[];
  readonly overdueOnly: boolean;
  /** Narrows only the on-shelf lane. */
  readonly binId?: string | undefined;
}

export interface ShelfStationQuery extends TicketSearch, ShelfFilters {
  readonly workflow: BusinessLineWorkflow | undefined;
  readonly currencyCode: CurrencyCode;
  readonly today: BusinessDate;
}

export interface ShelfStationRow extends GarmentRow {
  readonly overdue: boolean;
  /** `undefined` also when the garment's bin has been deleted. */
  readonly binLabel: string | undefined;
}

export interface ShelfStation {
  /** The query that these lanes were computed for. A screen still shows them while the next query is loading. */
  readonly term: string;
  readonly binId: string | undefined;
  /** Both lanes have the oldest garment first; in this one, those that are still with an artisan come last. */
  readonly toShelve: readonly ShelfStationRow[];
  readonly onShelf: readonly ShelfStationRow[];
  /** How many garments each lane has, listed or not. */
  readonly counts: { readonly toShelve: number; readonly onShelf: number };
  /** A lane has more rows than it shows. */
  readonly capped: boolean;
  readonly ticket: TicketLookup;
}

/** Each lane is cut only after every filter, so that garments nobody collects cannot hide the ones that are looked for. */
export const shelfStation$ = (database: TillDatabase, query: ShelfStationQuery): Observable<ShelfStation> =>
  combineLatest([
    garmentsOfTerm$(database, query, IN_SHOP_STATUSES),
    rack$(database, query),
    ticketLookup$(database, query),
  ]).pipe(
    map(([candidates, { shelves }, ticket]) => {
      const labels = new Map(shelves.map(({ id, label }) => [id, label]));
      const matching = candidates.filter(({ order }) => isChosen(query.businessLines, order.businessLine));
      const inView = query.overdueOnly ? matching.filter((candidate) => isLate(candidate, query.today)) : matching;
      const toShelve = inView
        .filter((candidate) => waitsForBin(candidate, query.workflow))
        .toSorted((a, b) => Number(isWithArtisan(a)) - Number(isWithArtisan(b)));
      const onShelf = inView.filter((candidate) => isOnShelf(candidate, query.binId));
      const listed = (lane: readonly GarmentWithOrder[]) =>
        lane.slice(0, SHELF_LANE_LIMIT).map((candidate) => rowOf(candidate, labels, query));
      return {
        term: query.term,
        binId: query.binId,
        toShelve: listed(toShelve),
        onShelf: listed(onShelf),
        counts: { toShelve: toShelve.length, onShelf: onShelf.length },
        capped: Math.max(toShelve.length, onShelf.length) > SHELF_LANE_LIMIT,
        ticket,
      };
    }),
  );

const waitsForBin = ({ garment, order }: GarmentWithOrder, workflow: BusinessLineWorkflow | undefined): boolean =>
  !garment.shelfId &&
  (canAssignShelf(garment, workflow, order.businessLine) ||
    canCompleteAndShelve(garment, workflow, order.businessLine));

const isOnShelf = ({ garment: { shelfId, status } }: GarmentWithOrder, binId: string | undefined): boolean =>
  Boolean(shelfId) && status === "ready_for_delivery" && (binId === undefined || shelfId === binId);

const isWithArtisan = ({ garment }: GarmentWithOrder): boolean => garment.status === "with_designer";

const isLate = ({ garment, order }: GarmentWithOrder, today: BusinessDate): boolean =>
  isOverdue({ dueDate: promisedDateFor(garment, order) }, today);

function rowOf(
  candidate: GarmentWithOrder,
  labels: ReadonlyMap<string, string>,
  { workflow, currencyCode, today }: ShelfStationQuery,
): ShelfStationRow {
  const row = garmentRowOf(candidate, workflow, currencyCode);
  return { ...row, overdue: isOverdue(row, today), binLabel: labels.get(row.garment.shelfId ?? "") };
}
