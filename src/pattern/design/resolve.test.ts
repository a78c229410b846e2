/*
 * Checks how a set's bindings and a garment's answers become tiles, sizes and a chosen set, and
 * that a frozen design can be stored and drawn again with the same result. Live cases build a set,
 * tiles and answers from small document helpers and pass them through `resolved` to
 * `resolveTappeSet`. Frozen cases go through `resolveGarmentDesign`, then a snapshot, then the
 * drawing. Variants are spread copies of the shared fixtures, so a case does not alter what
 * another one reads. Several tests also hold two routes to the same answer, such as the tile
 * prefilter against the full tile list.
 */
import * as fc from "fast-check";
import { describe, expect, test } from "vitest";
import type { SizedAnswers } from "#pattern/design/answers.ts";
import { candidateTileIds, resolveGarmentDesign } from "#pattern/design/capture.ts";
import { drawSnapshot, exportMetaForSnapshot } from "#pattern/design/draw.ts";
import { engineLibrary } from "#pattern/design/engine-tiles.ts";
import { answeredCodes } from "#pattern/design/printed-codes.ts";
import { resolveTappeSet } from "#pattern/design/resolve.ts";
import { chooseTappeSet, designNamedInVain } from "#pattern/design/set-choice.ts";
import { snapshotFromGarmentDesign } from "#pattern/design/snapshot.ts";
import { tileSpellings } from "#pattern/design/tile-lookup.ts";
import { tilesAnswered, unknownCodes } from "#pattern/design/unknown-codes.ts";
import { exportSvg } from "#pattern/export/svg.ts";
import { renderSheet } from "#pattern/render/render-sheet.ts";
import { PARAMS } from "#pattern/template/params.ts";
import { anyParams } from "#pattern/testing/any-params.ts";
import { answering, asked, aSet, aTile, fixed, ordering } from "#pattern/testing/documents.ts";
import { garmentDesignSchema } from "#shared/collections/garment-design/garment-design.schema.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import type { CountryCode } from "#shared/constants/country-code.ts";
import { sampleDocument } from "#shared/registry/testing/sample-document.ts";
import { validateDocument } from "#shared/registry/validation.ts";

const listOf = (params: Readonly<Record<string, number>>) =>
  Object.entries(params).map(([key, value]) => ({ key, value }));

/**
 * Narrows the resolution to the ready kind. An unavailable template throws its reason, so a test
 * fails with that word and not on a missing property.
 */
function resolved(set: TappeSet, tiles: TappeTile[], answers: SizedAnswers) {
  const resolution = resolveTappeSet({ set, tiles, ...answers });
  if (resolution.status !== "ready") throw new Error(resolution.reason);
  return resolution;
}

