/*
 * Runs seeded worlds on two kinds of disk and expects each to end without problems. The disk
 * factories keep the data apart from the port, so a till that restarts opens a new port on what it
 * had stored.
 */
import "fake-indexeddb/auto";
import { expect, test } from "vitest";
import { IndexedDbPort } from "#ui/db/store/indexed-db-port.ts";
import { MemoryDisk, MemoryPort } from "#ui/db/testing/memory-port.ts";
import { runSeeds } from "./run-seeds.ts";
import type { Disk } from "./world.ts";

// SEED=17 runs one seed and tells what happens in it; SEEDS=5000 FROM=300 runs that many, beginning with seed 300.
const {
  SEED,
  SEEDS = "300",
  FROM = "0",
} = import.meta.env as Readonly<Partial<Record<"SEED" | "SEEDS" | "FROM", string>>>;

const memoryDisk = (): Disk => {
  const disk = new MemoryDisk();
  return () => new MemoryPort(disk);
};
let disks = 0;
const indexedDbDisk = (): Disk => {
  // The name identifies the stored data, so each disk needs its own.
  const name = `disk-${++disks}`;
  return () => new IndexedDbPort(name);
};

// IndexedDB gets a thirtieth of the seeds, rounded up: 300 become 10, and 31 become 2.
test.each([
  ["in memory", memoryDisk, Number(SEEDS)],
  ["on IndexedDB", indexedDbDisk, Math.ceil(Number(SEEDS) / 30)],
])(
  "%s: every acknowledged write reaches head office or is listed as refused, and in the end all agree",
  async (_where, newDisk, count) => {
    // A single SEED overrides both counts and runs once on each kind of disk.
    const seeds = SEED === undefined ? Array.from({ length: count }, (_, at) => Number(FROM) + at) : [Number(SEED)];
    const outcomes = await runSeeds(seeds, newDisk, SEED === undefined ? undefined : (event) => console.log(event));

    const failures = outcomes.filter(({ problems }) => problems.length > 0);
    const report = failures
      .slice(0, 5)
      .map(({ seed, problems }) => [`SEED=${seed}`, ...problems.slice(0, 5)].join("\n  "));
    const again = "To run one alone: SEED=… npx vitest run simulation";
    expect(failures.length, `${failures.length} of ${seeds.length} seeds failed. ${again}\n${report.join("\n")}`).toBe(
      0,
    );
    // A world in which nothing happens would prove nothing.
    for (const { seed, promises, kills } of outcomes) {
      // The smaller of the two must be above zero, so a world without promises or without kills
      // fails.
      expect(Math.min(promises, kills), `What happened with seed ${seed}`).toBeGreaterThan(0);
    }
  },
  3_600_000,
);
