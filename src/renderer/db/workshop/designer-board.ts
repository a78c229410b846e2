import { combineLatest, map, type Observable, of } from "rxjs";
import { isAvailableForDesigner, needsCutting } from "#shared/business/workshop/assignment.ts";
import { type BusinessLineWorkflow, requiresDesignerStep } from "#shared/business/workshop/business-line-workflow.ts";
import { isHeldByCutter } from "#shared/business/workshop/garment-status.ts";
import { rosterRoleFor, type WorkPath } from "#shared/business/workshop/roster.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { PricingTier } from "#shared/constants/catalogue.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { type TicketLookup, ticketLookup$, type TicketSearch } from "#ui/db/orders/ticket-lookup.ts";
import { branchCorrections$ } from "#ui/db/pay/corrections.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { type ArtisanSummary, finishedSpells$, summariseArtisans } from "#ui/db/workshop/artisan-figures.ts";
import {
  type DeclineFacts,
  declines$,
  type PoolDeclines,
  poolingWindows,
  summariseDeclines,
} from "#ui/db/workshop/declines.ts";
import {
  type DayRange,
  type GarmentRow,
  garmentRowOf,
  isChosen,
  isOverdue,
  matchesDue,
} from "#ui/db/workshop/garment-rows.ts";
import { garmentsOfTerm$ } from "#ui/db/workshop/garments-in-shop.ts";
import { artisans$, holdingNow$ } from "#ui/db/workshop/roster.ts";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";

/** An absent value or an empty list does not filter. */
export interface BoardFilters {
  /** Narrows only the lane of the garments that are with an artisan. */
  readonly designerId?: string | undefined;
  readonly businessLines?: readonly BusinessLine[];
  readonly tiers?: readonly PricingTier[];
  readonly overdueOnly?: boolean;
  readonly dueRange?: DayRange | undefined;
}

export interface DesignerBoardQuery extends BoardFilters, TicketSearch {
  readonly zone: TradingZone;
  readonly workflow: BusinessLineWorkflow | undefined;
  readonly currencyCode: CurrencyCode;
  readonly path: WorkPath;
  /** The period of the artisans' figures. */
  readonly range: DayRange;
  readonly today: BusinessDate;
}

export interface DesignerBoardRow extends GarmentRow {
  readonly overdue: boolean;
}

interface Lanes {
  readonly waiting: readonly DesignerBoardRow[];
  readonly withArtisan: readonly DesignerBoardRow[];
  /** Those that are not listed included. */
  readonly withArtisanCount: number;
  /** When the term is a ticket: its garments that are not with an artisan of this path. */
  readonly restOfTicket: readonly DesignerBoardRow[];
  /** The filters hide a garment of the ticket that is with an artisan of this path. */
  readonly hidesTicket: boolean;
  /** `withArtisan` was truncated. `waiting` does not count, because the station does not list it. */
  readonly capped: boolean;
}

export interface DesignerBoard extends Lanes {
  /** The path and range that this board was read for. A screen keeps showing it while the next query loads. */
  readonly path: WorkPath;
  readonly range: DayRange;
  readonly artisans: readonly ArtisanSummary[];
  readonly ticket: TicketLookup;
  /** By the garment's id. Empty except on the digital path. */
  readonly declines: ReadonlyMap<string, DeclineFacts>;
}

const DESIGNER_LANE_LIMIT = 50;

export function designerBoard$(database: TillDatabase, query: DesignerBoardQuery): Observable<DesignerBoard> {
  const { path, currencyCode } = query;
  const artisansOfPath$ = combineLatest([
    artisans$(database, { ...query, role: rosterRoleFor(path) }),
    holdingNow$(database, query),
    finishedSpells$(database, query),
    branchCorrections$(database, query),
  ]).pipe(
    map(([people, holding, spells, corrections]) =>
      summariseArtisans(people, holding, spells, corrections, currencyCode),
    ),
  );
  return combineLatest([
    boardCandidates$(database, query),
    artisansOfPath$,
    path === "digital" ? declines$(database, query) : of(NO_DECLINES),
    ticketLookup$(database, query),
  ]).pipe(
    map(([candidates, artisans, handBacks, ticket]) => ({
      ...lanesOf(candidates, query, ticket.kind !== "not_a_ticket"),
      path,
      range: query.range,
      artisans,
      ticket,
      declines: summariseDeclines(handBacks, artisans.length, poolingWindows(candidates.map(({ garment }) => garment))),
    })),
  );
}

/** Every candidate is looked at, so that old garments of one status or path never push out the new ones of another. */
const boardCandidates$ = (database: TillDatabase, query: DesignerBoardQuery) =>
  garmentsOfTerm$(database, query, ["pending", "with_designer"]);

function lanesOf(candidates: readonly GarmentWithOrder[], query: DesignerBoardQuery, isTicket: boolean): Lanes {
  const waiting: DesignerBoardRow[] = [];
  const withArtisan: DesignerBoardRow[] = [];
  const restOfTicket: DesignerBoardRow[] = [];
  let hidesTicket = false;
  for (const candidate of candidates) {
    const lane = boardLaneOf(candidate, query);
    const row = (lane || isTicket) && boardRowOf(candidate, query);
    if (!row) continue;
    const isMatch = matchesShared(row, query);
    if (lane === "with_artisan") {
      if (isMatch && (!query.designerId || row.garment.designerId === query.designerId)) withArtisan.push(row);
      else hidesTicket = isTicket;
    } else if (isMatch) (isTicket ? restOfTicket : waiting).push(row);
  }
  return {
    waiting: waiting.slice(0, DESIGNER_LANE_LIMIT),
    withArtisan: withArtisan.slice(0, DESIGNER_LANE_LIMIT),
    withArtisanCount: withArtisan.length,
    restOfTicket,
    hidesTicket,
    capped: withArtisan.length > DESIGNER_LANE_LIMIT,
  };
}

function boardRowOf(candidate: GarmentWithOrder, query: DesignerBoardQuery): DesignerBoardRow {
  const row = garmentRowOf(candidate, query.workflow, query.currencyCode);
  return { ...row, overdue: isOverdue(row, query.today) };
}

function boardLaneOf(
  { garment, order: { businessLine } }: GarmentWithOrder,
  { path, workflow }: DesignerBoardQuery,
): "with_artisan" | "waiting" | undefined {
  // Shown also if the line has lost its artisan step meanwhile, so that it can be finished or taken back.
  if (garment.status === "with_designer") {
    return garment.designerId && pathOfHolder(garment) === path ? "with_artisan" : undefined;
  }
  if (!requiresDesignerStep(workflow, businessLine)) return undefined;
  if (path === "cutting" || !isAvailableForDesigner(garment)) return undefined;
  if (path === "digital") return "waiting";
  const isRouted = garment.designerId || garment.readyForDesignAt || needsCutting(garment, workflow, businessLine);
  return isRouted ? undefined : "waiting";
}

/** A holder without a role counts as a hand artisan. */
function pathOfHolder(garment: OrderDetail): WorkPath {
  if (garment.designerRole === "digital_designer") return "digital";
  return isHeldByCutter(garment) ? "cutting" : "hand";
}

const matchesShared = (row: DesignerBoardRow, filters: BoardFilters): boolean =>
  isChosen(filters.businessLines, row.order.businessLine) &&
  isChosen(filters.tiers, row.tier) &&
  (row.overdue || !filters.overdueOnly) &&
  matchesDue(row, filters.dueRange);

const NO_DECLINES: PoolDeclines = new Map();