describe("codes", () => {
  const tiles = [
    aTile("unnamed 12", { code: "12" }),
    aTile("ab 12", { code: "12", library: "ab" }),
    aTile("cd 13", { code: "13", library: "cd" }),
    aTile("retired", { code: "14", active: false }),
    aTile("cap", { code: "12K" }),
    aTile("doubled cap", { code: "12KK" }),
    aTile("only a cap", { code: "203K" }),
    aTile("accent", { code: "\u00C9" }),
    aTile("persian 7", { code: "۷" }),
    aTile("ascii 7", { code: "7" }),
    aTile("persian 8", { code: "۸" }),
    aTile("leaf", { code: "برگی" }),
  ];
  // Code 99 is listed twice and the later entry is expected to win, even if the question names the
  // library of the first one's tile. The alias for 12 points to a retired tile and must not hide
  // the active tiles with that code.
  const codeAliases = [
    { code: "99", tileId: "ab 12" },
    { code: "99", tileId: "cd 13" },
    { code: "12", tileId: "retired" },
  ];
  // All three groups ask the same question, so one answer shows the lookup for a ring and for caps
  // side by side. The link moves `daaman.caps` into a group of its own, which must still be
  // treated as caps.
  const set = aSet({
    params: listOf({ hemStyle: 3, hemCapArt: 1, shalwarPeaks: 1 }),
    linkMap: [{ itemId: "daaman.caps", groupId: "solo:daaman.caps" }],
    groupBindings: [asked("ring-1", "q"), asked("cap", "q"), asked("solo:daaman.caps", "q")],
    codeAliases,
  });

  // Takes the same steps as a caller that holds only spellings at first: find the ids that the
  // answers lead to, then pass on just those tiles. Its result is compared with `missingCodes`,
  // which is worked out from all tiles.
  const unknown = (of: Pick<TappeSet, "groupBindings" | "codeAliases" | "linkMap">, answers: SizedAnswers) => {
    const spellings = tileSpellings(tiles);
    const ids = tilesAnswered(of, answers, spellings);
    return unknownCodes(of, answers, spellings, { ids, tiles: tiles.filter(({ id }) => ids.includes(id)) });
  };

  // For caps, 12 finds 12K even though the asked library has a plain 12, while 12k does not go on
  // to 12KK. For a ring, 12 asked in cd falls back to the unnamed library, but 13 asked in ab does
  // not reach cd. An exact spelling beats a folded one: each 7 finds its own tile, whereas an
  // ASCII 8 finds the Persian one because no other exists. The accent and leaf rows need letter
  // case, combining marks and the two forms of yeh to be folded.
  test.each<[string | number | string[], string | undefined, string | null, string | null]>([
    ["12", "ab", "ab 12", "cap"],
    [12, "cd", "unnamed 12", "cap"],
    [[" 12 "], undefined, "unnamed 12", "cap"],
    ["12k", undefined, "cap", "cap"],
    ["13", "ab", null, null],
    ["14", undefined, null, null],
    ["99", "ab", "cd 13", "cd 13"],
    [" e\u0301 ", undefined, "accent", "accent"],
    ["۱۲", "ab", "ab 12", "cap"],
    ["٩٩", undefined, "cd 13", "cd 13"],
    ["۷", undefined, "persian 7", "persian 7"],
    ["7", undefined, "ascii 7", "ascii 7"],
    ["8", undefined, "persian 8", "persian 8"],
    ["برگي", undefined, "leaf", "leaf"],
    ["203", undefined, null, "only a cap"],
  ])("%j in the library %s draws %s in a ring and %s as caps", (q, imageLibrary, ring, cap) => {
    const answers = answering({ q }, { imageLibrary });
    // The prefilter may return more tiles than are drawn, but it must not leave out one that the
    // lookup would pick. Resolving with the few candidates therefore has to give the same groups
    // as resolving with all twelve tiles.
    const candidates = candidateTileIds({ sets: [{ ...set, isDefault: true }], ...answers }, tiles);
    const few = tiles.filter(({ id }) => candidates.includes(id));
    expect(few.length).toBeLessThan(5);
    expect(resolved(set, few, answers).groups).toEqual(resolved(set, tiles, answers).groups);
    expect(resolved(set, tiles, answers).state.groupAssignments).toEqual({
      "ring-1": ring,
      cap,
      "solo:daaman.caps": cap,
    });
    // Each binding is also tried alone, because one answer can fail in one group and succeed in
    // another: 203 is missing for the ring and found for the caps.
    for (const binding of set.groupBindings) {
      const alone = { ...set, groupBindings: [binding] };
      expect(unknown(alone, answers)).toEqual(resolved(alone, tiles, answers).missingCodes);
    }
  });

  test("every group without a tile has a reason", () => {
    const groupBindings = [
      asked("@set", "lost"),
      fixed("centre", "retired"),
      asked("ring-1", "deleted"),
      asked("ring-2", "two"),
      asked("ring-3", "lost"),
      asked("band-1", "lost"),
      fixed("buti", "cd 13"),
    ];
    const answers = answering({ two: ["12", "7"], lost: "۵" }, { imageLibrary: "ef" });
    const resolve = (available: TappeTile[]) => resolved(aSet({ groupBindings }), available, answers);
    const { groups, ...resolution } = resolve(tiles);
    expect(groups.map(({ gap }) => gap)).toEqual([
      "unbound",
      "unbound",
      "unfilled",
      "not-found",
      "not-found",
      undefined,
    ]);
    // Two groups miss the same code, yet it is reported once.
    expect(unknown({ groupBindings, linkMap: [] }, answers)).toEqual(["۵"]);
    expect(resolution).toMatchObject({ missingCodes: ["۵"], emptyLibraries: [], filledCount: 1, itemCount: 29 });
    // Library ef is reported only after the tiles without a library are taken away. While the
    // unnamed library holds a tile, any code might be found there, so the full list gives no empty
    // library.
    expect(resolve(tiles.filter(({ library }) => library)).emptyLibraries).toEqual(["ef"]);
  });
});

