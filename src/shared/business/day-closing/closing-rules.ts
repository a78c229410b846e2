import type { DayClosing } from "#shared/collections/day-closing/day-closing.schema.ts";
import { appError } from "#shared/errors.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";

/** The collection accepts more, because the corrections of several tills are merged into one list. */
const MAX_DAY_CLOSING_AMENDMENTS_PER_CLOSE = 20;

/** Head office's response to a closing as first filed. The outcome of a later correction does not change it. */
type ClosingStanding =
  | "accepted"
  | "waiting"
  /** Refused because head office holds another close of the day, which is therefore closed. */
  | "duplicate"
  /** Refused for any other reason, or dismissed from the sync screen. The day is not closed. */
  | "refused";

export interface FiledClosing {
  readonly closing: DayClosing;
  readonly standing: ClosingStanding;
  /** Head office has the close, but refused a correction that this till still shows. */
  readonly correctionRefused: boolean;
}

export const closesItsDay = ({ standing }: FiledClosing): boolean => standing !== "refused";

export interface KeptClosing {
  /** `null` while the day is open. */
  readonly closing: DayClosing | null;
  /** Head office kept the closing shown instead of this till's own. */
  readonly lostHere: boolean;
  /** There are several closes, and head office has not kept exactly one of them. */
  readonly ambiguous: boolean;
}

/** Picks the closing to show among all that the till holds for one day. */
export function keptClosing(filed: readonly FiledClosing[]): KeptClosing {
  const closes = filed.filter(closesItsDay).sort((a, b) => (a.closing.id < b.closing.id ? -1 : 1));
  const first = closes[0]?.closing ?? null;
  if (closes.length <= 1) return { closing: first, lostHere: false, ambiguous: false };
  const [accepted, another] = closes.filter(({ standing }) => standing === "accepted");
  return accepted && !another
    ? { closing: accepted.closing, lostHere: true, ambiguous: false }
    : { closing: first, lostHere: false, ambiguous: true };
}

/** Throws the first reason why the day cannot be closed. */
export function refuseClose(
  { businessDate }: { readonly businessDate: BusinessDate },
  filed: readonly FiledClosing[],
  today: BusinessDate,
): void {
  const field = "businessDate";
  if (businessDate > today) {
    throw appError("VALIDATION_FAILED", "A day cannot be closed before it has happened.", {
      field,
      constraint: "future_business_date",
    });
  }
  const closes = filed.filter(closesItsDay);
  if (closes.some(({ closing }) => closing.deviceId === undefined)) {
    throw appError(
      "DUPLICATE",
      "This day has already been closed for this terminal. Open the existing close rather than filing a second one.",
      { collection: "day_closings", field },
    );
  }
  if (closes.length > 0) {
    throw appError(
      "INVARIANT_VIOLATED",
      "This day is already closed the other way — either one count for the whole shop, or one per counter, but not both.",
      { collection: "day_closings", invariant: "ONE_CLOSING_GRANULARITY_PER_DAY" },
    );
  }
}

export function refuseAmendment({ amendments = [] }: DayClosing): void {
  if (amendments.length < MAX_DAY_CLOSING_AMENDMENTS_PER_CLOSE) return;
  throw appError(
    "VALIDATION_FAILED",
    `This close has already been corrected ${MAX_DAY_CLOSING_AMENDMENTS_PER_CLOSE} times. A count corrected this often needs a conversation rather than another correction.`,
    { field: "amendments", constraint: "too_many_amendments" },
  );
}
