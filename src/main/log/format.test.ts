/*
 * Pins the exact text that `formatLine` gives for one fixed time, level and scope, including where
 * it cuts a field and how it writes details.
 */
import { expect, test } from "vitest";
import { formatLine } from "#main/log/format.ts";

const at = new Date("2026-01-05T09:30:00.000Z");
const line = (message: string, detail?: unknown) => formatLine(at, "warn", "security", message, detail);

test("a line carries time, padded level, scope, message and details", () => {
  expect(line("permission request denied", { permission: 'me"dia', tries: 0, again: false, by: null })).toBe(
    '2026-01-05T09:30:00.000Z WARN  [security] permission request denied permission="me\\"dia" tries=0 again=false by=null',
  );
});

test("no field can split a line or grow it without bound", () => {
  expect(line("one\ntwo\tthree")).toContain("one two three");
  expect(line("x".repeat(2500))).toMatch(/ x{2000}…\[truncated\]$/);
  expect(line("x".repeat(2000))).toMatch(/ x{2000}$/);
});

test("details beyond the first 24 are only counted, and undefined ones are skipped", () => {
  // `k0` is undefined but still takes one of the 24 places. So 23 pairs are written, and 25 - 24 =
  // 1 is counted as omitted, which makes 24 parts in all.
  const many = Object.fromEntries(Array.from({ length: 25 }, (_, i) => [`k${i}`, i === 0 ? undefined : i]));
  const written = line("m", many).split(" m ")[1]!.split(" ");
  expect(written).toHaveLength(24);
  expect(written.at(-1)).toBe("__omitted=1");
  expect(line("m", ["a list is no record"])).toMatch(/ m$/);
});
