/*
 * Follows a library file from its text to the batches: parsing gives tiles with their problems,
 * previewRows compares them with the stored tiles, and batchTiles groups the valid ones. The later
 * tests build their tiles through `parsed`, so they start from real JSON.
 */
import { expect, test } from "vitest";
import { MAX_IMPORT_FILE_BYTES, parseLibraryText, readLibraryFile } from "#shared/business/tappe/library-file.ts";
import { batchTiles, isLibraryName, previewRows } from "#shared/business/tappe/library-import.ts";

const DRAWING = { widthUnits: 10, heightUnits: 5, paths: ["M0 0 L9 0 L9 4 Z"] };

/**
 * An entry's own fields replace those of DRAWING, so a case states only what differs. A refused
 * file throws with its reason.
 */
function parsed(...entries: object[]) {
  const result = parseLibraryText(JSON.stringify({ tiles: entries.map((entry) => ({ ...DRAWING, ...entry })) }));
  if (!result.ok) throw new Error(result.reason);
  return result.tiles;
}

/**
 * Spaces are valid in a path, so the padding changes only the size. Passed to `map`, the function
 * takes the index as `code`, which gives each tile its own.
 */
const ofSize = (chars: number, code: number) => ({ id: code, paths: ["M0 0".padEnd(chars)] });

test.each([
  ["{", "not-json"],
  ["7", "unknown"],
  ["null", "unknown"],
  ['{"format":"tappe-design"}', "unknown"],
  ['{"setups":[]}', "setups-only"],
  ['{"format":"tappe-setups"}', "setups-only"],
  ['[1,null,"a",[]]', "no-tiles"],
])("%s is refused as %s", (text, reason) => expect(parseLibraryText(text)).toEqual({ ok: false, reason }));

test("a small file with more entries than any library has is too big", () => {
  // 50,001 entries in about 150,000 characters: the limit on entries refuses them, not the one on
  // size.
  expect(parseLibraryText(`[${"{},".repeat(50_000)}{}]`)).toEqual({ ok: false, reason: "too-big" });
});

test("a file is read up to the limit, and one that cannot be read is refused", async () => {
  const unreadable = (size: number) => readLibraryFile({ size, text: () => Promise.reject(new Error("gone")) });
  // The size is checked before the text is read; otherwise the rejected read would give
  // "not-json".
  expect(await unreadable(MAX_IMPORT_FILE_BYTES + 1)).toEqual({ ok: false, reason: "too-big" });
  expect(await unreadable(1)).toEqual({ ok: false, reason: "not-json" });
  const read = await readLibraryFile({ size: MAX_IMPORT_FILE_BYTES, text: async () => "[0,{}]" });
  expect(read).toMatchObject({ tiles: [{ index: 1, problems: ["no-paths", "bad-size", "bad-code"] }] });
});

// A number is taken as an id but not as a code, so `code: 12` leaves the code empty. Converting
// the object whose `toString` is 1 to a number would throw; instead the height becomes 0 and gives
// "bad-size".
test.each([
  [{ code: " 12 ", id: "x" }, "12", []],
  [{ id: 12, widthUnits: "12" }, "12", []],
  [{ id: "upload-7", name: "Rose" }, "Rose", []],
  [{ code: 12 }, "", ["bad-code"]],
  [{ code: "../a", paths: ['"/><script>'] }, "../a", ["bad-path", "bad-code"]],
  [{ code: "a".repeat(65) }, "a".repeat(65), ["code-too-long"]],
  [{ id: 1, paths: [4], heightUnits: { toString: 1 } }, "1", ["no-paths", "bad-size"]],
  [ofSize(900_000, 1), "1", ["too-large"]],
  [{ id: 1, paths: Array.from({ length: 2001 }, () => "M0 0 L1 1 Z") }, "1", ["too-large"]],
])("entry %# gets its code and its problems", (entry, code, problems) => {
  expect(parsed(entry)).toMatchObject([{ code, problems }]);
});

test("the preview compares with the active tiles of the chosen library, and the first entry keeps a code", () => {
  // "Ab" is blocked for its width, yet it still claims its code, so the "ab" after it is a
  // duplicate.
  const tiles = parsed(...["A", "b", "c", "d"].map((id) => ({ id })), { id: "Ab", widthUnits: -1 }, { id: "ab" });
  const stored = [
    { ...DRAWING, code: "a", active: true },
    { ...DRAWING, code: "B", active: true, paths: ["M1 1 Z"] },
    { ...DRAWING, code: "c", active: false },
    { ...DRAWING, code: "d", active: true, library: "old" },
  ];
  const statuses = (library: string) => previewRows(tiles, stored, library).map(({ status }) => status);
  expect(statuses("")).toEqual(["same", "changed", "new", "new", "blocked", "blocked"]);
  expect(statuses("old")).toEqual(["new", "new", "new", "same", "blocked", "blocked"]);
  expect(tiles[5]?.problems).toEqual(["duplicate-in-file"]);
  expect(["", "a-1", "a b", "a".repeat(65)].map(isLibraryName)).toEqual([true, true, false, false]);
});

test("batches hold only the known fields of valid tiles, within both limits", () => {
  const sizes = (chars: number[]) => batchTiles(parsed(...chars.map(ofSize)), "auto").map((batch) => batch.length);
  expect(sizes(Array.from({ length: 41 }, () => 9))).toEqual([40, 1]);
  // The tile of 950,000 characters is too large and is left out; the other four make batches of 1,
  // 2 and 1.
  expect(sizes([800_000, 400_000, 950_000, 9, 400_000])).toEqual([1, 2, 1]);
  // "10" becomes the number 10. "x" is no number, 1 is no boolean and `other` is not a known key,
  // so those three are dropped.
  const meta = { periodPx: "10", threshold: "x", watermarkMasked: 1, other: 2 };
  expect(batchTiles(parsed({ id: 3, kind: "border", library: "x", meta }), "motif")).toEqual([
    [{ ...DRAWING, name: "3", code: "3", kind: "motif", meta: { periodPx: 10 } }],
  ]);
});
