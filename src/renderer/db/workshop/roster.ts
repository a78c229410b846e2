import { combineLatest, map, type Observable } from "rxjs";
import { ARTISAN_COLLATOR, stationedAt } from "#shared/business/pay/artisan-pay.ts";
import type { RosterEntry } from "#shared/business/workshop/roster.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { DesignerRole } from "#shared/constants/roles.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { garmentsInStatuses$ } from "#ui/db/workshop/garments-in-shop.ts";

/** Who can be given work at a branch, each list by name. */
export type AssignableRoster = Readonly<Record<"hand" | "digital" | "master", readonly RosterEntry[]>>;

/** How many of the branch's garments each artisan holds, by the artisan's id. */
export type HoldingCounts = ReadonlyMap<string, number>;

export const assignableRoster$ = (database: TillDatabase, branch: Branch): Observable<AssignableRoster> =>
  combineLatest([
    artisans$(database, { ...branch, role: "hand_designer" }),
    artisans$(database, { ...branch, role: "digital_designer" }),
    artisans$(database, { ...branch, role: "master" }),
    holdingNow$(database, branch),
  ]).pipe(
    map(([hand, digital, master, holding]) => ({
      hand: withLoad(hand, holding),
      digital: withLoad(digital, holding),
      master: withLoad(master, holding),
    })),
  );

export const artisans$ = (
  database: TillDatabase,
  { brandId, storeId, role }: Branch & { readonly role: DesignerRole },
): Observable<readonly User[]> =>
  database.users
    .find({ selector: { deletedAt: "", brandId, role }, index: ["deletedAt", "brandId", "role"] })
    .$.pipe(map((people) => people.filter((person) => person.active && stationedAt(person, storeId))));

export const holdingNow$ = (database: TillDatabase, branch: Branch): Observable<HoldingCounts> =>
  garmentsInStatuses$(database, branch, ["with_designer"]).pipe(
    map((rows) => {
      const counts = new Map<string, number>();
      for (const { garment } of rows) {
        if (garment.designerId) counts.set(garment.designerId, (counts.get(garment.designerId) ?? 0) + 1);
      }
      return counts;
    }),
  );

export const withLoad = (people: readonly User[], holding: HoldingCounts): RosterEntry[] =>
  people
    .toSorted((a, b) => ARTISAN_COLLATOR.compare(a.name, b.name) || (a.id < b.id ? -1 : 1))
    .map((user) => ({ user, holdingNow: holding.get(user.id) ?? 0 }));
