import {
  combineLatest,
  defer,
  distinctUntilChanged,
  firstValueFrom,
  map,
  type Observable,
  of,
  Subject,
  switchMap,
  tap,
} from "rxjs";
import { stationedAt } from "#shared/business/pay/artisan-pay.ts";
import { composeLedger, type PayoutLedger } from "#shared/business/pay/payout-ledger.ts";
import { payoutRosterFor } from "#shared/business/pay/payout-roster.ts";
import type { AccrualBasis } from "#shared/business/pay/salary-accrual.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import { type Branch, startAhead } from "#ui/db/branch-reads.ts";
import { branchCorrections$ } from "#ui/db/pay/corrections.ts";
import { earnedSpells$, earnedSpellsOf$ } from "#ui/db/pay/earned-spells.ts";
import { branchPayoutDocuments$ } from "#ui/db/pay/payouts.ts";
import { salaryAdjustments$, wagePlaces$ } from "#ui/db/pay/wages.ts";
import { leftOut$, needsNewerBuild$, pulledInFull$ } from "#ui/db/replication/pull-state.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Must name everything that the ledger reads: while it loads, long reads of any other collection are paused. */
export const LEDGER_COLLECTIONS = [
  "users",
  "designer_assignments",
  "designer_payments",
  "designer_pay_corrections",
  "salary_adjustments",
  "wage_places",
] as const;

export interface LedgerScope extends Branch, AccrualBasis {
  /** Limits the ledger to this one person. */
  readonly designerId?: string | undefined;
}

/** A person whose record this build cannot read has no figure. Any other unreadable record stops everybody's. */
const SHARED_BY_ALL = LEDGER_COLLECTIONS.filter((name) => name !== "users");

/** Until this is true, a till may have somebody's work but not yet their payouts, and would pay them a second time. */
export const ledgerArrived$ = (database: TillDatabase, branch: Branch): Observable<boolean> =>
  combineLatest([pulledInFull$(database, branch, SHARED_BY_ALL), leftOut$(database, branch, "users")]).pipe(
    map(([isFull, unreadablePeople]) => isFull && unreadablePeople !== undefined),
    distinctUntilChanged(),
  );

/** Whether the ledger cannot arrive before the till is updated. */
export const ledgerNeedsUpdate$ = (database: TillDatabase, branch: Branch): Observable<boolean> =>
  needsNewerBuild$(database, branch, LEDGER_COLLECTIONS);

/** Emits `null` until the ledger has arrived. */
export const payoutLedger$ = (database: TillDatabase, scope: LedgerScope): Observable<PayoutLedger | null> =>
  ledgerArrived$(database, scope).pipe(
    switchMap((hasArrived) => (hasArrived ? aheadOfOtherReads(database, composed$(database, scope)) : of(null))),
  );

/** Reads nothing while a screen shows the ledger: the two share their live queries. */
export const readLedgerOnce = (database: TillDatabase, scope: LedgerScope): Promise<PayoutLedger | null> =>
  firstValueFrom(payoutLedger$(database, scope));

/** Preloads the ledger's large inputs. */
export const prepareLedger = (database: TillDatabase, branch: Branch): Promise<void> =>
  startAhead(...[earnedSpells$, branchPayoutDocuments$, branchCorrections$].map((read) => read(database, branch)));

/** Pauses the long reads of other collections, which follow a sign-in, for as long as somebody waits for the ledger. */
const aheadOfOtherReads = (database: TillDatabase, ledger$: Observable<PayoutLedger>): Observable<PayoutLedger> =>
  defer(() => {
    const waitEnded$ = new Subject<void>();
    const endWait = () => waitEnded$.next();
    void database.aheadOfLongReads(firstValueFrom(waitEnded$), LEDGER_COLLECTIONS);
    return ledger$.pipe(tap({ next: endWait, finalize: endWait }));
  });

const composed$ = (database: TillDatabase, scope: LedgerScope): Observable<PayoutLedger> =>
  combineLatest([
    roster$(database, scope),
    scope.designerId ? earnedSpellsOf$(database, scope, scope.designerId) : earnedSpells$(database, scope),
    branchPayoutDocuments$(database, scope),
    branchCorrections$(database, scope),
  ]).pipe(
    map(([people, { earnings }, payouts, corrections]) =>
      composeLedger({ ...people, earnings, payouts, corrections, currencyCode: scope.currencyCode }),
    ),
  );

/** A separate stage, so that a payout does not recompute everybody's wage. */
function roster$(database: TillDatabase, { brandId, designerId, ...scope }: LedgerScope) {
  const people = database.users.find({
    selector: { deletedAt: "", brandId },
    index: ["deletedAt", "brandId", "role"],
  });
  return combineLatest([
    people.$,
    salaryAdjustments$(database, brandId),
    wagePlaces$(database, brandId),
    leftOut$(database, { brandId, storeId: scope.storeId }, "users"),
  ]).pipe(
    map(([users, adjustments, places, leftOut = []]) => {
      const isListed = (id: string) => !designerId || id === designerId;
      const isReadable = ({ id }: User) => !leftOut.includes(id);
      const listed = users.filter(({ id }) => isListed(id));
      const unreadable = listed.filter((user) => !isReadable(user) && stationedAt(user, scope.storeId));
      const known = new Set(users.map(({ id }) => id));
      return {
        roster: payoutRosterFor(listed.filter(isReadable), adjustments, places, scope),
        unreadable,
        lacksPeople: unreadable.length > 0 || leftOut.some((id) => isListed(id) && !known.has(id)),
      };
    }),
  );
}
