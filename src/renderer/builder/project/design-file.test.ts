/*
 * Checks how design files are read, matched to a library and named. Input is built as JSON text
 * and goes through parseFile, so the tests cover the same path as a file from disk. Broken files
 * must throw, while bad fields and tiles inside a good file are dropped or replaced by defaults.
 * The matching test writes a file from one store and adopts it into another with different tile
 * ids.
 */
import { expect, test } from "vitest";
import { tileOf } from "#pattern/testing/sheets.ts";
import { adoptTiles, buildFile, parseFile, safeFileName } from "#ui/builder/project/design-file.ts";
import { Store } from "#ui/builder/store/store.ts";

const SQUARE = "M0 0 L9 0 L9 9 Z";
const state = { templateId: "balochi-set" };
/**
 * The given fields come last, so a test can override the valid format and state.
 */
const read = (fields: object) => parseFile(JSON.stringify({ format: "tappe-design", state, ...fields }));

test.each([{ format: "other" }, { state: null }, { state: { templateId: "other" } }])("refuses %j", (fields) => {
  expect(() => read(fields)).toThrow(/format|template/);
});

test("keeps only the design's own fields of a state", () => {
  const file = read({
    name: "n".repeat(121),
    state: {
      ...state,
      params: { jeegWidth: "300", unknown: 4 },
      groupAssignments: { a: 7, b: "t" },
      unit: "px",
      locked: ["nothing"],
      exportOptions: { cropMarks: false, orderNo: "1".repeat(30) },
      script: "x",
    },
  });
  // One character over the limit is cut off. The order number below goes from 30 characters to 24
  // in the same way.
  expect(file.name).toHaveLength(120);
  expect(file.state).toEqual({
    ...state,
    params: { unknown: 4 },
    groupAssignments: { a: null, b: "t" },
    laneOverrides: {},
    includeOutlines: false,
    unit: "mm",
    exportOptions: { infoBlock: true, cropMarks: false, workspaceGuides: true, orderNo: "1".repeat(24) },
  });
});

test("drops tiles with markup in a path or without a real size", () => {
  const tile = { id: "t", widthUnits: "12", heightUnits: 5, paths: [SQUARE], kind: "motif" };
  // Each entry spoils one field of the good tile. "1e999" looks like a number but overflows to
  // Infinity.
  const bad = [{ paths: ['M0 0"/><script>'] }, { widthUnits: "1e999" }, { heightUnits: 0 }, { paths: [4] }, { id: 1 }];
  const { tiles } = read({ tiles: [tile, null, ...bad.map((fields) => ({ ...tile, ...fields }))] });
  expect(tiles).toMatchObject([
    { name: "t", kind: "motif", widthUnits: 12, meta: { periodPx: 12, sourceHeightPx: 5 } },
  ]);
});

test("a saved design finds its tiles by their drawing, and brings those that are missing", () => {
  const author = new Store();
  author.baseTiles = [tileOf("a", 9, SQUARE), tileOf("b", 9, SQUARE), tileOf("c", 7, SQUARE), tileOf("d", 7, SQUARE)];
  author.edit((design) => (design.groupAssignments = { g1: "a", g2: "b", g3: "c", g4: "d" }));
  const file = parseFile(JSON.stringify(buildFile(author, { kind: "design", withDesign: true })));
  const reader = new Store();
  reader.baseTiles = [tileOf("x", 9, SQUARE), tileOf("b", 9, SQUARE), tileOf("c", 1, SQUARE)];
  const { groupAssignments } = adoptTiles(reader, file.state!, file.tiles);
  // Tile a is found as x by its drawing, and b keeps its id although x draws the same. The
  // library's c is 1 wide instead of 7, so c is added as upload-1, and d, which draws the same,
  // shares it.
  expect(groupAssignments).toEqual({ g1: "x", g2: "b", g3: "upload-1", g4: "upload-1" });
  expect(reader.uploads).toHaveLength(1);
});

test("a name cannot lead out of the folder", () => {
  // The first name becomes "..-..-a-b " once separators are replaced, and trimming dots, dashes
  // and spaces from its ends leaves "a-b". Nothing remains of the second, so callers need a
  // fallback.
  expect([String.raw`..\..//a:b `, " . ."].map(safeFileName)).toEqual(["a-b", ""]);
});
