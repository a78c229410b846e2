import { distinctUntilChanged, filter, map, Observable, tap } from "rxjs";
import { workKeyOf } from "#shared/business/pay/earned-twice.ts";
import { earnedAtBranch, type EarnedSpell, EarningsTally } from "#shared/business/pay/earnings-tally.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import { DAY_MS } from "#shared/constants/durations.ts";
import { currentTime } from "#shared/utils/current-time.ts";
import { addMoney } from "#shared/utils/money.ts";
import { type Branch, keptForSession } from "#ui/db/branch-reads.ts";
import { newId } from "#ui/db/ids.ts";
import { followDocuments } from "#ui/db/projection.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

const RECENT_WORK_DAYS = 120;
const PROGRESS_STEP = 5000;

export interface EarnedSpells {
  /** May be the same object in every emission, changed in place. */
  readonly earnings: EarningsTally;
}

interface BranchEarnings extends EarnedSpells {
  /** Maps each spell that earned in the last `RECENT_WORK_DAYS` to its `workKeyOf`. Mutated in place. */
  readonly recentWork: ReadonlyMap<string, string>;
}

/**
 * Everything that was ever earned at the branch. Years of spells take seconds to read, so they are read once, and then
 * the change feed keeps them current, however old a spell is when it arrives.
 */
export const earnedSpells$ = (database: TillDatabase, branch: Branch): Observable<BranchEarnings> =>
  earningsOrProgress$(database, branch).pipe(filter((state) => typeof state !== "number"));

/** Emits how many spells `earnedSpells$` has read so far, then `null` when it is done. A short read emits no counts. */
export const spellsReadSoFar$ = (database: TillDatabase, branch: Branch): Observable<number | null> =>
  earningsOrProgress$(database, branch).pipe(
    map((state) => (typeof state === "number" ? state : null)),
    distinctUntilChanged(),
  );

const earningsOrProgress$ = keptForSession(
  (database, { brandId, storeId }) =>
    new Observable<BranchEarnings | number>((subscriber) => {
      const earnings = new EarningsTally();
      const recentWork = new Map<string, string>();
      const recentSince = new Date(currentTime() - RECENT_WORK_DAYS * DAY_MS).toISOString();
      let isRead = false;
      let spellsRead = 0;

      const earnedBy = (spell: DesignerAssignment | undefined) =>
        spell?.brandId === brandId ? earnedAtBranch(spell, storeId) : undefined;

      function visit(id: string, spell: DesignerAssignment | undefined, summed?: DesignerAssignment): void {
        const earned = earnedBy(spell);
        earnings.separate(id, earnedBy(summed));
        earnings.set(id, earned);
        if (spell?.endedAt && earned && spell.endedAt >= recentSince) recentWork.set(id, workKeyOf(spell));
        else recentWork.delete(id);
        if (!isRead && ++spellsRead % PROGRESS_STEP === 0) subscriber.next(spellsRead);
      }

      return followDocuments(database, "designer_assignments", visit, {
        name: `${import.meta.url} ${brandId} ${storeId}`,
        since: recentSince,
        start: () => new Map<string, EarnedSpell>(),
        add(sum, spell) {
          const earned = earnedBy(spell);
          if (earned) addEarned(sum, spell.id, earned);
        },
        take(sum) {
          for (const [id, earned] of sum) earnings.set(earned.isSetByHand ? id : newId(), earned);
        },
      })
        .pipe(
          tap(() => (isRead = true)),
          map(() => ({ earnings, recentWork })),
        )
        .subscribe(subscriber);
    }),
);

/** All that one artisan earned becomes one entry, except spells priced by hand, which the ledger counts one by one. */
function addEarned(sum: Map<string, EarnedSpell>, spellId: string, earned: EarnedSpell): void {
  const { designerId, commissionAmount, isSetByHand } = earned;
  const entry = isSetByHand ? spellId : `${designerId} ${commissionAmount.currencyCode}`;
  const others = sum.get(entry)?.commissionAmount;
  sum.set(entry, others ? { ...earned, commissionAmount: addMoney(others, commissionAmount) } : earned);
}

/** Reads one person's spells only, so that they need not wait for everybody's work to be read. */
export const earnedSpellsOf$ = (
  database: TillDatabase,
  { brandId, storeId }: Branch,
  designerId: string,
): Observable<EarnedSpells> =>
  database.designer_assignments
    .find({ selector: { brandId, designerId, outcome: "completed" }, index: ["brandId", "designerId", "outcome"] })
    .$.pipe(
      map((spells) => {
        const earnings = new EarningsTally();
        for (const spell of spells) earnings.set(spell.id, earnedAtBranch(spell, storeId));
        return { earnings };
      }),
    );
