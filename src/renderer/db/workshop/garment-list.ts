import { combineLatest, map, type Observable, of, switchMap } from "rxjs";
import { type BusinessLineWorkflow, requiresDesignerStep } from "#shared/business/workshop/business-line-workflow.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { PricingTier } from "#shared/constants/catalogue.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { type Money, sumMoney } from "#shared/utils/money.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import { type TicketLookup, ticketLookup$, type TicketSearch } from "#ui/db/orders/ticket-lookup.ts";
import { shelfLabels$ } from "#ui/db/shelves/shelf-labels.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { type CandidateFilters, garmentCandidates$ } from "#ui/db/workshop/garment-candidates.ts";
import {
  type DayRange,
  type GarmentRow,
  garmentRowOf,
  instantBounds,
  isChosen,
  isWithinBounds,
  matchesDue,
} from "#ui/db/workshop/garment-rows.ts";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";

/** An empty list or `null` does not filter. */
export interface GarmentFilters extends CandidateFilters {
  readonly businessLines: readonly BusinessLine[];
  readonly tiers: readonly PricingTier[];
  readonly dueRange: DayRange | null;
}

export interface GarmentListQuery extends GarmentFilters, TicketSearch {
  readonly zone: TradingZone;
  readonly workflow: BusinessLineWorkflow | undefined;
  readonly currencyCode: CurrencyCode;
}

export interface GarmentListRow extends GarmentRow {
  readonly shelfLabel: string | undefined;
}

/** Why a ticket of this branch shows no rows. */
export type TicketReason =
  | { readonly kind: "not_design_line"; readonly line: BusinessLine }
  | { readonly kind: "taken_other_day"; readonly createdAt: string }
  | { readonly kind: "in_pool" | "with_designer" };

export interface GarmentListResult {
  /** The newest first, and only of lines that have an artisan step. */
  readonly rows: readonly GarmentListRow[];
  /** Covers only the listed rows. */
  readonly summary: Readonly<Record<"garmentCount" | "pieceCount" | "rushCount", number>> & { readonly total: Money };
  /** More garments match than are listed, or might. */
  readonly capped: boolean;
  readonly ticket: TicketLookup;
  readonly ticketReasons: readonly TicketReason[];
}

const GARMENT_LIST_LIMIT = 50;

export function garmentList$(database: TillDatabase, query: GarmentListQuery): Observable<GarmentListResult> {
  const exceedsLimit = (candidates: readonly GarmentWithOrder[]) =>
    matchingRows(candidates, query).length > GARMENT_LIST_LIMIT;
  const list$ = garmentCandidates$(database, query, rejectsMost(query) ? undefined : exceedsLimit).pipe(
    switchMap(({ rows: candidates, isCut }) => {
      const passed = matchingRows(candidates, query);
      const capped = passed.length > GARMENT_LIST_LIMIT || isCut;
      return withShelfLabels$(database, query, passed.slice(0, GARMENT_LIST_LIMIT)).pipe(
        map((rows) => ({ rows, summary: summariseGarmentList(rows, query.currencyCode), capped })),
      );
    }),
  );
  return combineLatest([list$, ticketLookup$(database, query)]).pipe(
    map(([list, ticket]) => ({
      ...list,
      ticket,
      ticketReasons: list.rows.length === 0 ? garmentTicketReasons(ticket, query) : [],
    })),
  );
}

/** With these filters a short first read would be wasted. The newest delivered lines are nearly all goods. */
const rejectsMost = ({ businessLines, tiers, dueRange, statuses }: GarmentFilters): boolean =>
  businessLines.length > 0 || tiers.includes("rush") || dueRange !== null || statuses.join() === "delivered";

/** Stops at one row more than the list shows. */
function matchingRows(candidates: readonly GarmentWithOrder[], query: GarmentListQuery): GarmentRow[] {
  const rows: GarmentRow[] = [];
  for (const candidate of candidates) {
    if (rows.length > GARMENT_LIST_LIMIT) break;
    const line = candidate.order.businessLine;
    if (!requiresDesignerStep(query.workflow, line) || !isChosen(query.businessLines, line)) continue;
    const row = garmentRowOf(candidate, query.workflow, query.currencyCode);
    if (matchesDue(row, query.dueRange) && isChosen(query.tiers, row.tier)) rows.push(row);
  }
  return rows;
}

function withShelfLabels$(
  database: TillDatabase,
  { storeId }: GarmentListQuery,
  rows: readonly GarmentRow[],
): Observable<readonly GarmentListRow[]> {
  const ids = [...new Set(rows.flatMap(({ garment }) => garment.shelfId || []))];
  const labels$ = ids.length > 0 ? shelfLabels$(database, { storeId, ids }) : of(new Map<string, string>());
  return labels$.pipe(
    map((labels) => rows.map((row) => ({ ...row, shelfLabel: labels.get(row.garment.shelfId ?? "") }))),
  );
}

const summariseGarmentList = (
  rows: readonly GarmentRow[],
  currencyCode: CurrencyCode,
): GarmentListResult["summary"] => ({
  garmentCount: rows.length,
  pieceCount: sumOf(rows.map(({ garment }) => Math.max(0, Math.trunc(garment.quantity)))),
  rushCount: rows.filter(({ tier }) => tier === "rush").length,
  total: sumMoney(
    rows.map(({ lineTotal }) => lineTotal),
    currencyCode,
  ),
});

function garmentTicketReasons(ticket: TicketLookup, query: GarmentListQuery): TicketReason[] {
  if (ticket.kind !== "here") return [];
  const line = ticket.order.businessLine;
  if (!requiresDesignerStep(query.workflow, line)) return [{ kind: "not_design_line", line }];

  const named = ticket.detailNumber;
  const garments = ticket.garments.filter(({ detailNumber }) => named === undefined || detailNumber === named);
  const reasons: TicketReason[] = [];
  const bounds = query.takenRange && instantBounds(query.takenRange, query.zone);
  const outside = bounds && garments.find(({ createdAt }) => !isWithinBounds(createdAt, bounds));
  if (outside) reasons.push({ kind: "taken_other_day", createdAt: outside.createdAt });
  if (query.release !== "held") return reasons;
  if (garments.some(({ status, readyForDesignAt }) => status === "pending" && readyForDesignAt)) {
    reasons.push({ kind: "in_pool" });
  }
  if (garments.some(({ status }) => status === "with_designer")) reasons.push({ kind: "with_designer" });
  return reasons;
}