test("papers list the answered codes of the pieces that the sheet has, and of no others", () => {
  // With `yokeField` at 0 the sheet has no piece for `yoke-fill`. Code 40 still finds its tile, so
  // only the check against the shown tiles keeps it off the paper.
  const params = listOf({ yokeField: 0 });
  const set = aSet({ params, groupBindings: [asked("ring-1", "edge"), asked("yoke-fill", "yoke")] });
  const resolution = resolved(set, [aTile("7"), aTile("40")], answering({ edge: "7", yoke: "40" }));
  expect(answeredCodes(resolution, resolution.groups)).toEqual(["7"]);
});

describe("sizes", () => {
  // A slash is a decimal sign for IR only; elsewhere 12/5 cannot be read and the set's own 14
  // stays. The comma in 12,5 is decimal, but 1,250 is read as a number above the limit and clamped
  // to 30, as 99 is. Two values at once also leave 14.
  test.each<[string | number | string[], number, CountryCode?]>([
    ["۱۲٫۵", 12.5],
    ["12,5", 12.5],
    ["12/5", 12.5, "IR"],
    ["1,250", 30],
    [["20"], 20],
    [99, 30],
    ["1.2.3", 14],
    ["+3", 14],
    ["12/5", 14],
    [["12", "20"], 14],
  ])("the answer %j gives lanes of %d", (size, width, country = "AE") => {
    const set = aSet({ paramBindings: [{ paramKey: "jeegLaneWidth", fieldId: "size" }] });
    expect(resolved(set, [], { ...answering({ size }), country }).state.params.jeegLaneWidth).toBe(width);
  });

  // Size 5 is the set's own, so its yoke of 400 stays; size 6 replaces it with the 672 of the
  // sizing rules. A chest answer overrides either width but leaves the lane width that the size
  // gave.
  test.each([
    [{}, 400, 14],
    [{ size: 5 }, 400, 14],
    [{ size: "۵", chest: 420 }, 420, 14],
    [{ size: 6 }, 672, 15.5],
    [{ size: 6, chest: 420 }, 420, 15.5],
  ])("a yoke of 400 in a set of size 5 is drawn for %j with a width of %d", (answers, jeegWidth, jeegLaneWidth) => {
    const set = aSet({
      params: listOf({ jeegWidth: 400, wajab: 5, jeegLaneWidth: 14 }),
      paramBindings: ["wajab size", "jeegWidth chest"].map((link) => {
        const [paramKey = "", fieldId = ""] = link.split(" ");
        return { paramKey, fieldId };
      }),
    });
    expect(resolved(set, [], answering(answers)).state.params).toMatchObject({ jeegWidth, jeegLaneWidth });
  });

  test("the whole set is sized before single sizes", () => {
    // The binding for `wajab` comes last here on purpose. Applied in that order it would start
    // again from the set's own sizes and lose the lane width of 10. The answers are also clamped
    // or rounded: 8 becomes 7, and 2.5 lanes become 3.
    const answers = { jeegLaneWidth: 10, jeegLanes: 2.5, wajab: 8 };
    const set = aSet({ paramBindings: Object.keys(answers).map((key) => ({ paramKey: key, fieldId: key })) });
    expect(resolved(set, [], answering(answers)).state.params).toMatchObject({
      wajab: 7,
      jeegWidth: 784,
      jeegLaneWidth: 10,
      jeegLanes: 3,
    });
  });

  test("stored sizes far out of range are drawn at their limits", () => {
    // No answer is given, so the clamping of answers in `boundParams` is not reached. The limits
    // must hold for stored numbers too, or a million lanes would be built.
    const { built } = resolved(
      aSet({ params: listOf({ hemStyle: 3, hemPeakSize: 0, aasteenLanes: 1e6 }) }),
      [],
      answering({}),
    );
    expect(built.lanes.filter(({ partId }) => partId === "aasteen-1")).toHaveLength(10);
  });
});

