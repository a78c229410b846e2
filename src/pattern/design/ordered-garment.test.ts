import { describe, expect, test } from "vitest";
import type { Question } from "#pattern/design/answers.ts";
import { candidateTileIds, resolveGarmentDesign } from "#pattern/design/capture.ts";
import { resolveOrderedGarment } from "#pattern/design/ordered-garment.ts";
import { answering, asked, aSet, aTile, fixed } from "#pattern/testing/documents.ts";

const tiles = ["7", "12", "40"].map((id) => aTile(id));
const classic = aSet({ isDefault: true, groupBindings: [asked("ring-1", "edge")] });
const rose = aSet({ id: "rose", name: "Rose", groupBindings: [asked("ring-1", "edge"), fixed("ring-2", "12")] });
const taken = answering({ edge: "7", sleeve: 50 });

test.each([
  ["the frozen design while the answers draw the same", { edge: "7", sleeve: 52 }, { "ring-1": "7", "ring-2": "12" }],
  [
    "its own set as it is today once they draw something else",
    { edge: "12", sleeve: 50 },
    { "ring-1": "12", "ring-2": "40" },
  ],
])("a garment whose set was edited and retired shows %s", (_, answers, groupAssignments) => {
  const design = resolveGarmentDesign({ ...taken, sets: [classic, rose], tiles, memoryChoiceId: "rose" });
  if (!design) throw new Error("Nothing was frozen.");
  const today = { ...rose, active: false, groupBindings: [asked("ring-1", "edge"), fixed("ring-2", "40")] };

  const shown = resolveOrderedGarment(
    { ...answering(answers), sets: [classic, today], tiles },
    { design, entries: taken.entries },
  );
  expect(shown).toMatchObject({ set: { id: "rose" }, state: { groupAssignments } });
});

test("a code that found no strip when the order was taken is still named, although the strip exists now", () => {
  const answers = answering({ edge: "40" });
  const sets = [{ ...rose, isDefault: true }];
  const design = resolveGarmentDesign({ ...answers, sets, tiles: tiles.filter(({ id }) => id !== "40") });
  if (!design) throw new Error("Nothing was frozen.");
  expect(resolveOrderedGarment({ ...answers, sets, tiles }, { design, entries: answers.entries })).toMatchObject({
    state: { groupAssignments: { "ring-1": null } },
    missingCodes: ["40"],
  });
});

test("answers that stay the same keep their strips and sizes, although their questions and options have changed", () => {
  const answers = { edge: ["7"], sleeve: "12", size: 5, cuff: 20 };
  const library = [...tiles, aTile("laces 7", { code: "7", library: "laces" })];
  const set = aSet({
    isDefault: true,
    groupBindings: [asked("ring-1", "edge"), asked("ring-2", "sleeve")],
    paramBindings: [
      { paramKey: "wajab", fieldId: "size" },
      { paramKey: "margin", fieldId: "cuff" },
    ],
  });
  const ordered = answering(answers, { imageLibrary: "laces" });
  const design = (changes: object) => resolveGarmentDesign({ ...ordered, sets: [set], tiles: library, ...changes });
  const previous = design({}) ?? undefined;
  expect(previous?.tiles.map(({ id }) => id)).toEqual(["laces 7", "12"]);

  const { entries } = answering({ ...answers, cuff: 30 });
  const renamed = [{ id: "option 7", label: "40" }];
  const onlyCuff = ordered.fields.filter(({ id }) => id === "cuff");
  const ofOtherKinds = ordered.fields.map((field): Question =>
    field.id === "cuff" ? field : { ...field, inputType: field.inputType === "TEXT" ? "SELECT" : "TEXT" },
  );
  for (const form of [
    { options: renamed },
    { options: [] },
    { options: [], fields: onlyCuff },
    { fields: ofOtherKinds },
  ]) {
    const today = { ...ordered, ...form, sets: [set], entries, entriesBefore: ordered.entries, previous };
    const ids = candidateTileIds(today, library);
    expect(design({ ...today, tiles: library.filter(({ id }) => ids.includes(id)) })).toEqual(design({ entries }));
  }
});

