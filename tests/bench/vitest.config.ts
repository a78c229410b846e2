import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    include: ["tests/bench/*.bench.ts"],
    environment: "node",
    testTimeout: 600_000,
    // The first benchmark after a change of the shop makes the cached till of `stocked-till.ts`.
    hookTimeout: 3_600_000,
    fileParallelism: false,
    reporters: ["default"],
    disableConsoleIntercept: true,
  },
});