// The word `constructor` is a property that every plain object inherits, so a careless lookup by
// id would find something for it.
test.each([
  [{ templateId: "constructor" }, "unknown-template"],
  [{ templateVersion: 2 }, "template-version"],
])("a set or design with %o is unavailable", (template, reason) => {
  const sources = { tiles: [aTile("a")], ...answering({}) };
  const set = aSet({ isDefault: true, groupBindings: [fixed("centre", "a")] });
  // The design is made while the template is still valid and gets the bad fields afterwards. The
  // live set and the frozen design must both be refused for the same reason.
  const design = resolveGarmentDesign({ ...sources, sets: [set] })!;
  expect(resolveTappeSet({ ...sources, set: { ...set, ...template } })).toEqual({ status: "unavailable", reason });
  expect(drawSnapshot(snapshotFromGarmentDesign({ ...design, ...template }))).toEqual({
    status: "unavailable",
    reason,
  });
});

test("the preview keeps its key and its tile objects until something that is drawn changes", () => {
  const set = aSet({ groupBindings: [asked("ring-1", "q")] });
  const tile = aTile("12", { library: "ab" });
  const resolve = (document: TappeTile, q: string) =>
    resolved(set, [document], answering({ q }, { imageLibrary: "ab" }));
  const first = resolve(tile, "12");
  // This list names the tile after its library, while the resolution below keeps the name 12, so
  // the two cannot share one engine object. The retired tile is dropped.
  expect(engineLibrary([tile, aTile("old", { active: false })]).tiles).toMatchObject([
    { code: "12", name: "ab", meta: { periodPx: 0, watermarkMasked: false } },
  ]);

  // The document is a new object with equal content, and the code is typed in other digits.
  // Neither may change the key, and the engine tile must be the very same object.
  const again = resolve({ ...tile }, "۱۲");
  expect(again.renderKey).toBe(first.renderKey);
  expect(again.library.tiles[0]).toBe(first.library.tiles[0]);
  expect(again.library.tiles[0]?.name).toBe("12");

  // The key knows a tile only by its id and revision, so the new width comes with a raised
  // version.
  const redrawn = resolve({ ...tile, version: tile.version + 1, widthUnits: 20 }, "12");
  expect(redrawn.renderKey).not.toBe(first.renderKey);
  expect(redrawn.library.tiles[0]?.widthUnits).toBe(20);
});

