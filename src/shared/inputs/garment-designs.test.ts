/*
 * Tests the garment design schema from one valid design: first that it is accepted, then that
 * changes to it are refused with exact issues.
 */
import { expect, test } from "vitest";
import { createGarmentDesignSchema } from "#shared/inputs/garment-designs.ts";
import { outcomeOf } from "#shared/inputs/testing.ts";

const tile = { id: "t1", code: "R-1", kind: "strip", widthUnits: 1, heightUnits: 1, paths: ["M0 0L1 1"] };
const code = { groupId: "hem", code: "R-1", found: true };
/**
 * The "collar" group has no tile, which is valid: a link group may stay unassigned.
 */
const state = {
  params: [{ key: "chest", value: 500 }],
  groupAssignments: [{ groupId: "hem", tileId: "t1" }, { groupId: "collar" }],
  linkMap: [],
  includeOutlines: false,
  unit: "mm",
  exportOptions: { infoBlock: true, cropMarks: false, workspaceGuides: false },
  locked: [],
};
const design = {
  id: "d1",
  orderId: "o1",
  orderDetailId: "g1",
  storeId: "s1",
  designRevision: 1,
  cause: "order",
  setId: "p1",
  setName: "Kurta",
  templateId: "kurta",
  templateVersion: 1,
  state,
  tiles: [tile],
  codes: [code],
  drawingKey: "1c2ba782c97901",
};
/**
 * No tile here has the id "t9". Used twice in one row, it triggers both the repeated group and the
 * missing tile.
 */
const missing = { groupId: "hem", tileId: "t9" };

// The name loses its outer spaces, and the extra keys disappear both at the top level and inside a
// tile.
test("accepts a design, and drops undeclared fields", () => {
  const input = { ...design, setName: " Kurta ", createdById: "u1", tiles: [{ ...tile, active: true }] };
  expect(outcomeOf(createGarmentDesignSchema, input)).toStrictEqual(design);
});

// The fields replace those of the valid design. In the last row, two tiles with four paths of
// 199,000 characters make 1,592,000 in all; their ids differ, so size is the only issue.
test.each([
  ["a later revision", { designRevision: 2 }, ["designRevision: The design written with the order is version 1."]],
  ["an amendment of nothing", { cause: "amend" }, ["designRevision: An amend writes version 2 or later."]],
  [
    "repeats and missing tiles",
    { tiles: [tile, tile], codes: [code, code], state: { ...state, groupAssignments: [missing, missing] } },
    [
      "tiles: The same tile is copied twice.",
      "state: The same link group is assigned twice.",
      "state: A link group names a tile this design does not carry.",
      "codes: The same link group has two codes.",
    ],
  ],
  [
    "paths for names",
    { tiles: [{ ...tile, code: "a\\b", library: "Roses" }], drawingKey: "1234567" },
    [
      "tiles.0.code: A code cannot contain a slash, a backslash or a dot.",
      "tiles.0.library: A library is a name, not a path.",
      "drawingKey: too_small",
    ],
  ],
  [
    "more than one push carries",
    { tiles: ["t1", "t2"].map((id) => ({ ...tile, id, paths: Array<string>(4).fill("M0 0".padEnd(199_000)) })) },
    ["tiles: This design is too large to save."],
  ],
])("refuses a design with %s", (_, fields, issues) => {
  // The issues must come in the order in which the schema raises them.
  expect(outcomeOf(createGarmentDesignSchema, { ...design, ...fields })).toEqual(issues);
});
