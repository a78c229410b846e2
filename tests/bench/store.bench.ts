/*
 * Compares the till's document store with a bare counterpart at opening, writing, live queries and
 * a first replication. The database is filled once, and each question then runs in a newly started
 * browser that is killed after its answer. Most results are judged as a ratio to the bare figure,
 * the live queries by a fixed limit.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { PageUnderTest } from "../page-under-test.ts";
import { median } from "./keys.ts";

let store: PageUnderTest;
beforeAll(async () => {
  store = await PageUnderTest.serve("tests/pages/bench.ts");
  // The browser that fills the database is killed like the others, so the tests depend on the data
  // outliving it.
  await ask("fill()");
});
afterAll(() => store.close());

/** In a browser that has just started. */
async function ask<T>(question: string): Promise<T> {
  const page = await store.open();
  const answer = await page.evaluate<T>(question);
  await store.kill();
  return answer;
}

/** One line of the report, and the ratio that must stay below a limit. */
function beside(what: string, ours: number, floor: number): number {
  // 12 ms against a floor of 10 gives 1.20. Callers that ignore the result use this for the
  // printed line alone.
  const ratio = ours / floor;
  console.log(
    `${what.padEnd(58)} ${ours.toFixed(1).padStart(9)} ms   floor ${floor.toFixed(1).padStart(9)} ms   ${ratio.toFixed(2)}`,
  );
  return ratio;
}

test("opening a database of 50,000 documents", async () => {
  const [ours, bare]: [number[], number[]] = [[], []];
  for (let round = 0; round < 7; round++) {
    // The two kinds take turns, so a slow spell of the machine touches both.
    bare.push(await ask("openBare()"));
    ours.push(await ask("openOurs()"));
  }
  // The quickest of each: a browser that has just started is busy with much else.
  expect(beside("open with 50,000 orders", Math.min(...ours), Math.min(...bare))).toBeLessThan(1.5);
});

test("reading and writing", async () => {
  const figures = await ask<Record<"write" | "bareWrite" | "first" | "bareFirst" | "after", number[]>>("use()");
  expect(beside("a write with its outbox row", median(figures.write), median(figures.bareWrite))).toBeLessThan(1.5);
  beside("the newest 50 of 50,000, live: the first answer", median(figures.first), median(figures.bareFirst));
  // A live answer has no bare counterpart here, so the bare write serves as its floor.
  beside("the newest 50 of 50,000, live: from a write to its answer", median(figures.after), median(figures.bareWrite));
  expect(median(figures.first)).toBeLessThan(10);
  expect(median(figures.after)).toBeLessThan(10);
});

test("a first replication of 50,000 documents", async () => {
  const { ms, bareMs, longTasks } = await ask<{ ms: number; bareMs: number; longTasks: number[] }>("replicate()");
  console.log(
    `the page's thread was held for more than 50 ms ${longTasks.length} times ${longTasks.map(Math.round).join(" ")}`,
  );
  expect(beside("a first replication of 50,000 orders", ms, bareMs)).toBeLessThan(1.5);
  // An empty list means that no long task was reported, and a failure shows how long each one was.
  expect(longTasks).toEqual([]);
});
