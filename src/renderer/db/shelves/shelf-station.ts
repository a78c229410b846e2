import { combineLatest, map, type Observable } from "rxjs";
import type { BusinessLineWorkflow } from "#shared/business/workshop/business-line-workflow.ts";
import { IN_SHOP_STATUSES } from "#shared/business/workshop/garment-status.ts";
import { canAssignShelf, canCompleteAndShelve } from "#shared/business/workshop/shelving.ts";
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
  /** Both lanes have the oldest garment first. */
  readonly toShelve: readonly ShelfStationRow[];
  readonly onShelf: readonly ShelfStationRow[];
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
      const toShelve = laneOf(matching, (candidate) => waitsForBin(candidate, query.workflow), labels, query);
      const onShelf = laneOf(matching, (candidate) => isOnShelf(candidate, query.binId), labels, query);
      return {
        term: query.term,
        binId: query.binId,
        toShelve: toShelve.slice(0, SHELF_LANE_LIMIT),
        onShelf: onShelf.slice(0, SHELF_LANE_LIMIT),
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

/** Stops at one row more than a lane shows. */
function laneOf(
  candidates: readonly GarmentWithOrder[],
  belongs: (candidate: GarmentWithOrder) => boolean,
  labels: ReadonlyMap<string, string>,
  { workflow, currencyCode, today, overdueOnly }: ShelfStationQuery,
): ShelfStationRow[] {
  const rows: ShelfStationRow[] = [];
  for (const candidate of candidates) {
    if (rows.length > SHELF_LANE_LIMIT) break;
    if (!belongs(candidate)) continue;
    const row = garmentRowOf(candidate, workflow, currencyCode);
    const overdue = isOverdue(row, today);
    if (overdue || !overdueOnly) rows.push({ ...row, overdue, binLabel: labels.get(row.garment.shelfId ?? "") });
  }
  return rows;
}
