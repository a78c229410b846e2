import { combineLatest, from, map, Observable, of, startWith, switchMap, toArray } from "rxjs";
import {
  cashChangeOf,
  changesSinceClosing,
  type ChangesSinceClosing,
  contributionsOf,
  countedAt,
  type DayClosingLines,
  type DayTakings,
  dayTakingsOf,
  unlinkedContributionsOf,
  type UnlinkedRefund,
  usedLinesOf,
} from "#shared/business/day-closing/closing-figures.ts";
import {
  closesItsDay,
  type FiledClosing,
  type KeptClosing,
  keptClosing,
} from "#shared/business/day-closing/closing-rules.ts";
import { takenByWrongClock } from "#shared/business/day-closing/wrong-clock.ts";
import { isReturnPayment, returnVisitInstants } from "#shared/business/payments/refund-split.ts";
import type { DayClosing } from "#shared/collections/day-closing/day-closing.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import {
  type BusinessDate,
  businessDateInZone,
  businessDateRangeInZone,
  shiftBusinessDate,
} from "#shared/utils/business-date.ts";
import { isAfter } from "#shared/utils/instants.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { type Branch, keptForSession } from "#ui/db/branch-reads.ts";
import { withStandings } from "#ui/db/day-closing/standing.ts";
import { needsNewerBuild$, pulledInFull$ } from "#ui/db/replication/pull-state.ts";
import type { Query } from "#ui/db/store/query.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export const DAY_CLOSING_HISTORY_CEILING = 400;

export interface ClosingScope extends Branch {
  readonly zone: TradingZone;
  readonly currencyCode: CurrencyCode;
}

/** Both ends are included. */
interface Days {
  readonly from: BusinessDate;
  readonly to: BusinessDate;
}

export const oneDay = (day: BusinessDate): Days => ({ from: day, to: day });

export function paymentsQuery(scope: ClosingScope, days: Days): Query<"payments"> {
  const { brandId, storeId, zone } = scope;
  const { from } = businessDateRangeInZone(days.from, zone);
  const { to } = businessDateRangeInZone(days.to, zone);
  return {
    selector: { brandId, storeId, paidAt: { $gte: from, $lt: to } },
    index: ["brandId", "storeId", "paidAt"],
    sort: { paidAt: "asc" },
  };
}

/** The closes of the whole store and of single counters, newest day first. */
export const closingsQuery = ({ brandId, storeId }: Branch, days: Days | undefined): Query<"day_closings"> => ({
  selector: { brandId, storeId, ...(days && { businessDate: { $gte: days.from, $lte: days.to } }) },
  index: ["brandId", "storeId", "businessDate"],
  sort: { businessDate: "desc" },
});

function filedClosings$(database: TillDatabase, query: Query<"day_closings">): Observable<FiledClosing[]> {
  const outbox$ = database.sync_state.find({ selector: { collectionName: "day_closings" } }).$;
  return combineLatest([database.day_closings.find(query).$, outbox$]).pipe(
    switchMap(([closings]) => database.read(["day_closings", "sync_state"], () => withStandings(closings))),
  );
}

/** Every close since the shop opened. Each year adds hundreds, so they are not read anew whenever the screen opens. */
const allFiledClosings$ = keptForSession((database, branch) =>
  filedClosings$(database, closingsQuery(branch, undefined)),
);

const DAY_BOOKS = ["payments", "day_closings"] as const;

/** Until this is true, the till may lack payments of a day, or its close. */
export const booksArrived$ = (database: TillDatabase, branch: Branch): Observable<boolean> =>
  pulledInFull$(database, branch, DAY_BOOKS);

/** Whether the books cannot arrive before the till is updated. */
export const booksNeedUpdate$ = (database: TillDatabase, branch: Branch): Observable<boolean> =>
  needsNewerBuild$(database, branch, DAY_BOOKS);

