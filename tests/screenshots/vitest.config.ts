import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    include: ["tests/screenshots/*.shots.ts"],
    environment: "node",
    testTimeout: 1_200_000,
    maxConcurrency: 3,
    reporters: ["default"],
    disableConsoleIntercept: true,
  },
});
