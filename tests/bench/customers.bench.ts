/*
 * Types three searches, two names and a number, into the long customer list of one till and checks
 * the median wait of all typed characters together.
 */
import { expect, test } from "vitest";
import { openListOfThousands, typeAndWatch } from "../customer-list.ts";
import { TillPages } from "../till-page.ts";
import { median } from "./keys.ts";
import { recordWait } from "./waits.ts";

const LIMIT_MS = 50;

test("among thirty thousand customers a letter shows with its matches within 50 ms", async () => {
  const till = await TillPages.serve();
  try {
    const page = await openListOfThousands(till);
    const times: number[] = [];
    for (const text of ["haddad ahm", "كاظمي بلال", "0912 765 4321"]) {
      times.push(...(await typeAndWatch(page, text)).map(({ ms }) => ms));
    }
    // Called before the expectation, which throws, so a run over the limit is recorded too.
    recordWait("Customers: a letter of a search", { any: median(times) }, LIMIT_MS);
    expect(median(times)).toBeLessThan(LIMIT_MS);
  } finally {
    await till.close();
  }
});