/** Whether the branch has a till besides this one. While offline, its latest payments are missing here. */
export const hasOtherTill$ = (
  database: TillDatabase,
  { brandId, storeId, deviceId }: Branch & { readonly deviceId: string | undefined },
): Observable<boolean> =>
  database.devices
    .find({ selector: { deletedAt: "", brandId, storeId }, index: ["deletedAt", "brandId", "storeId"] })
    .$.pipe(map((tills) => tills.some(({ id, status }) => id !== deviceId && status === "active")));

interface DayState extends KeptClosing {
  /** Head office refused a close of this day, and it does not count. */
  readonly wasRefused: boolean;
  /** Head office refused the closing shown because it has another, which has not arrived yet. */
  readonly isDuplicate: boolean;
  /** Head office refused a correction of the closing shown, so it has a different count. */
  readonly correctionRefused: boolean;
}

export const closingForDay$ = (
  database: TillDatabase,
  input: Branch & { readonly businessDate: BusinessDate },
): Observable<DayState> =>
  filedClosings$(database, closingsQuery(input, oneDay(input.businessDate))).pipe(
    map((filed) => {
      const kept = keptClosing(filed);
      const shown = filed.find(({ closing }) => closing === kept.closing);
      return {
        ...kept,
        wasRefused: !filed.every(closesItsDay),
        isDuplicate: shown?.standing === "duplicate",
        correctionRefused: shown?.correctionRefused ?? false,
      };
    }),
  );

export const dayFigures$ = (
  database: TillDatabase,
  input: ClosingScope & {
    readonly businessDate: BusinessDate;
    readonly unlinkedRefunds?: readonly UnlinkedRefund[] | undefined;
  },
): Observable<DayTakings> =>
  paymentsOfDay$(database, input).pipe(
    map((payments) =>
      dayTakingsOf(contributionsOf(payments), unlinkedContributionsOf(input.unlinkedRefunds), input.currencyCode),
    ),
  );

/**
 * The cash that came in after a day had ended, and lies in the drawers beside the day's own. Leaves out the later days that
 * were closed before today: their cash has been put away. Negative when more went out.
 */
export const cashAfterDay$ = (
  database: TillDatabase,
  {
    businessDate,
    today,
    unlinkedRefunds,
    ...scope
  }: DayInScope & { readonly today: BusinessDate; readonly unlinkedRefunds?: readonly UnlinkedRefund[] | undefined },
): Observable<number> =>
  allFiledClosings$(database, scope).pipe(
    switchMap((filed) => {
      const putAway = new Set(
        filed
          .filter((one) => closesItsDay(one) && businessDateInZone(one.closing.closedAt, scope.zone) < today)
          .map(({ closing }) => closing.businessDate),
      );
      const isInDrawer = ({ paidAt }: Payment) => !putAway.has(businessDateInZone(paidAt, scope.zone));
      let from = shiftBusinessDate(businessDate, 1);
      while (putAway.has(from)) from = shiftBusinessDate(from, 1);
      if (from > today) return of(0);
      const noSale = unlinkedContributionsOf(unlinkedRefunds);
      return database.payments
        .find(paymentsQuery(scope, { from, to: today }))
        .$.pipe(
          map(
            (payments) =>
              dayTakingsOf(contributionsOf(payments.filter(isInDrawer)), noSale, scope.currencyCode).expectedCash,
          ),
        );
    }),
  );

/** A shop that has closed no day for longer takes its cash out of the drawers without counting it here. */
const LONGEST_WITHOUT_CLOSE_DAYS = 14;

/**
 * The cash from before a day that no count has: what came in late on the day closed last, and on days since that were not
 * closed. It is part of the day's opening float. Negative when more went out.
 */
