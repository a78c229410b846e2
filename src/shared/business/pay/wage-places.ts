import { worksBrandWide } from "#shared/business/pay/artisan-pay.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { WagePlace } from "#shared/collections/wage-place/wage-place.schema.ts";
import { WAGE_PLACE_KINDS, type WagePlaceKind } from "#shared/constants/staff-pay.ts";
import { appError } from "#shared/errors.ts";
import { type BusinessDate, shiftBusinessDate } from "#shared/utils/business-date.ts";
import { compareInstants } from "#shared/utils/instants.ts";

/** The place that pays any days that no branch's till pays. Every other place is a store id. */
export const HEAD_OFFICE = "@head-office";

export interface WagePeriod {
  readonly from: BusinessDate;
  /** Included. Absent on the last period. */
  readonly to?: BusinessDate;
  readonly place: string;
}

type Person = Pick<User, "id" | "role" | "workScope" | "storeIds" | "salaryStartDate">;

/** Returns the person's branch if they work at exactly one, unless they are a store manager or work brand-wide. */
export const wageSettlementStoreId = ({ role, workScope, storeIds }: Person): string | undefined =>
  role === "store_manager" || worksBrandWide(workScope, role) || storeIds.length !== 1 ? undefined : storeIds[0];

export const settlesHere = (person: Person, storeId: string): boolean => wageSettlementStoreId(person) === storeId;

/** Returns the first rule that the row breaks, among those for its kind. */
export function wagePlaceRowProblem(row: WagePlace): string | undefined {
  const { kind, userId, choice, placementStoreId, cancelledAt } = row;
  if (WAGE_PLACE_KINDS[kind].personal && !userId) return `A ${kind} row must name a person.`;
  if (kind === "brand_choice" && userId) return "A brand row must not name a person.";
  if (isPlacement(kind)) {
    if (choice) return `A ${kind} row must not carry a choice.`;
    return cancelledAt ? `A ${kind} row is never cancelled; a new placement supersedes it.` : undefined;
  }
  if (!choice) return `A ${kind} row must carry a choice.`;
  if (kind === "brand_choice" && choice === "default") return `A ${kind} row cannot say ${choice}.`;
  return placementStoreId ? `A ${kind} row must not name a branch.` : undefined;
}

/** Who pays which days of the person's wage, oldest first. `rows` are the whole brand's; a malformed one throws. */
export function wagePlacePeriods(person: Person, rows: readonly WagePlace[]): WagePeriod[] {
  const { salaryStartDate } = person;
  if (!salaryStartDate) return [];
  const problem = rows.map(wagePlaceRowProblem).find(Boolean);
  if (problem) throw appError("INTERNAL_ERROR", `A wage place row is malformed: ${problem}`);

  const own = rows
    .filter(({ kind, userId, cancelledAt }) => !cancelledAt && (kind === "brand_choice" || userId === person.id))
    .sort(byDay);
  const turningDays = new Set(own.map(({ from }) => from).filter((day) => day > salaryStartDate));

  const periods: WagePeriod[] = [];
  let current: WagePeriod = { from: salaryStartDate, place: placeOn(salaryStartDate, person, own) };
  for (const day of turningDays) {
    const place = placeOn(day, person, own);
    if (place === current.place) continue;
    periods.push({ ...current, to: shiftBusinessDate(day, -1) });
    current = { from: day, place };
  }
  return [...periods, current];
}

export const wagePlaceOn = (periods: readonly WagePeriod[], day: BusinessDate): string | undefined =>
  periods.find(({ from, to = day }) => from <= day && day <= to)?.place;

/**
 * Whether the store pays any of the days so far. A change that is still to come does not count, but the first period
 * always does, also for a person who has yet to start.
 */
export const hasWageDaysAt = (periods: readonly WagePeriod[], storeId: string, today: BusinessDate): boolean =>
  periods.some(({ from, place }, at) => place === storeId && (at === 0 || from <= today));

const isPlacement = (kind: WagePlaceKind): boolean => kind === "placement" || kind === "baseline";

const byDay = (a: WagePlace, b: WagePlace): number =>
  compareInstants(a.from, b.from) || compareInstants(a.createdAt, b.createdAt);

function placeOn(day: BusinessDate, person: Person, rows: readonly WagePlace[]): string {
  const inForce = (list: readonly WagePlace[]) => list.filter(({ from }) => from <= day).at(-1);
  const choiceOf = (wanted: WagePlaceKind) => inForce(rows.filter(({ kind }) => kind === wanted))?.choice;

  const placements = rows.filter(({ kind }) => isPlacement(kind));
  const placement = inForce(placements) ?? placements[0];
  const branch = placement ? placement.placementStoreId : wageSettlementStoreId(person);
  const ownChoice = choiceOf("person_choice") ?? "default";
  const choice = ownChoice === "default" ? (choiceOf("brand_choice") ?? "till") : ownChoice;
  return branch && choice === "till" ? branch : HEAD_OFFICE;
}
