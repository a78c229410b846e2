import { distinctUntilChanged, filter, map, Observable, tap } from "rxjs";
import { workKeyOf } from "#shared/business/pay/earned-twice.ts";
import { earnedAtBranch, EarningsTally } from "#shared/business/pay/earnings-tally.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import { DAY_MS } from "#shared/constants/durations.ts";
import { currentTime } from "#shared/utils/current-time.ts";
import { type Branch, keptForSession } from "#ui/db/branch-reads.ts";
import { followDocuments } from "#ui/db/projection.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

const RECENT_WORK_DAYS = 120;
const PROGRESS_STEP = 5000;

interface EarnedSpells {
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

      function visit(id: string, document: DesignerAssignment | undefined): void {
        const spell = document?.brandId === brandId ? document : undefined;
        const earned = spell && earnedAtBranch(spell, storeId);
        earnings.set(id, earned);
        if (spell?.endedAt && earned && spell.endedAt >= recentSince) recentWork.set(id, workKeyOf(spell));
        else recentWork.delete(id);
        if (!isRead && ++spellsRead % PROGRESS_STEP === 0) subscriber.next(spellsRead);
      }

      return followDocuments(database, "designer_assignments", visit, { inAnyOrder: true })
        .pipe(
          tap(() => (isRead = true)),
          map(() => ({ earnings, recentWork })),
        )
        .subscribe(subscriber);
    }),
);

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
