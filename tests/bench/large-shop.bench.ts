/*
 * Loads a bundled script into the page of one large till and calls its timing functions with the
 * name of a read. Some tests compare median read times as ratios, which depend less on the speed
 * of the machine. The others measure how long writes take while a read is under way.
 */
import { rolldown } from "rolldown";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { RunningTill } from "../running-till.ts";
import { startStockedTill } from "../stocked-till.ts";

let till: RunningTill;
beforeAll(async () => {
  till = await startStockedTill("large");
  const bundle = await rolldown({ input: "tests/pages/large-shop.ts", platform: "browser", logLevel: "warn" });
  // One chunk without imports, because the page evaluates the code as a plain script and not as a
  // module.
  const { output } = await bundle.generate({ format: "iife", codeSplitting: false });
  await till.page.evaluate(output[0].code);
});
afterAll(() => till?.stop());

interface Timed {
  readonly ms: number;
  readonly found: number;
}

/**
 * Rounds the index down: of 7 runs, 0.5 gives index 3, the fourth fastest. An empty list gives
 * NaN, which fails any comparison.
 */
const percentile = (values: readonly number[], share: number): number =>
  values.toSorted((a, b) => a - b)[Math.floor((values.length - 1) * share)] ?? NaN;

async function medianOf(read: string): Promise<number> {
  const runs: Timed[] = [];
  while (runs.length < 7) runs.push(await till.page.evaluate<Timed>(`timeRead("${read}")`));
  const ms = percentile(
    runs.map((run) => run.ms),
    0.5,
  );
  console.log(`${read.padEnd(32)} ${ms.toFixed(0).padStart(6)} ms   ${runs[0]?.found} documents`);
  // A read that finds little would look fast, so fewer than 400 documents fail the test.
  expect(runs[0]?.found).toBeGreaterThanOrEqual(400);
  return ms;
}

async function writesDuring(read: string) {
  const { ms, found, writes, heapBytes } = await till.page.evaluate<Timed & { writes: number[]; heapBytes: number }>(
    `timeWritesDuring("${read}")`,
  );
  const [median, p99, worst] = [percentile(writes, 0.5), percentile(writes, 0.99), Math.max(...writes)];
  console.log(
    `${read.padEnd(14)} ${(ms / 1000).toFixed(1).padStart(6)} s, ${found} found, heap ${(heapBytes / 1e6).toFixed(0)} MB;` +
      ` ${writes.length} writes: median ${median.toFixed(0)}, 99% ${p99.toFixed(0)}, worst ${worst.toFixed(0)} ms`,
  );
  return { median, p99, heapBytes };
}

test("the 400 newest of three years' garments", async () => {
  const floor = await medianOf("bareNewestDelivered");
  const [delivered, anyStatus] = [await medianOf("newestDelivered"), await medianOf("newestOfAnyStatus")];
  await medianOf("newestDeliveredWithoutArtisan");
  // Ours also freezes the rows, and takes a transaction for each page.
  expect(delivered / floor).toBeLessThan(2);
  expect(anyStatus / floor).toBeLessThan(5);
});

test("the payments of many orders cost the same for each order", async () => {
  // If 400 orders take 200 ms, one costs 0.5 ms, and 401 orders must then stay under 401 * 0.5 *
  // 1.5 = 300.75 ms.
  const perOrder = (await medianOf("paymentsOf400")) / 400;
  expect((await medianOf("paymentsOf401")) / 401 / perOrder).toBeLessThan(1.5);
  expect((await medianOf("paymentsOf5000")) / 5000 / perOrder).toBeLessThan(1.5);
});

test.each(["backup", "everyGarment", "everyDesign", "everyTile"])(
  "a write waits at most 50 ms for %s",
  async (read) => {
    const usual = await writesDuring("nothing");
    const { p99, heapBytes } = await writesDuring(read);
    // Only the wait that the read adds counts: 60 ms at 99% against a usual median of 15 ms gives
    // 45 and passes.
    expect(p99 - usual.median).toBeLessThan(50);
    expect(heapBytes).toBeLessThan(500e6);
  },
);