test.each([
  ["its strip got another code", "edge", [aTile("7"), aTile("12", { code: "A12" }), aTile("new", { code: "12" })]],
  ["its question now has a library with that code", "edge", [...tiles, aTile("new", { code: "12", library: "laces" })]],
  ["its design links another strip to the question too", "sleeve", tiles],
])("an answer that stays the same keeps its strip when %s", (_, firstQuestion, library) => {
  const set = aSet({
    isDefault: true,
    groupBindings: [asked("ring-1", "edge"), asked("ring-2", "sleeve")],
    paramBindings: [{ paramKey: "margin", fieldId: "cuff" }],
  });
  const today = { ...set, groupBindings: [asked("ring-1", firstQuestion), asked("ring-2", "sleeve")] };
  const answersWith = (cuff: number) => answering({ edge: ["7"], sleeve: ["12"], cuff });
  let previous = resolveGarmentDesign({ ...answersWith(20), sets: [set], tiles })!;
  for (const cuff of [30, 40]) {
    const ordered = { previous, entriesBefore: answersWith(cuff - 10).entries };
    const { entries, options, fields } = answersWith(cuff);
    const form = { options, fields: fields.map((field) => ({ ...field, imageLibrary: "laces" })) };
    previous = resolveGarmentDesign({ ...form, ...ordered, entries, sets: [today], tiles: library })!;
    expect(previous.state.groupAssignments).toContainEqual({ groupId: "ring-2", tileId: "12" });
  }
});

describe("an answer that the newest revision does not show, as after two tills amended the garment", () => {
  const set = aSet({
    isDefault: true,
    groupBindings: [asked("ring-1", "edge"), asked("ring-2", "sleeve"), asked("centre", "hem")],
    paramBindings: [{ paramKey: "margin", fieldId: "cuff" }],
  });
  const drawn = { edge: ["7"], sleeve: "12", hem: "", cuff: 20 };
  const frozen = resolveGarmentDesign({ ...answering(drawn), sets: [set], tiles })!;

  /** Resolves the garment with the stored answers and one more, which draws nothing. */
  function amended(stored: Parameters<typeof answering>[0], { createdAt = set.updatedAt, isRenamed = false } = {}) {
    const answers = answering({ ...drawn, ...stored, notes: "new" });
    const options = [...answers.options, ...(isRenamed ? [] : answering(drawn).options)];
    const ordered = { design: { ...frozen, createdAt }, entries: answering({ ...drawn, ...stored }).entries };
    const shown = resolveOrderedGarment({ ...answers, options, sets: [set], tiles }, ordered);
    return shown?.status === "ready" ? shown.state : undefined;
  }

  test.each([[{ edge: ["40"] }], [{ sleeve: "40" }], [{ sleeve: "no such strip" }], [{ hem: "40" }], [{ cuff: 30 }]])(
    "%o is drawn now",
    (stored) => {
      const { state } = resolveGarmentDesign({ ...answering({ ...drawn, ...stored }), sets: [set], tiles })!;
      const { params, groupAssignments } = amended(stored)!;
      expect(state.params).toEqual(Object.entries(params).map(([key, value]) => ({ key, value })));
      expect(state.groupAssignments.map(({ tileId = null }) => tileId)).toEqual(Object.values(groupAssignments));
    },
  );

  test("nothing is redrawn when the set was edited since, or the option only renamed", () => {
    const assigned = { "ring-1": "7", "ring-2": "12", centre: null };
    expect(amended({ sleeve: "40" }, { createdAt: "2000-01-01T00:00:00.000Z" })).toMatchObject({
      groupAssignments: assigned,
    });
    expect(amended({ edge: ["40"] }, { isRenamed: true })).toMatchObject({ groupAssignments: assigned });
  });
});
