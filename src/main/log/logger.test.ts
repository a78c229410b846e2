/*
 * Runs the logger on real temporary folders, where something in the way makes a step fail.
 * Settings and byte count live in the logger's module, so each test configures it anew.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { configureLog, logFilePath, logger } from "#main/log/logger.ts";

test("a full log starts a new file, and while it cannot, it still takes lines", () => {
  const folder = mkdtempSync(join(tmpdir(), "till-log-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const old = join(folder, "till.old.log");
  // Exactly the limit, so the next line of any length calls for a new file. It must exist before
  // `configureLog`, which reads its size.
  writeFileSync(join(folder, "till.log"), "x".repeat(5 * 1024 * 1024));
  configureLog({ folder, lowestLevel: "info" });

  // In the way of the renamed file.
  mkdirSync(old);
  // The rename fails, but the file is still below twice the limit, so the line goes to the end of
  // it.
  logger.info("app", "first");
  expect(readFileSync(logFilePath(), "utf8")).toMatch(/ \[app\] first\n$/);

  rmdirSync(old);
  logger.info("app", "second");
  expect(readFileSync(logFilePath(), "utf8")).toMatch(/^\S+ INFO  \[app\] second\n$/);
  expect(readFileSync(old, "utf8")).toMatch(/ first\n$/);
});

test("a folder for the log that cannot be made or read does not keep the till from starting", () => {
  const folder = mkdtempSync(join(tmpdir(), "till-log-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  writeFileSync(join(folder, "logs"), "a file in the way");
  configureLog({ folder: join(folder, "logs"), lowestLevel: "info" });
  expect(() => logger.info("app", "ready")).not.toThrow();
});
