import { map, type Observable, of, switchMap } from "rxjs";
import { earnsPerGarment } from "#shared/business/pay/artisan-pay.ts";
import { netPayCorrections } from "#shared/business/pay/corrections.ts";
import type { RosterEntry } from "#shared/business/workshop/roster.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { DesignerPayCorrection } from "#shared/collections/designer-pay-correction/designer-pay-correction.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { DAY_MS } from "#shared/constants/durations.ts";
import { currentTime } from "#shared/utils/current-time.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { type Money, money, sumMoney } from "#shared/utils/money.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { type Branch, keptForSession } from "#ui/db/branch-reads.ts";
import type { Condition } from "#ui/db/store/query.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { type DayRange, instantBounds, isWithinBounds } from "#ui/db/workshop/garment-rows.ts";
import { type HoldingCounts, withLoad } from "#ui/db/workshop/roster.ts";

export interface ArtisanSummary extends RosterEntry {
  /** How many spells the artisan completed at this branch in the period. */
  readonly finished: number;
  /** False for a salaried artisan. */
  readonly earnsPerGarment: boolean;
  readonly earned: Money;
  readonly rateOverridesBrand: boolean;
}

/** The spells that were completed at the branch on the days of `range`. */
export function finishedSpells$(
  database: TillDatabase,
  { brandId, storeId, zone, range }: Branch & { readonly zone: TradingZone; readonly range: DayRange },
): Observable<readonly DesignerAssignment[]> {
  const bounds = instantBounds(range, zone);
  const readPeriod$ = completedSpells$(database, { brandId, storeId }, bounds);
  const kept = [ONE_MONTH, TWO_MONTHS].find(({ since }) => since() <= bounds.$gte);
  if (!kept) return readPeriod$;
  return kept.spells$(database, { brandId, storeId }).pipe(
    switchMap(({ since, spells }) =>
      // The clock may have been wrong when the kept read started.
      since > bounds.$gte ? readPeriod$ : of(spells.filter(({ endedAt = "" }) => isWithinBounds(endedAt, bounds))),
    ),
  );
}

/** By name. A correction counts in the period in which its step was finished, whenever it was made. */
export function summariseArtisans(
  people: readonly User[],
  holding: HoldingCounts,
  spells: readonly DesignerAssignment[],
  corrections: readonly DesignerPayCorrection[],
  currencyCode: CurrencyCode,
): ArtisanSummary[] {
  const inView = new Set(spells.map(({ id }) => id));
  const spellsOf = groupBy(spells, ({ designerId }) => designerId);
  const correctionsOf = groupBy(
    corrections.filter(({ designerAssignmentId }) => inView.has(designerAssignmentId)),
    ({ designerId }) => designerId,
  );
  return withLoad(people, holding).map(({ user, holdingNow }) => {
    const finished = spellsOf.get(user.id) ?? [];
    const corrected = money(netPayCorrections(correctionsOf.get(user.id) ?? []), currencyCode);
    return {
      user,
      holdingNow,
      finished: finished.length,
      earnsPerGarment: earnsPerGarment(user.compensationModel, user.role),
      earned: sumMoney([...finished.flatMap((spell) => spell.commissionAmount ?? []), corrected], currencyCode),
      rateOverridesBrand: user.commissionRate !== undefined,
    };
  });
}

/** A busy shop completes thousands of spells a month: too many to read each time the station opens. */
function keptSpells(days: number) {
  const since = () => new Date(currentTime() - days * DAY_MS).toISOString();
  return {
    since,
    spells$: keptForSession((database, branch) => {
      const start = since();
      return completedSpells$(database, branch, { $gte: start }).pipe(map((spells) => ({ since: start, spells })));
    }),
  };
}

/** Covers the last thirty days and this month, in any time zone. */
export const ONE_MONTH = keptSpells(31);
/** Also covers last month. It is a separate read, so that opening the station does not wait for it. */
export const TWO_MONTHS = keptSpells(63);

const completedSpells$ = (database: TillDatabase, branch: Branch, endedAt: Condition<string>) =>
  database.designer_assignments.find({
    selector: { ...branch, outcome: "completed", endedAt },
    index: ["brandId", "storeId", "outcome", "endedAt"],
  }).$;
