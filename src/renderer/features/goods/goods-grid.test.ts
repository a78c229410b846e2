/*
 * Checks the functions behind the variant grid on plain arrays of ids, without rendering: the
 * order of combinations, the moves of keys, and the choice of tab stops.
 */
import { expect, test } from "vitest";
import { combinations, gridStep, tabStopsOf } from "#ui/features/goods/goods-grid.ts";

test("the first option varies slowest, and retired values are left out", () => {
  const option = (...ids: string[]) => ({
    values: ids.map((id) => ({ id, label: id, code: id, active: id !== "retired" })),
  });
  const rows = combinations([option("slim", "wide"), option("S", "retired", "M")]);
  expect(rows.map((row) => row.map(({ id }) => id).join(" "))).toEqual(["slim S", "slim M", "wide S", "wide M"]);
  expect(combinations([])).toEqual([[]]);
});

/**
 * The gaps matter: from "a", right passes over one to "b" and down passes over one to "d". Below
 * "b" there are only gaps, so the focus stays.
 */
const LAYOUT = [
  ["a", undefined, "b"],
  [undefined, "c", undefined],
  ["d", "e", undefined],
];

test.each([
  ["a", "ArrowRight", "ltr", "b"],
  ["a", "ArrowLeft", "rtl", "b"],
  ["a", "ArrowLeft", "ltr", "a"],
  ["a", "ArrowDown", "ltr", "d"],
  ["b", "ArrowDown", "ltr", "b"],
  ["e", "Home", "ltr", "d"],
  ["d", "End", "rtl", "e"],
  ["a", "Tab", "ltr", undefined],
] as const)("from the cell %s, the key %s in %s moves to %s", (from, key, direction, to) => {
  expect(gridStep(LAYOUT, from, key, direction)).toBe(to);
});

test("Tab stops once in each group of cells that the arrow keys cannot leave", () => {
  // "c" leads down to "e", left to "d", up to "a" and right to "b", so one stop covers the layout.
  expect(tabStopsOf(LAYOUT, "c")).toEqual(["c"]);
  const split = [
    ["a", "b", undefined],
    [undefined, undefined, "lone"],
  ];
  // "lone" shares no row or column with the others.
  expect(tabStopsOf(split, undefined)).toEqual(["a", "lone"]);
  expect(tabStopsOf(split, "b")).toEqual(["b", "lone"]);
  expect(tabStopsOf(split, "lone")).toEqual(["lone", "a"]);
});
