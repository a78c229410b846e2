import { expect, test } from "vitest";
import { describeLinkGroups } from "#pattern/design/descriptions.ts";
import { type EditedSet, followBuilder, rebindGroup, startEditing } from "#pattern/design/edited-set.ts";
import { type EditableLinks, frameOwn, linkItems, relinkItems, unlinkItems } from "#pattern/design/link-edits.ts";
import { itemsOf } from "#pattern/design/sheet-items.ts";
import { emptyStateOf } from "#pattern/design/stored-state.ts";
import { balochiSet } from "#pattern/template/templates.ts";
import { asked, aSet, fixed } from "#pattern/testing/documents.ts";
import type { GroupBinding } from "#shared/business/tappe/sets.ts";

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

let lastStep = 0;

function edit(before: EditedSet, change: (state: EditableLinks) => unknown): EditedSet {
  const state = structuredClone(before.state);
  change(state);
  return followBuilder(before, { state, step: ++lastStep }, ACTIVE);
}

const groupOfLane = ({ state }: EditedSet) =>
  describeLinkGroups(state, "en").find(({ itemIds }) => itemIds.includes(lane))?.id ?? "";
const bindingOfLane = (edited: EditedSet) =>
  edited.groupBindings.find(({ groupId }) => groupId === groupOfLane(edited));
const unlink = (state: EditableLinks) => unlinkItems(items, state, [lane]);
const put = (before: EditedSet, tileId: string | null) =>
  edit(before, (state) => (state.groupAssignments[groupOfLane(before)] = tileId));
/** As in the links panel, which also shows the tile, or a sample of the question's. */
const choose = (before: EditedSet, binding: GroupBinding, shown: string | null = binding.tileId ?? null) =>
  rebindGroup(put(before, shown), binding.groupId, binding);
const undoTo = (before: EditedSet, earlier: EditedSet) => followBuilder(before, earlier, ACTIVE);

test.each([
  ["unlinking", unlink],
  ["linking", (state: EditableLinks) => linkItems(items, state, [lane, otherLane])],
  ["a frame's own group", (state: EditableLinks) => frameOwn(items, state, "jeeg", [lane])],
])("%s keeps the binding to the question, and does not fix the customer's strip", (_, change) => {
  const edited = edit(opened(), change);
  expect(groupOfLane(edited)).not.toBe("ring-1");
  expect(bindingOfLane(edited)).toMatchObject(asked(groupOfLane(edited), "edge"));
});

test("the binding to the question is kept also while it is unanswered", () => {
  expect(bindingOfLane(edit(opened(null), unlink))).toMatchObject({ source: "field", fieldId: "edge" });
});

test("a tile that somebody puts on the new group makes it fixed, and undo gives it the question back", () => {
  const unlinked = edit(opened(), unlink);
  const filled = put(unlinked, "40");
  expect(bindingOfLane(filled)).toEqual(fixed(groupOfLane(filled), "40"));
  expect(bindingOfLane(undoTo(filled, unlinked))).toMatchObject(asked(groupOfLane(filled), "edge"));
});

test("a group that was bound to a question on purpose keeps it, whatever is put there", () => {
  expect(bindingOfLane(put(opened(), "40"))).toMatchObject(asked("ring-1", "edge"));
});

test("a dissolved group that undo brings back follows its own question again", () => {
  const unlinked = edit(opened(), unlink);
  const id = groupOfLane(unlinked);
  const own = choose(unlinked, asked(id, "yoke"), "40");
  const dissolved = edit(own, (state) => relinkItems(items, state, [lane]));
  expect(bindingOfLane(undoTo(dissolved, own))).toMatchObject(asked(id, "yoke"));
});

test("the answered tile becomes fixed when it is chosen in the links panel, but not when undo brings it back", () => {
  const before = opened();
  expect(bindingOfLane(choose(before, fixed("ring-1", "12")))).toEqual(fixed("ring-1", "12"));
  const tried = choose(before, fixed("ring-1", "40"));
  const triedAgain = choose(tried, fixed("ring-1", "7"));
  expect(bindingOfLane(undoTo(triedAgain, tried))).toEqual(fixed("ring-1", "40"));
  expect(bindingOfLane(undoTo(undoTo(triedAgain, tried), before))).toMatchObject(asked("ring-1", "edge"));
});

test("undo takes back the link to a question too, or the sheet would show a strip that orders lack", () => {
  const before = choose(opened(), fixed("ring-1", "40"));
  const unanswered = choose(before, { groupId: "ring-1", source: "field" });
  expect(bindingOfLane(undoTo(unanswered, before))).toEqual(fixed("ring-1", "40"));
  expect(bindingOfLane(put(unanswered, "7"))).toEqual(fixed("ring-1", "7"));
  const linked = choose(unanswered, asked("ring-1", "yoke"), "7");
  expect(bindingOfLane(undoTo(linked, before))).toEqual(fixed("ring-1", "40"));
});

test("putting an earlier strip back by hand does not bring back the link that the lane had then", () => {
  const before = choose(opened(), fixed("ring-1", "40"));
  const linked = choose(before, asked("ring-1", "yoke"), "7");
  expect(bindingOfLane(put(linked, "40"))).toMatchObject(asked("ring-1", "yoke"));
  expect(bindingOfLane(put(before, "12"))).toEqual(fixed("ring-1", "12"));
});

test("undo takes back a link that showed the same strip, and no other group's", () => {
  const filled = edit(opened(), (state) => (state.groupAssignments["ring-2"] = "40"));
  const relinked = choose(filled, asked("ring-1", "yoke"), "12");
  const undone = undoTo(relinked, filled);
  expect(undone.groupBindings).toEqual(filled.groupBindings);
  expect(bindingOfLane(undoTo(undone, relinked))).toMatchObject(asked("ring-1", "yoke"));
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