describe("the choice of a set", () => {
  const sets = [
    aSet({ id: "later default", name: "Z", isDefault: true }),
    aSet({ id: "classic", isDefault: true, groupBindings: [asked("@set", "design")] }),
    aSet({ id: "rose", name: "Rose 2", groupBindings: [asked("@set", "other")] }),
    aSet({ id: "lotus", name: "Lotus" }),
    aSet({ id: "old", name: "Old", active: false }),
    aSet({ id: "stitched", name: "گل\u200Cدوزی" }),
  ];

  test.each([
    [" rose 2", "lotus", { set: { id: "rose" }, source: "question" }],
    ["Rose ۲", undefined, { set: { id: "rose" }, source: "question" }],
    ["گلدوزي", undefined, { set: { id: "stitched" }, source: "question" }],
    ["Old", "lotus", { set: { id: "lotus" }, source: "picked", notFoundName: "Old" }],
    ["", "old", { set: { id: "classic" }, source: "default", notFoundName: "Old" }],
  ])("the set is chosen from the answer %j and the remembered choice %s", (design, pickedSetId, choice) => {
    expect(chooseTappeSet({ sets, pickedSetId, ...answering({ design, other: "Lotus" }) })).toMatchObject(choice);
  });

  test("a retired question is not consulted, and without a default nothing is chosen", () => {
    expect(chooseTappeSet({ sets, ...answering({ design: "Lotus" }, { active: false }) })).toMatchObject({
      source: "default",
      choiceField: undefined,
    });
    // Slicing off the first two sets removes both defaults.
    expect(chooseTappeSet({ sets: sets.slice(2), ...answering({ other: "Lotus" }) }).set).toBeUndefined();
  });

  test.each([
    ["Lotus", "", "lotus"],
    ["Z", "", undefined],
    ["Lotus", "rose", undefined],
  ])("the answer %j, with the pick %j, is said to be in vain if the default has no link", (other, picked, named) => {
    const answers = answering({ other, design: "" });
    // Without `classic` the default is the set named Z, which has no link. Naming Lotus is then in
    // vain, but naming Z is not, as that set is used anyway, and a picked set also silences the
    // notice.
    const inVain = (of: typeof sets) =>
      designNamedInVain(chooseTappeSet({ ...answers, sets: of, pickedSetId: picked }), answers)?.id;
    expect(inVain(sets.filter(({ id }) => id !== "classic"))).toBe(named);
    expect(inVain(sets)).toBeUndefined();
  });

  test("an ordered garment leaves its retired set only when it asks for another name", () => {
    const drawn = sets.map((set) => ({ ...set, groupBindings: [...set.groupBindings, fixed("centre", "a")] }));
    const tiles = [aTile("a")];
    const answers = answering({ design: "Lotus" });
    const ordered = ordering(resolveGarmentDesign({ sets: drawn, tiles, ...answers })!, answers);
    // The ordered set is retired and an active copy with the same name appears. Asking for Lotus
    // again must stay with the old id and not move to the copy.
    const later = drawn.flatMap((set) =>
      set.id === "lotus"
        ? [
            { ...set, active: false },
            { ...set, id: "new lotus" },
          ]
        : [set],
    );
    const setIdFor = (design: string) =>
      resolveGarmentDesign({ sets: later, tiles, ordered, ...answering({ design }) })?.setId;
    expect(["Lotus", "", "Rose 2"].map(setIdFor)).toEqual(["lotus", "lotus", "rose"]);
  });
});

