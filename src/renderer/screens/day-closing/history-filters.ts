import {
  deriveDayClosingFigures,
  isAmended,
  varianceDirectionOf,
} from "#shared/business/day-closing/closing-figures.ts";
import type { DayClosing } from "#shared/collections/day-closing/day-closing.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { DateRange } from "#ui/components/dates.ts";

const CLOSER_PICKER_THRESHOLD = 2;

interface Closer {
  readonly id: string;
  readonly name: string;
}

export interface HistoryFilters {
  readonly range?: DateRange | undefined;
  /** Variance directions. Empty means all. */
  readonly outcomes: readonly string[];
  readonly correctedOnly: boolean;
  readonly closedBy?: Closer | undefined;
}

export const NO_FILTERS: HistoryFilters = { outcomes: [], correctedOnly: false };

/** `closings` are those of the period already. `closers` is empty when there is nobody to choose between. */
export function filterHistory(closings: readonly DayClosing[], filters: HistoryFilters, currencyCode: CurrencyCode) {
  const { range, outcomes, correctedOnly, closedBy } = filters;
  const closers = closersOf(closings, closedBy);
  const closerId = closers.length > 0 ? closedBy?.id : undefined;
  const outcomeOf = (closing: DayClosing) =>
    varianceDirectionOf(deriveDayClosingFigures(closing, currencyCode).computedVariance?.amount);
  return {
    closers,
    rows: closings.filter(
      (closing) =>
        (outcomes.length === 0 || outcomes.includes(outcomeOf(closing))) &&
        (!correctedOnly || isAmended(closing)) &&
        (!closerId || closing.closedById === closerId),
    ),
    appliedCount: [range, outcomes.length > 0, correctedOnly, closerId].filter(Boolean).length,
    /** Changes with the filters in force, so that the list starts again at its first page. */
    listKey: JSON.stringify([range, outcomes.toSorted(), correctedOnly, closerId]),
  };
}

/** The chosen person stays listed in a period without a close of theirs. */
function closersOf(closings: readonly DayClosing[], chosen: Closer | undefined): Closer[] {
  const names = new Map(closings.map(({ closedById, closedByName }) => [closedById, closedByName]));
  if (chosen && !names.has(chosen.id)) names.set(chosen.id, chosen.name);
  return names.size < CLOSER_PICKER_THRESHOLD ? [] : [...names].map(([id, name]) => ({ id, name }));
}
