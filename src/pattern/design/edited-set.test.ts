import { expect, test } from "vitest";
import { type EditedSet, followBuilder, rebindGroup, startEditing } from "#pattern/design/edited-set.ts";
import { type EditableLinks, frameOwn, linkItems, relinkItems, unlinkItems } from "#pattern/design/link-edits.ts";
import { itemsOf } from "#pattern/design/sheet-items.ts";
import { emptyStateOf } from "#pattern/design/stored-state.ts";
import { balochiSet } from "#pattern/template/templates.ts";
import { asked, aSet, fixed } from "#pattern/testing/documents.ts";

const ACTIVE = new Set(["7", "12", "40"]);
const empty = emptyStateOf(aSet());
const items = itemsOf(balochiSet.build(empty.params));
const [lane = "", otherLane = ""] = ["ring-1", "ring-2"].map(
  (id) => items.find(({ linkGroup }) => linkGroup === id)?.id,
);

/** Ring 1 follows the question "edge". */
const opened = (answer: string | null = "12") =>
  startEditing({ ...empty, groupAssignments: { "ring-1": answer, "ring-2": "7" } }, [
    asked("ring-1", "edge"),
    fixed("ring-2", "7"),
  ]);

function edit(before: EditedSet, change: (state: EditableLinks) => unknown): EditedSet {
  const state = structuredClone(before.state);
  change(state);
  return followBuilder(before, state, ACTIVE);
}

const groupOfLane = ({ groups }: EditedSet) => groups.find(({ itemIds }) => itemIds.includes(lane))?.id ?? "";
const bindingOfLane = (edited: EditedSet) =>
  edited.groupBindings.find(({ groupId }) => groupId === groupOfLane(edited));
const unlink = (state: EditableLinks) => unlinkItems(items, state, [lane]);
const put = (before: EditedSet, tileId: string) =>
  edit(before, (state) => (state.groupAssignments[groupOfLane(before)] = tileId));

test.each([
  ["unlinking", unlink],
  ["linking", (state: EditableLinks) => linkItems(items, state, [lane, otherLane])],
  ["a frame's own group", (state: EditableLinks) => frameOwn(items, state, "jeeg", [lane])],
])("%s keeps the binding to the question, and does not fix the customer's strip", (_, change) => {
  const edited = edit(opened(), change);
  expect(groupOfLane(edited)).not.toBe("ring-1");
  expect(bindingOfLane(edited)).toEqual(asked(groupOfLane(edited), "edge"));
});

test("the binding to the question is kept also while it is unanswered", () => {
  expect(bindingOfLane(edit(opened(null), unlink))).toMatchObject({ source: "field", fieldId: "edge" });
});

test("a tile that somebody puts on the new group makes it fixed, and undo gives it the question back", () => {
  const unlinked = edit(opened(), unlink);
  const filled = put(unlinked, "40");
  expect(bindingOfLane(filled)).toEqual(fixed(groupOfLane(filled), "40"));
  expect(bindingOfLane(followBuilder(filled, unlinked.state, ACTIVE))).toEqual(asked(groupOfLane(filled), "edge"));
});

test("a group that was bound to a question on purpose keeps it, whatever is put there", () => {
  expect(bindingOfLane(put(opened(), "40"))).toEqual(asked("ring-1", "edge"));
});

test("a dissolved group that undo brings back follows its own question again", () => {
  const unlinked = edit(opened(), unlink);
  const id = groupOfLane(unlinked);
  const own = put(rebindGroup(unlinked, id, asked(id, "yoke")), "40");
  const dissolved = edit(own, (state) => relinkItems(items, state, [lane]));
  expect(bindingOfLane(followBuilder(dissolved, own.state, ACTIVE))).toEqual(asked(id, "yoke"));
});

test("the answered tile becomes fixed when it is chosen in the links panel, but not when undo brings it back", () => {
  expect(bindingOfLane(put(rebindGroup(opened(), "ring-1", fixed("ring-1", "12")), "12"))).toEqual(
    fixed("ring-1", "12"),
  );
  const replaced = put(rebindGroup(opened(), "ring-1", fixed("ring-1", "40")), "40");
  expect(bindingOfLane(replaced)).toEqual(fixed("ring-1", "40"));
  expect(bindingOfLane(put(replaced, "12"))).toEqual(asked("ring-1", "edge"));
});

test.each([
  ["retired while it is shown", "retired"],
  ["brought in by replication after the set was opened", null],
])("an edit elsewhere on the sheet leaves a group its fixed tile that was %s", (_, shown) => {
  const bindings = [fixed("ring-1", shown ?? "12"), fixed("ring-2", "7")];
  const before = startEditing({ ...empty, groupAssignments: { "ring-1": shown, "ring-2": "7" } }, bindings);
  const edited = edit(before, (state) => (state.groupAssignments["ring-2"] = null));
  expect(edited.groupBindings).toEqual(expect.arrayContaining([bindings[0], { groupId: "ring-2", source: "none" }]));
});