describe("a frozen design", () => {
  const base = aSet({
    isDefault: true,
    groupBindings: [asked("ring-1", "q"), fixed("centre", "a")],
    paramBindings: [{ paramKey: "wajab", fieldId: "size" }],
  });
  // The default answer x matches no tile, so `ring-1` is a gap while the fixed centre still gives
  // the design something to draw.
  const capture = (set: Partial<TappeSet> = {}, tile: Partial<TappeTile> = {}, answers = {}) =>
    resolveGarmentDesign({
      sets: [{ ...base, ...set }],
      tiles: [aTile("a", tile), aTile("b")],
      ...answering({ q: "x", size: 5, ...answers }),
    })!;

  test("holds the assigned tiles, the typed codes and the gaps", () => {
    const design = capture({}, { meta: { periodPx: 4 } });
    expect(design).toMatchObject({
      codes: [{ groupId: "ring-1", code: "x", found: false }],
      tiles: [{ id: "a", meta: { periodPx: 4, threshold: 0 } }],
    });
    // The strict comparison also rejects a `tileId` key that is present but undefined.
    expect(design.state.groupAssignments).toStrictEqual([{ groupId: "ring-1" }, { groupId: "centre", tileId: "a" }]);
    expect(design.state.exportOptions).toEqual({ infoBlock: false, cropMarks: false, workspaceGuides: false });
    expect(Object.keys(snapshotFromGarmentDesign(design).state)).toEqual(expect.not.arrayContaining(["linkMap"]));
  });

  test("has a key that follows the drawing and nothing else", () => {
    const { drawingKey } = capture();
    // Answering y in place of x changes the stored code but not the drawing, since neither has a
    // tile. The order of the stored sizes does not count either.
    const same = [
      capture({ name: "Other", unit: "in", locked: ["jeeg"], params: base.params.toReversed() }),
      capture({}, { code: "z", meta: {} }),
      capture({}, {}, { q: "y" }),
    ];
    const different = [
      capture({ includeOutlines: true }),
      capture({ linkMap: [{ itemId: "pendul.1", groupId: "centre" }] }),
      capture({}, { widthUnits: 11 }),
      capture({}, {}, { q: "b" }),
      capture({}, {}, { size: 4 }),
    ];
    expect(same.filter((design) => design.drawingKey !== drawingKey)).toEqual([]);
    expect(different.filter((design) => design.drawingKey === drawingKey)).toEqual([]);
  });

  test("can be stored whatever was answered, and draws what the preview drew", () => {
    const answer = fc.oneof(
      fc.double({ noNaN: true, noDefaultInfinity: true }),
      fc.string({ size: "medium" }),
      fc.constantFrom("a", "۳"),
    );
    // The same answer is bound to a size and to a ring, so odd text and huge numbers reach both.
    // The key `unknown` is no parameter of the template and takes the path where only the storage
    // limit applies.
    const boundKey = fc.constantFrom(...PARAMS.map(({ key }) => key), "unknown");
    const tiles = [aTile("a"), aTile("b", { kind: "motif" })];
    const groupBindings = [
      asked("ring-1", "q"),
      ...["ring-2", "band-1", "centre"].map((id) => fixed(id, "a")),
      fixed("pocket-fill", "b"),
      fixed("buti", "b"),
    ];
    fc.assert(
      fc.property(anyParams, boundKey, answer, (params, paramKey, q) => {
        const set = aSet({
          isDefault: true,
          params: listOf(params),
          groupBindings,
          paramBindings: [{ paramKey, fieldId: "q" }],
        });
        const live = resolved(set, tiles, answering({ q }));
        const design = resolveGarmentDesign({ sets: [set], tiles, ...answering({ q }) });
        // Runs in which no design results are skipped, as there is nothing to store.
        fc.pre(design !== null);
        expect(
          validateDocument("garment_designs", { ...sampleDocument(garmentDesignSchema, "required"), ...design }),
        ).toBeUndefined();
        // The round trip through JSON drops undefined keys, much as storing would. If the drawing
        // is unavailable, the comparison below gets false in place of the SVG text and fails.
        const drawing = drawSnapshot(snapshotFromGarmentDesign(JSON.parse(JSON.stringify(design))));
        expect(drawing.status === "ready" && exportSvg(drawing.sheet)).toBe(
          exportSvg(renderSheet(live.built, live.state, live.library)),
        );
      }),
      { numRuns: 40 },
    );
  }, 120_000);
});

test("an export carries the order number only with the set's export options", () => {
  const metaOf = (set: Partial<TappeSet>, orderNo: string) => {
    const resolution = resolved(aSet(set), [], answering({}));
    return exportMetaForSnapshot(resolution, resolution.built, { title: "T", orderNo });
  };
  const exportOptions = { infoBlock: true, cropMarks: false, workspaceGuides: false };
  expect(metaOf({ exportOptions, unit: "cm" }, "T1-4")).toMatchObject({
    title: "T",
    unit: "cm",
    options: { ...exportOptions, orderNo: "T1-4" },
  });
  // An empty order number must leave the key out altogether, which the strict comparison checks.
  expect(metaOf({ exportOptions }, "").options).toStrictEqual(exportOptions);
  expect(metaOf({}, "T1-4").options).toBeUndefined();
});
