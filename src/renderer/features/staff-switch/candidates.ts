/*
 * Streams the people who may take over the till at one branch, split into the branch's own staff
 * and head office. The brand and store rows come first, because they give the trading zone that
 * decides which day the clock board is read for. Users and board are then combined, so a change in
 * either gives a new list. Sorting by name comes before sorting by arrival, and the second sort
 * relies on the first.
 */
import { combineLatest, map, of, switchMap } from "rxjs";
import type { ClockState } from "#shared/business/attendance/punches.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { LanguageCode } from "#shared/constants/languages.ts";
import { hasBrandWideStoreAccess } from "#shared/constants/roles.ts";
import { todayBusinessDate } from "#shared/utils/business-date.ts";
import { compareInstants } from "#shared/utils/instants.ts";
import { storeTradingZone } from "#shared/utils/trading-zone.ts";
import { brandAndStore$, clockBoard$, liveUsers$ } from "#ui/db/attendance/board.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import type { BranchClock } from "#ui/features/attendance/punch-texts.ts";
import type { LiveQuery } from "#ui/hooks/live-reads.ts";
import { mayTakeOverTill } from "#ui/session/reach.ts";

export interface Candidate extends Pick<User, "id" | "name" | "role"> {
  /** Only for a person who is on the branch's clock today. */
  readonly clock: ClockState | undefined;
}

export interface SwitchCandidates extends BranchClock {
  readonly storeName: string;
  /** Those who are clocked in come first, the earliest first. */
  readonly branch: readonly Candidate[];
  /** Users whose role gives access to every branch. */
  readonly headOffice: readonly Candidate[];
}

/** The users who may take over the till at a branch, sorted by name for the interface language. */
export const switchCandidates$: LiveQuery<
  Branch & { readonly language: LanguageCode },
  SwitchCandidates | undefined
> = (database, { language, ...branch }) =>
  brandAndStore$(database, branch).pipe(
    switchMap(([brand, store]) => {
      // Without either row there is neither a zone nor a store to check people against, so the
      // answer is `undefined` and not an empty list.
      if (!brand || !store) return of(undefined);
      const zone = storeTradingZone(brand, store);
      const board$ = clockBoard$(database, { ...branch, today: todayBusinessDate(zone) });
      return combineLatest([liveUsers$(database, brand.id), board$]).pipe(
        map(([users, board]) => {
          // Without a board the map is empty, so each `clock` becomes `undefined`.
          const states = new Map(board?.rows.map(({ user, state }) => [user.id, state]));
          const people = users
            .filter((user) => user.active && mayTakeOverTill(user, store))
            .map(({ id, name, role }) => ({ id, name, role, clock: states.get(id) }))
            .sort((one, other) => one.name.localeCompare(other.name, language));
          // `filter` returns a new array, so sorting the branch by arrival leaves `people` as it
          // is. Those whose arrival compares equal keep their order by name, because the sort is
          // stable.
          return {
            storeName: store.name,
            zone,
            countryCode: brand.countryCode,
            branch: people.filter(({ role }) => !hasBrandWideStoreAccess(role)).sort(byArrival),
            headOffice: people.filter(({ role }) => hasBrandWideStoreAccess(role)),
          };
        }),
      );
    }),
  );

/**
 * If only `one` is clocked in, the result is 0 - 1 = -1 and `one` comes first. Two people who are
 * out give 0, whether they have left, never came or have no clock.
 */
function byArrival({ clock: one }: Candidate, { clock: other }: Candidate): number {
  if (one?.clockedIn && other?.clockedIn) return compareInstants(one.since, other.since);
  return Number(other?.clockedIn === true) - Number(one?.clockedIn === true);
}
