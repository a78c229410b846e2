import { expect, onTestFinished, test } from "vitest";
import { standInForHost } from "#ui/testing/host.ts";
import { Clock } from "./clock.ts";
import { WorkshopWorld } from "./workshop-world.ts";

// SEED=17 runs one seed and tells what happens in it; SEEDS=5000 FROM=300 runs that many, beginning with seed 300.
const {
  SEED,
  SEEDS = "60",
  FROM = "0",
} = import.meta.env as Readonly<Partial<Record<"SEED" | "SEEDS" | "FROM", string>>>;
const EVENTS = 300;

test("on two tills a garment has one open spell, leaves its bin when handed over, and its work is paid once", async () => {
  const clock = new Clock();
  const giveTimeBack = clock.install();
  onTestFinished(giveTimeBack);
  const seeds =
    SEED === undefined ? Array.from({ length: Number(SEEDS) }, (_, at) => Number(FROM) + at) : [Number(SEED)];
  const problems: string[] = [];
  const totals = { kills: 0, earned: 0, delivered: 0 };
  let earnedTwice = 0;
  for (const seed of seeds) {
    clock.reset(Date.UTC(2026, 0, 1));
    standInForHost({});
    const world = new WorkshopWorld(seed, clock, SEED === undefined ? undefined : (event) => console.log(event));
    await world.run(EVENTS);
    problems.push(...world.books.problems.map((problem) => `SEED=${seed} ${problem}`));
    earnedTwice += world.books.earnedTwice;
    totals.kills += world.kills;
    totals.earned += world.books.earned.size;
    totals.delivered += world.books.delivered.size;
  }
  expect(problems).toEqual([]);
  if (SEED !== undefined) return;
  // A world in which nothing happens would prove nothing.
  for (const [what, count] of Object.entries(totals)) expect(count, `How many ${what}`).toBeGreaterThan(seeds.length);
  expect(earnedTwice, "How often work was earned twice").toBeGreaterThanOrEqual(Math.floor(seeds.length / 10));
}, 3_600_000);
