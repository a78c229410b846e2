import { concat, firstValueFrom, NEVER, of, tap } from "rxjs";
import { expect, test } from "vitest";
import { keptForSession, startAhead } from "#ui/db/branch-reads.ts";
import { openTestTill } from "#ui/db/testing/till.ts";

test("a read that every sign-in starts ahead is read once, runs on, and gathers no subscribers", async () => {
  const { database } = await openTestTill();
  const counts = { reads: 0, subscribers: 0 };
  const countedAs = (key: keyof typeof counts) =>
    tap<string>({ subscribe: () => counts[key]++, finalize: () => counts[key]-- });
  const rack$ = keptForSession(() => concat(of("rack"), NEVER).pipe(countedAs("reads")));
  const read = rack$(database, { brandId: "brand", storeId: "store" });

  for (let signIn = 0; signIn < 3; signIn++) void startAhead(read.pipe(countedAs("subscribers")));
  expect(counts).toEqual({ reads: 1, subscribers: 0 });
  expect(await firstValueFrom(read)).toBe("rack");
});
