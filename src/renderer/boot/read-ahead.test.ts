import { expect, test } from "vitest";
import { readAhead } from "#ui/boot/read-ahead.ts";
import { earnedSpells$ } from "#ui/db/pay/earned-spells.ts";
import { onHandByVariant$ } from "#ui/db/stock/on-hand.ts";
import { openTestTill } from "#ui/db/testing/till.ts";

test("stock and earnings are there at once after the till has read ahead", async () => {
  const { database } = await openTestTill();
  const branch = { brandId: "brand", storeId: "store" };
  await readAhead(database, branch);
  const there: string[] = [];
  onHandByVariant$(database, branch).subscribe(() => there.push("stock"));
  earnedSpells$(database, branch).subscribe(() => there.push("earnings"));
  expect(there).toEqual(["stock", "earnings"]);
});
