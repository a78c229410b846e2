import { formatGarmentNumber } from "#shared/business/orders/order-number.ts";
import type { TrialBucket } from "#shared/business/workshop/trials.ts";
import { BUSINESS_LINES, type BusinessLine } from "#shared/constants/business-lines.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { foldLettersForMatching, withoutDirectionMarks } from "#shared/utils/text-folding.ts";
import { ticketMatcher } from "#ui/db/customers/search.ts";
import type { GarmentNarrowing } from "#ui/db/orders/ticket-lookup.ts";
import type { TrialRow } from "#ui/db/trials/trials-list.ts";
import { isChosen } from "#ui/db/workshop/garment-rows.ts";

export type TrialsTab = "today" | "missed";

export interface TrialFilters {
  readonly lines: readonly BusinessLine[];
  readonly states: readonly TrialBucket[];
  readonly artisanId: string;
  readonly rushOnly: boolean;
}

const EVERY_ARTISAN = "";

export const NO_FILTERS: TrialFilters = { lines: [], states: [], artisanId: EVERY_ARTISAN, rushOnly: false };

/** What a tab's rows can be filtered by. A filter that could change nothing has no options, and is not shown. */
export function filterOptionsOf(rows: readonly TrialRow[], tab: TrialsTab) {
  // Not in the order of the rows, or the chips would change places as soon as one row goes.
  const lines = (Object.keys(BUSINESS_LINES) as BusinessLine[]).filter((line) =>
    rows.some(({ order }) => order.businessLine === line),
  );
  const artisans = new Map(
    rows.flatMap(({ garment: { designerId, designerName } }) =>
      designerId && designerName ? [[designerId, designerName] as const] : [],
    ),
  );
  const states: readonly TrialBucket[] = tab === "today" ? ["today", "not_back"] : [];
  return {
    lines: lines.length > 1 ? lines : [],
    states,
    artisans: artisans.size > 1 ? [...artisans].map(([value, label]) => ({ value, label })) : [],
    hasRush: rows.some(isRush),
  };
}

/** Choices are kept across tabs, but only those that the tab shows apply. */
export const filtersInForce = (chosen: TrialFilters, options: ReturnType<typeof filterOptionsOf>): TrialFilters => ({
  lines: chosen.lines.filter((line) => options.lines.includes(line)),
  states: chosen.states.filter((state) => options.states.includes(state)),
  artisanId: options.artisans.some(({ value }) => value === chosen.artisanId) ? chosen.artisanId : EVERY_ARTISAN,
  rushOnly: chosen.rushOnly && options.hasRush,
});

interface TrialSearch {
  readonly term: string;
  readonly country: CountryCode | undefined;
  /** What the term means in every list: `T3-7` is T3-0007, and a customer's present name may not be on the ticket. */
  readonly meant?: GarmentNarrowing | undefined;
}

export function shownRows(
  rows: readonly TrialRow[],
  { term, country, meant }: TrialSearch,
  { lines, states, artisanId, rushOnly }: TrialFilters,
): readonly TrialRow[] {
  const isOnTicket = termMatcher(term, country);
  return rows.filter(
    (row) =>
      (isOnTicket(row) || isMeant(row, meant)) &&
      isChosen(lines, row.order.businessLine) &&
      isChosen(states, row.bucket) &&
      (artisanId === EVERY_ARTISAN || row.garment.designerId === artisanId) &&
      (!rushOnly || isRush(row)),
  );
}

export const isRush = ({ garment }: TrialRow): boolean => garment.pricingTier === "rush";

export const ticketOf = (row: TrialRow): string => formatGarmentNumber(row);

function termMatcher(term: string, country: CountryCode | undefined): (row: TrialRow) => boolean {
  // Folded, because a scanner on a Persian keyboard layout types Persian digits.
  const number = foldLettersForMatching(withoutDirectionMarks(term));
  const isCustomer = ticketMatcher(term, country);
  return (row) => foldLettersForMatching(ticketOf(row)).includes(number) || isCustomer(row.order);
}

function isMeant({ garment, order }: TrialRow, meant: GarmentNarrowing | undefined): boolean {
  if (meant?.kind === "text") return meant.customerIds.includes(order.customerId);
  if (meant?.kind !== "ticket" || !meant.orderIds.includes(order.id)) return false;
  return meant.detailNumber === undefined || meant.detailNumber === garment.detailNumber;
}
