import { expect, test } from "vitest";
import { sample } from "#shared/business/testing/documents.ts";
import { buildRack, planBinAllocation, type ShelfLayout } from "#shared/business/workshop/rack.ts";

type Bin = readonly [label: string, row: number, column: number, capacity: number, held: number, active?: false];

const TWO_BY_THREE: ShelfLayout = {
  rows: { kind: "alpha", count: 2 },
  columns: { kind: "numeric", count: 3 },
  labelOrder: "row_first",
};

const rackOf = (layout: ShelfLayout | undefined, bins: readonly Bin[]) =>
  buildRack(layout, {
    shelves: bins.map(([label, rowIndex, columnIndex, capacity, , active = true]) =>
      sample("shelves", { id: label, label, rowIndex, columnIndex, capacity, active }),
    ),
    occupancy: new Map(bins.map(([label, , , , held]) => [label, held])),
  });

const labels = (cells: readonly { readonly label: string }[]) => cells.map(({ label }) => label);

const BINS: readonly Bin[] = [
  ["old A1", 0, 0, 2, 1, false],
  ["A1", 0, 0, 2, 3],
  ["A2", 0, 1, 2, 2],
  ["A3", 0, 2, 2, 3, false],
  ["A4", 0, 3, 2, 0, false],
  ["B1", 1, 0, 2, 1],
  ["B3", 1, 2, 2, 0],
  ["C1", 2, 0, 2, 0],
  ["C2", 2, 1, 2, 1, false],
];

test("the grid shows each position's active bin, and bins outside it are strays while active or occupied", () => {
  const rack = rackOf(TWO_BY_THREE, BINS);
  expect(rack.cells.map((row) => row.map(({ state }) => state))).toEqual([
    ["over", "full", "retired"],
    ["occupied", "missing", "empty"],
  ]);
  expect(rack).toMatchObject({
    rowHeaders: ["A", "B"],
    columnHeaders: ["1", "2", "3"],
    occupiedBins: 6,
    activeBins: 5,
  });
  expect(labels(rack.strays)).toEqual(["C1", "C2"]);
  expect(labels(rack.bins)).toEqual(["A1", "A2", "B1", "B3", "C1"]);
});

test("without a layout every active or occupied bin is a stray", () => {
  const rack = rackOf(undefined, BINS);
  expect(rack).toMatchObject({ layoutMissing: true, cells: [] });
  expect(labels(rack.strays)).toEqual(["old A1", "A1", "A2", "A3", "B1", "B3", "C1", "C2"]);
});

test.each<[string, number[], string[], string[]]>([
  ["an order stays together", [1, 0, 1], [], ["A2 emptiest", "A2 with_order", "A1 emptiest", "A1 all_full"]],
  ["a sibling's bin is filled first", [1, 0, 0], ["A1"], ["A1 with_order", "A2 emptiest"]],
  ["a full sibling's bin plays no part", [0, 0, 1], ["B1"], ["A1 emptiest"]],
  ["full bins take turns", [2, 2, 1], [], ["A1 all_full", "A2 all_full", "B1 all_full", "A1 all_full"]],
  ["the least crowded is measured against its capacity", [4, 3, 2], [], ["A2 all_full"]],
])("bins are suggested: %s", (_, [a1 = 0, a2 = 0, b1 = 0], siblings, expected) => {
  const { bins } = rackOf(TWO_BY_THREE, [
    ["A1", 0, 0, 2, a1],
    ["A2", 0, 1, 2, a2],
    ["B1", 1, 0, 1, b1],
  ]);
  const plan = planBinAllocation(bins, [...expected.keys()].map(String), siblings);
  expect(plan.map(({ cell, reason }) => `${cell.label} ${reason}`)).toEqual(expected);
});
