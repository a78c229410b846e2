import { combineLatest, from, interval, map, type Observable, of, startWith, switchMap } from "rxjs";
import {
  type ClockState,
  clockStateAt,
  type ClockTime,
  inTimeOrder,
  type MissingClockOut,
  missingClockOuts,
  standingPunchesOn,
} from "#shared/business/attendance/punches.ts";
import { isAttendanceEnabled } from "#shared/business/attendance/switch.ts";
import { isOnTheClock } from "#shared/business/attendance/who-clocks.ts";
import { ARTISAN_COLLATOR } from "#shared/business/pay/artisan-pay.ts";
import type { TimePunch } from "#shared/collections/time-punch/time-punch.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { MINUTE_MS } from "#shared/constants/durations.ts";
import { type BusinessDate, shiftBusinessDate } from "#shared/utils/business-date.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { storeTradingZone, type TradingZone } from "#shared/utils/trading-zone.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import type { Query } from "#ui/db/store/query.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Only days on which the branch worked count: what was forgotten before the holidays must be seen after them. */
const RECENT_PUNCH_DAYS = 7;

export interface ClockRow {
  readonly user: Pick<User, "id" | "name" | "role" | "storeIds" | "workScope">;
  readonly state: ClockState;
  /** Today's punches that no correction has replaced, in time order. */
  readonly today: readonly TimePunch[];
  /** Replaced punches included, in time order. */
  readonly recent: readonly TimePunch[];
  readonly missing: readonly MissingClockOut[];
}

export interface ClockBoard {
  readonly today: BusinessDate;
  readonly zone: TradingZone;
  readonly countryCode: CountryCode;
  readonly rows: readonly ClockRow[];
}

/** `null` while the brand or the store is missing. */
export const branchZone$ = (database: TillDatabase, branch: Branch): Observable<TradingZone | null> =>
  brandAndStore$(database, branch).pipe(
    map(([brand, store]) => (brand && store ? storeTradingZone(brand, store) : null)),
  );

/** Everybody who is on the branch's clock, by name. `null` while attendance is off, or the brand or store is missing. */
export const clockBoard$ = (
  database: TillDatabase,
  { today, ...branch }: Branch & { readonly today: BusinessDate },
): Observable<ClockBoard | null> =>
  brandAndStore$(database, branch).pipe(
    switchMap(([brand, store]) => {
      if (!brand || !store || !isAttendanceEnabled(brand)) return of(null);
      return combineLatest([
        liveUsers$(database, brand.id),
        database.work_patterns.find(workPatternsQuery(brand.id)).$,
        recentPunches$(database, branch, today),
        // Time alone turns a shift from yesterday into a forgotten clock-out.
        interval(MINUTE_MS).pipe(startWith(0)),
      ]).pipe(
        map(([users, patterns, punches]) => {
          const zone = storeTradingZone(brand, store);
          const time = { today, now: nowAsDateString(), zone };
          const patternsOf = groupBy(patterns, ({ userId }) => userId);
          const punchesOf = groupBy(punches, ({ userId }) => userId);
          const rows = users
            .filter((user) => isOnTheClock(user, store.id, patternsOf.get(user.id) ?? [], brand, today))
            .sort((one, other) => ARTISAN_COLLATOR.compare(one.name, other.name))
            .map((user) => rowOf(user, punchesOf.get(user.id) ?? [], time));
          return { today, zone, countryCode: brand.countryCode, rows };
        }),
      );
    }),
  );

const recentPunches$ = (database: TillDatabase, branch: Branch, today: BusinessDate) =>
  from(firstRecentDay(database, branch, today)).pipe(
    switchMap((first) => database.time_punches.find(punchesQuery(branch, first, today)).$),
    map(ofRecentDays),
  );

/** However long the shop was closed. While the till has fewer days, it is the first of all: the others may still arrive. */
async function firstRecentDay(database: TillDatabase, branch: Branch, today: BusinessDate): Promise<BusinessDate> {
  let first = shiftBusinessDate(today, 1);
  for (let days = 0; days < RECENT_PUNCH_DAYS; days++) {
    const before = punchesQuery(branch, "", shiftBusinessDate(first, -1));
    const punch = await database.time_punches.findOne({ ...before, sort: { businessDate: "desc" } }).exec();
    if (!punch) return "";
    first = punch.businessDate;
  }
  return first;
}

function ofRecentDays(punches: readonly TimePunch[]): readonly TimePunch[] {
  const days = [...new Set(punches.map(({ businessDate }) => businessDate))].sort();
  const recent = days.slice(-RECENT_PUNCH_DAYS);
  return punches.filter(({ businessDate }) => recent.includes(businessDate));
}

export const brandAndStore$ = (database: TillDatabase, { brandId, storeId }: Branch) =>
  combineLatest([database.brands.get$(brandId), database.stores.get$(storeId)]);

export const liveUsers$ = (database: TillDatabase, brandId: string) =>
  database.users.find({ selector: { deletedAt: "", brandId }, index: ["deletedAt", "brandId", "username"] }).$;

/** Without a user, selects the whole brand's patterns. */
export const workPatternsQuery = (brandId: string, userId?: string): Query<"work_patterns"> => ({
  selector: { brandId, ...(userId !== undefined && { userId }) },
  index: ["brandId", "userId", "from"],
});

export const punchesQuery = (
  { brandId, storeId }: Branch,
  from: BusinessDate,
  to: BusinessDate = "9999-12-31",
): Query<"time_punches"> => ({
  selector: { brandId, storeId, businessDate: { $gte: from, $lte: to } },
  index: ["brandId", "storeId", "businessDate"],
});

const rowOf = (
  { id, name, role, storeIds, workScope }: User,
  punches: readonly TimePunch[],
  time: ClockTime,
): ClockRow => ({
  user: { id, name, role, storeIds, workScope },
  state: clockStateAt(punches, time),
  today: standingPunchesOn(punches, time.today),
  recent: inTimeOrder(punches),
  missing: missingClockOuts(punches, time),
});
