import { availableParallelism } from "node:os";
import { defineConfig } from "vitest/config";
import { BaseSequencer, type TestSpecification } from "vitest/node";

/** Whole days and lives by chance, in Node alone. */
const RANDOM_DAYS = ["tests/fiscal-day.test.ts", "tests/pages/**/*.test.ts"];

const BUILDER = "src/renderer/builder/**/*.test.ts";

/** Waits of one second, the default, fail by chance on a busy machine. */
const PATIENT = { setupFiles: ["tests/patient-waits.ts"], expect: { poll: { timeout: 15_000 } } };

/**
 * From version 25 on Node has a `localStorage` of its own, which is undefined without a file and keeps the document's
 * stand-in from supplying one. Node 20 refuses the option.
 */
const WITHOUT_NODES_STORAGE = "localStorage" in globalThis ? ["--no-experimental-webstorage"] : [];

/** The files that take longest. In a fresh checkout nothing else tells them from short ones. */
const LONG_FILES =
  /\/(?:simulation|order-life|build-shop|chromium-shell|week|backup|printing|small-windows|papers|amend-order|stranger|first-morning)\.test\.ts$/;

/** Starts the longest files of each group first, so that none runs alone at its end. */
class LongFilesFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const isLong = ({ moduleId }: TestSpecification) => LONG_FILES.test(moduleId);
    const sorted = await super.sort(files);
    return [...sorted.filter(isLong), ...sorted.filter((file) => !isLong(file))];
  }
}

export default defineConfig({
  test: {
    silent: "passed-only",
    sequence: { sequencer: LongFilesFirst },
    projects: [
      {
        test: {
          name: "domain",
          include: ["src/shared/**/*.test.ts", "src/bridge/**/*.test.ts", "src/pattern/**/*.test.ts"],
          environment: "node",
          isolate: false,
          testTimeout: 30_000,
        },
      },
      {
        test: {
          name: "host",
          include: ["src/main/**/*.test.ts", "dev/**/*.test.ts", "tools/**/*.test.ts", ...RANDOM_DAYS],
          environment: "node",
          ...PATIENT,
          // Disks and threads are slow on a busy machine.
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
      {
        test: {
          // What pages do without a document, whose stand-in takes a second to load. A file that needs it all the same
          // begins with "@vitest-environment happy-dom".
          name: "records",
          include: ["src/renderer/**/*.test.ts"],
          exclude: [BUILDER],
          environment: "node",
          execArgv: WITHOUT_NODES_STORAGE,
          isolate: false,
          ...PATIENT,
          testTimeout: 30_000,
        },
      },
      {
        test: {
          name: "pages",
          // Starts a file in half the time of other pools.
          pool: "vmThreads",
          include: ["src/renderer/**/*.test.tsx", "src/print/**/*.test.{ts,tsx}", BUILDER],
          environment: "happy-dom",
          ...PATIENT,
          testTimeout: 30_000,
        },
      },
      {
        test: {
          name: "till",
          include: ["tests/**/*.test.ts"],
          exclude: RANDOM_DAYS,
          environment: "node",
          ...PATIENT,
          // Limits are for tests that hang. A busy machine takes four times as long as a quiet one.
          testTimeout: 300_000,
          hookTimeout: 300_000,
          // Each file has its own head office, folders and ports, and a browser that takes more than one core.
          maxWorkers: Math.max(1, Math.min(5, Math.floor(availableParallelism() * 0.65))),
          // After the other projects, which use every core.
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
