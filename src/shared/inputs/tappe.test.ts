import { expect, test } from "vitest";
import { createTappeSetSchema, updateTappeSetSchema } from "#shared/inputs/tappe-sets.ts";
import { createTappeTileSchema, updateTappeTileSchema } from "#shared/inputs/tappe-tiles.ts";
import { outcomeOf } from "#shared/inputs/testing.ts";

const tile = { name: "Rose", kind: "motif", code: "R-1", widthUnits: 0.001, heightUnits: 1e6, paths: ["M0 0L1 1"] };
const set = { name: "Sleeve", businessLine: "tappe", templateId: "sleeve", templateVersion: 1 };
const target = { id: "x1", expectedVersion: 1 };
const exportOptions = { infoBlock: true, cropMarks: false, workspaceGuides: false };

test.each([
  ["tile", createTappeTileSchema, { ...tile, code: " R-1 " }, tile],
  [
    "tile that leaves its library",
    updateTappeTileSchema,
    { ...target, library: null, kind: "strip" },
    {
      ...target,
      library: null,
    },
  ],
  ["set", createTappeSetSchema, { ...set, exportOptions }, { ...set, exportOptions }],
  [
    "set without export options",
    updateTappeSetSchema,
    { ...target, exportOptions: null },
    {
      ...target,
      exportOptions: null,
    },
  ],
])("accepts a %s", (_, schema, input, clean) => {
  expect(outcomeOf(schema, input)).toStrictEqual(clean);
});

test.each([
  ["no path", { paths: [] }, ["paths: A tile needs at least one path."]],
  [
    "unsound paths",
    { paths: ["L1 1", "M0 0", ""] },
    ["paths.0: A path must start with M. (at character 0).", "paths.2: Path data is empty. (at character 0)."],
  ],
  ["too many paths", { paths: Array<string>(2001).fill("M0 0") }, ["paths: Too many paths in one tile."]],
  ["a dot in its code", { code: "R.1" }, ["code: A code cannot contain a slash, a backslash or a dot."]],
  ["a blank code", { code: " " }, ["code: too_small"]],
  [
    "a path for a library",
    { library: "../roses" },
    ["library: Use lower-case letters, digits and hyphens only — this is a name, not a path."],
  ],
  ["a library to remove", { library: null }, ["library: invalid_type"]],
])("refuses a tile with %s", (_, fields, issues) => {
  expect(outcomeOf(createTappeTileSchema, { ...tile, ...fields })).toEqual(issues);
});

// An expression that backtracks would need longer than a test may take.
test("a tile's paths may have a million characters, and no more", () => {
  const path = `M0 0${"L12 34".repeat(33_332)}`.padEnd(200_000);
  expect(outcomeOf(createTappeTileSchema, { ...tile, paths: Array<string>(5).fill(path) })).toHaveProperty("paths");
  expect(outcomeOf(createTappeTileSchema, { ...tile, paths: [...Array<string>(5).fill(path), "M0 0"] })).toEqual([
    "paths: A tile’s paths may total at most 1000000 characters.",
  ]);
});

const param = { key: "width", value: 1 };
const link = { itemId: "lane", groupId: "left" };
const binding = (source: string, ids: object) => ({ groupId: source, source, ...ids });

test.each([
  [
    "params that occur three times",
    { params: [param, param, param] },
    ["params: The same size or style appears twice."],
  ],
  [
    "bindings that don't fit their source",
    {
      groupBindings: [
        binding("field", { tileId: "t" }),
        binding("fixed", { fieldId: "f" }),
        binding("none", { fieldId: "f", tileId: "t" }),
      ],
    },
    [
      "groupBindings.0.fieldId: A group filled from the order form has to name the input.",
      "groupBindings.0.tileId: A group filled from an input names no fixed tile. Remove it, or make the group fixed.",
      "groupBindings.1.tileId: A fixed group has to name its tile.",
      "groupBindings.1.fieldId: A fixed group names no input. Remove it, or fill the group from an input.",
      "groupBindings.2.source: An empty group names neither an input nor a tile.",
    ],
  ],
  [
    "other repeats",
    {
      codeAliases: [
        { code: "AB", tileId: "t1" },
        { code: "ab", tileId: "t2" },
      ],
      linkMap: [link, link],
      locked: ["frame", " frame "],
    },
    [
      "linkMap: The same lane appears twice in the link map.",
      "locked: The same frame is locked twice.",
      "codeAliases: The same code is aliased twice.",
    ],
  ],
])("refuses a set with %s", (_, lists, issues) => {
  expect(outcomeOf(createTappeSetSchema, { ...set, ...lists })).toEqual(issues);
  expect(outcomeOf(updateTappeSetSchema, { ...target, ...lists })).toEqual(issues);
});
