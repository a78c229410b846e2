import { availableParallelism } from "node:os";
import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    silent: "passed-only",
    projects: [
      {
        test: {
          name: "domain",
          include: ["src/shared/**/*.test.ts", "src/bridge/**/*.test.ts", "src/pattern/**/*.test.ts"],
          environment: "node",
          isolate: false,
        },
      },
      {
        test: {
          name: "host",
          include: ["src/main/**/*.test.ts", "dev/**/*.test.ts", "tools/**/*.test.ts"],
          environment: "node",
          // Disks and threads are slow on a busy machine.
          testTimeout: 30_000,
          hookTimeout: 30_000,
        },
      },
      {
        test: {
          name: "pages",
          include: ["src/renderer/**/*.test.{ts,tsx}", "src/print/**/*.test.{ts,tsx}"],
          environment: "happy-dom",
          setupFiles: ["src/renderer/testing/wait-timeout.ts"],
          testTimeout: 30_000,
        },
      },
      {
        test: {
          name: "till",
          include: ["tests/**/*.test.ts"],
          environment: "node",
          testTimeout: 60_000,
          hookTimeout: 60_000,
          // Each file has its own head office, folders and ports, and a browser that takes about two cores.
          maxWorkers: Math.max(1, Math.min(4, Math.floor(availableParallelism() / 2))),
          // After the other projects, which use every core.
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
