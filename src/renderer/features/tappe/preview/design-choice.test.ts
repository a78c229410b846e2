/*
 * Tests the pure rules behind choosing a design and editing its sizes in an order, without
 * rendering anything. The pickDesign tests hand it mocked onEntry and onPick callbacks and compare
 * the recorded calls, so they cover both what is written and whether a call happens at all. The
 * remaining tests check the numbering of proposed names, and the path from a design's bindings
 * through buildRows to the entry that entryWithSize returns.
 */
import { expect, test, vi } from "vitest";
import { describeParams } from "#pattern/design/descriptions.ts";
import { emptyStateOf } from "#pattern/design/stored-state.ts";
import { answering, aSet } from "#pattern/testing/documents.ts";
import { buildRows, entryWithSize } from "#ui/features/tappe/preview/adjust-rows.ts";
import { pickDesign, uniqueDesignName } from "#ui/features/tappe/preview/design-choice.ts";

/**
 * Only "rose" can be chosen for the question "set": "elsewhere" belongs to another question and
 * "lotus" is inactive. The label " rose" differs from "Rose" in case and spacing, which must not
 * prevent a match.
 */
const options = [
  { id: "elsewhere", fieldId: "other", label: "Rose", active: true },
  { id: "rose", fieldId: "set", label: " rose", active: true },
  { id: "lotus", fieldId: "set", label: "Lotus", active: false },
];
/**
 * Names a different design at the start, so each case shows what becomes of an earlier answer.
 */
const answer = { fieldId: "set", selectedOptions: [{ optionId: "classic", quantity: 1 }] };

// Text is added beside the existing selection, while a matching option replaces that selection.
// Lotus has no active option, so the old answer is emptied down to its `fieldId` and the design is
// picked by id instead.
test.each([
  ["TEXT", "Rose", { ...answer, textValue: "Rose" }, undefined],
  ["SELECT", "Rose", { fieldId: "set", selectedOptions: [{ optionId: "rose", quantity: 1 }] }, undefined],
  ["SELECT", "Lotus", { fieldId: "set" }, "picked"],
] as const)("a %s question and the design %s: its answer, or a pick that no answer contradicts", (...row) => {
  const [inputType, name, written, picked] = row;
  const [onEntry, onPick] = [vi.fn<(entry: unknown) => void>(), vi.fn<(setId?: string) => void>()];
  const choiceField = { id: "set", inputType, active: true };
  pickDesign(
    { choiceField, options, chosenSetId: "set" },
    { fields: [], entries: [answer], onEntry, onPick },
    { id: "picked", name },
  );
  expect([onEntry.mock.calls, onPick.mock.calls]).toEqual([[[written]], [[picked]]]);
});

test("a design that the answer names already is picked if the ordered garment has another, and stays picked", () => {
  const onPick = vi.fn<(setId?: string) => void>();
  const entries = [{ fieldId: "set", selectedOptions: [{ optionId: "rose", quantity: 1 }] }];
  const choiceField = { id: "set", inputType: "SELECT", active: true } as const;
  // With "classic" the answer already names Rose but the garment has another design, so a pick is
  // made. With "new rose" both agree and pickDesign returns early, which leaves one call in total.
  for (const chosenSetId of ["classic", "new rose"]) {
    const adjust = { fields: [], entries, onEntry: vi.fn<(entry: unknown) => void>(), onPick };
    pickDesign({ choiceField, options, chosenSetId }, adjust, { id: "new rose", name: "Rose" });
  }
  expect(onPick.mock.calls).toEqual([["new rose"]]);
});

// Without a question there is no answer to write, so only the pick is checked. `onPick` is still
// called when nothing needs picking, with `undefined`, which takes back an earlier pick.
test.each([
  ["classic", true, undefined],
  ["own", true, "own"],
  ["own", false, undefined],
])("an ordered garment's own design is picked only to renew it: from %s, changed since: %s", (...row) => {
  const [chosenSetId, hasChanged, picked] = row;
  const onPick = vi.fn<(setId?: string) => void>();
  pickDesign(
    { choiceField: undefined, options, chosenSetId, ownDesign: { setId: "own", hasChanged, isRenewed: false } },
    { fields: [], entries: [], onEntry: vi.fn<(entry: unknown) => void>(), onPick },
    { id: "own", name: "Rose" },
  );
  expect(onPick.mock.calls).toEqual([[picked]]);
});

test("a proposed name gets the first free number", () => {
  // "new " occupies "New" and "New 2" is taken, so 3 is the first free number. In the second case
  // the plain name is free, and the existing "New 2" does not matter.
  expect(uniqueDesignName("New", [{ name: "new " }, { name: "New 2" }])).toBe("New 3");
  expect(uniqueDesignName("New", [{ name: "New 2" }])).toBe("New");
});

test("a size has one row, from its first number question, and writes within its range", () => {
  // Three questions are bound to the same size. "note" is passed over because it holds text, and
  // "second" because "size" already has the row.
  const set = aSet({ paramBindings: ["note", "size", "second"].map((fieldId) => ({ paramKey: "wajab", fieldId })) });
  const answers = answering({ note: "x", size: 5, second: 6 });
  const rows = buildRows({ set, state: emptyStateOf(set) }, answers, describeParams(set.templateId, "en"));
  expect(rows.map((row) => entryWithSize(row, 4, "4.5"))).toEqual(
    rows.map(({ entry: { fieldId } }) => ({ fieldId, textValue: "4.5" })),
  );
  // 9 is lowered to the maximum of 7, 4.333 is rounded to 4.33, and no size leaves an entry
  // without a number. Three results for three inputs also prove that there is a single row.
  expect(rows.flatMap((row) => [9, 4.333, undefined].map((size) => entryWithSize(row, size)))).toEqual([
    { fieldId: "size", numberValue: 7, unit: "" },
    { fieldId: "size", numberValue: 4.33, unit: "" },
    { fieldId: "size" },
  ]);
});