export const cashBeforeDay$ = (database: TillDatabase, { businessDate, ...scope }: DayInScope): Observable<number> =>
  allFiledClosings$(database, scope).pipe(
    switchMap((filed) => {
      const last = filed.find((one) => closesItsDay(one) && one.closing.businessDate < businessDate)?.closing;
      if (!last || last.businessDate < shiftBusinessDate(businessDate, -LONGEST_WITHOUT_CLOSE_DAYS)) return of(0);
      const isUncounted = ({ paidAt }: Payment) =>
        businessDateInZone(paidAt, scope.zone) > last.businessDate || isAfter(paidAt, countedAt(last));
      return database.payments
        .find(paymentsQuery(scope, { from: last.businessDate, to: shiftBusinessDate(businessDate, -1) }))
        .$.pipe(
          map(
            (payments) =>
              dayTakingsOf(contributionsOf(payments.filter(isUncounted)), [], scope.currencyCode).expectedCash,
          ),
        );
    }),
  );

/** What they change in the cash that was expected. Negative when less is. */
interface DayChanges extends ChangesSinceClosing {
  /** When the count that stands was made, so they change its difference. */
  readonly cashAtCount: number;
  /** By what came in after that count, which is not short of it. */
  readonly cashAfterCount: number;
}

export const changesSinceClosing$ = (
  database: TillDatabase,
  {
    closing,
    unlinkedRefunds,
    ...scope
  }: ClosingScope & {
    readonly closing: Pick<DayClosing, "businessDate" | "lines" | "closedAt" | "amendments">;
    readonly unlinkedRefunds?: readonly UnlinkedRefund[] | undefined;
  },
): Observable<DayChanges> =>
  paymentsOfDay$(database, { ...scope, businessDate: closing.businessDate }).pipe(
    map((payments) => {
      const changesBy = (some: readonly Payment[]) =>
        changesSinceClosing(closing, some, unlinkedRefunds, scope.currencyCode);
      const changes = changesBy(payments);
      const cashAtCount = cashChangeOf(
        changesBy(payments.filter(({ paidAt }) => !isAfter(paidAt, countedAt(closing)))),
      );
      return { ...changes, cashAtCount, cashAfterCount: cashChangeOf(changes) - cashAtCount };
    }),
  );

type DayInScope = ClosingScope & { readonly businessDate: BusinessDate };

/** Enough for the latest payments of every till. */
const NEIGHBOURS = 50;

interface WrongClockTakings {
  /** In the day's drawer, and in another day's figures. */
  readonly inDrawer: DayClosingLines;
  /** In the day's figures, and in another day's drawer. */
  readonly inFigures: DayClosingLines;
}

export function wrongClockTakings$(
  database: TillDatabase,
  { isToday, ...day }: DayInScope & { readonly isToday: boolean },
): Observable<WrongClockTakings> {
  const { brandId, storeId, zone, currencyCode } = day;
  const { from, to } = businessDateRangeInZone(day.businessDate, zone);
  const newest$ = (paidAt: { readonly $lt: string } | { readonly $gte: string }) =>
    database.payments.find({
      selector: { brandId, storeId, paidAt },
      index: ["brandId", "storeId", "paidAt"],
      sort: { paidAt: "desc" },
      limit: NEIGHBOURS,
    }).$;
  return combineLatest([newest$({ $lt: from }), paymentsOfDay$(database, day), newest$({ $gte: to })]).pipe(
    switchMap(([before, on, after]) => {
      const { inDrawer, inFigures } = takenByWrongClock({ before, on, after, isToday });
      return returnInstants$(database, [...inDrawer, ...inFigures]).pipe(
        map((instants) => {
          const linesOf = (payments: readonly Payment[]) =>
            usedLinesOf(
              payments.filter((payment) => !isReturnPayment(payment, instants)),
              currencyCode,
            );
          return { inDrawer: linesOf(inDrawer), inFigures: linesOf(inFigures) };
        }),
      );
    }),
  );
}

/**
 * When goods of these payments' orders came back. The money of a return is stamped by head office, so no till's clock made
 * it wrong; but its number is older than itself if the return was sent again on a later day.
 */
