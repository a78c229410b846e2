/*
 * Checks how ticksOf picks, measures and labels ruler marks.
 */
import { expect, it } from "vitest";
import { ticksOf } from "#ui/builder/canvas/paint/rulers.ts";

it.each([
  [1, "mm", "0 | | | | 100 |"],
  [4, "mm", "0 + 20 +"],
  [1, "in", "0 | | | | 5"],
  [80, "cm", "0 0.1"],
] as const)("divides a ruler at %d px per mm in %s", (scale, unit, expected) => {
  const ticks = ticksOf(30, 160, scale, unit);
  // Each tick becomes its number, or "+" for the longer middle mark and "|" for a short one.
  expect(ticks.map(({ label, length }) => label ?? (length === 9 ? "+" : "|")).join(" ")).toBe(expected);
});

it("leaves out a number that would touch the corner", () => {
  // At 24 px the zero keeps its number; one pixel nearer the corner it is a bare tick.
  expect([23, 24].map((origin) => ticksOf(origin, 30, 1, "mm")[0]?.label)).toEqual([undefined, "0"]);
});