function returnInstants$(database: TillDatabase, payments: readonly Payment[]): Observable<ReadonlySet<string>> {
  if (payments.length === 0) return of(new Set<string>());
  const orderId = { $in: payments.map((payment) => payment.orderId) };
  return database.order_details
    .find({ selector: { orderId }, index: ["orderId", "detailNumber"] })
    .$.pipe(map(returnVisitInstants));
}

const paymentsOfDay$ = (database: TillDatabase, { businessDate, ...scope }: DayInScope) =>
  database.payments.find(paymentsQuery(scope, oneDay(businessDate))).$;

/** The days before today that have a payment, even a voided one, and no close. Oldest first, however long ago. */
export function missedDays$(
  database: TillDatabase,
  { today, ...scope }: ClosingScope & { readonly today: BusinessDate },
): Observable<readonly BusinessDate[]> {
  const before = businessDateRangeInZone(today, scope.zone).from;
  const earlierPayments$ = new Observable<void>((subscriber) =>
    database.feed.subscribe("payments", (changes) => {
      if (changes.some(({ after }) => after && (after as unknown as Payment).paidAt < before)) subscriber.next();
    }),
  );
  return combineLatest([
    allFiledClosings$(database, scope),
    earlierPayments$.pipe(
      startWith(undefined),
      map((): NextDays => new Map()),
    ),
  ]).pipe(
    switchMap(([filed, nextDays]) => {
      const closed = new Set(filed.filter(closesItsDay).map(({ closing }) => closing.businessDate));
      return from(tradedDaysExcept(database, scope, { closed, before, nextDays })).pipe(toArray());
    }),
  );
}

/** The first day with a payment since an instant, kept so that a close does not look every open day up again. */
type NextDays = Map<string, BusinessDate | undefined>;

/** Skips through the index over the closed days, and from each open day to the next: years of payments are not read. */
async function* tradedDaysExcept(
  database: TillDatabase,
  { brandId, storeId, zone }: ClosingScope,
  {
    closed,
    before,
    nextDays,
  }: { readonly closed: ReadonlySet<BusinessDate>; readonly before: string; readonly nextDays: NextDays },
): AsyncGenerator<BusinessDate> {
  let since = "";
  for (;;) {
    if (!nextDays.has(since)) {
      const payment = await database.payments
        .findOne({
          selector: { brandId, storeId, paidAt: { $gte: since, $lt: before } },
          index: ["brandId", "storeId", "paidAt"],
          sort: { paidAt: "asc" },
        })
        .exec();
      nextDays.set(since, payment && businessDateInZone(payment.paidAt, zone));
    }
    let day = nextDays.get(since);
    if (day === undefined) return;
    if (!closed.has(day)) yield day;
    do day = shiftBusinessDate(day, 1);
    while (closed.has(day));
    since = businessDateRangeInZone(day, zone).from;
  }
}

interface ClosingHistory {
  readonly rows: readonly DayClosing[];
  /** The rows whose count is not head office's, because it refused their correction. */
  readonly refusedCorrectionIds: readonly string[];
  /** There may be older closes. */
  readonly atCeiling: boolean;
}

/** Leaves out the closes that head office refused, for whatever reason. */
export const closingHistory$ = (
  database: TillDatabase,
  input: Branch & { readonly range?: Days | undefined },
): Observable<ClosingHistory> =>
  filedClosings$(database, { ...closingsQuery(input, input.range), limit: DAY_CLOSING_HISTORY_CEILING }).pipe(
    map((filed) => ({
      rows: filed.filter(({ standing }) => standing === "accepted" || standing === "waiting").map((one) => one.closing),
      refusedCorrectionIds: filed.filter((one) => one.correctionRefused).map(({ closing }) => closing.id),
      atCeiling: filed.length >= DAY_CLOSING_HISTORY_CEILING,
    })),
  );
