/*
 * Checks the round trip between a stored set and the builder: `setToState` turns bindings into
 * tiles to show, and `bindingsFromState` turns the edited state back into bindings, given the
 * previous ones. What the state cannot hold, such as a question behind a group or a retired tile,
 * has to survive through those previous bindings. The other tests cover what surrounds that trip:
 * the sample tile for a question, the stored parameters, the readiness counts and the texts for
 * groups and parameters. They share one small list of tiles and one question, "q".
 */
import { expect, test } from "vitest";
import { describeLinkGroups, describeParams } from "#pattern/design/descriptions.ts";
import { bindingsFromState, sampleTileFor, setToState } from "#pattern/design/editing.ts";
import { linkItems, resetLinks } from "#pattern/design/link-edits.ts";
import { GROUP_COLORS } from "#pattern/design/link-groups.ts";
import { readinessOf } from "#pattern/design/readiness.ts";
import { itemsOf } from "#pattern/design/sheet-items.ts";
import { listsFromState } from "#pattern/design/stored-state.ts";
import type { TappeField } from "#pattern/design/tappe-fields.ts";
import { build } from "#pattern/template/build.ts";
import { asked, aSet, aTile, fixed } from "#pattern/testing/documents.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";
import { type GroupBinding, liveGroupBindings } from "#shared/business/tappe/sets.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";

/**
 * Order matters here: "a" comes before "b", so it wins wherever any strip will do, while its
 * library keeps it from questions that have none. "C" is upper case to be found by the choice "c"
 * only through folding.
 */
const tiles = [
  aTile("a", { library: "ab" }),
  aTile("b"),
  aTile("C"),
  aTile("m", { kind: "motif" }),
  aTile("retired", { active: false }),
];
const aField = (fields: Partial<TappeField> = {}): TappeField => ({
  id: "q",
  label: "",
  groupLabel: "",
  inputType: "TEXT",
  imageLibrary: null,
  choices: [],
  active: true,
  ...fields,
});
/**
 * Samples are on, so a group that question "q" decides holds a tile in this state although its
 * binding names none.
 */
const stateOf = (set: TappeSet) => setToState(set, tiles, [aField()], { sample: true });
/**
 * The active ids leave out "retired", which is how a binding to that tile is told from one that
 * was emptied on purpose.
 */
const bindingsOf = (state: SetState, previous: readonly GroupBinding[]) =>
  bindingsFromState(state, previous, describeLinkGroups(state, "en"), new Set(["a", "b", "C", "m"]));

// The rows follow the order of preference: a choice that fits, then a tile of the question's
// library, then any active tile of the kind. In the second row "c" does find the tile "C", but
// that is a strip, so the search goes on to the motif "m".
test.each<["strip" | "motif", Partial<TappeField>, string]>([
  ["strip", { inputType: "SELECT", choices: ["x", "retired", "m", " c"] }, "C"],
  ["motif", { inputType: "SELECT", choices: ["c"] }, "m"],
  ["strip", {}, "b"],
  ["strip", { imageLibrary: "ab" }, "a"],
  ["strip", { imageLibrary: "empty" }, "a"],
])("the sample %s for the question %o is the tile %s", (kind, field, id) => {
  expect(sampleTileFor({ class: kind }, aField(field), tiles)?.id).toBe(id);
});

test("an edit fixes and empties groups, and leaves alone what the builder could not show", () => {
  const set = aSet({
    groupBindings: [
      asked("@set", "q"),
      asked("ring-1", "q"),
      fixed("ring-2", "retired"),
      fixed("ring-3", "retired"),
      fixed("centre", "a"),
      fixed("flank", "m"),
    ],
  });
  const state = stateOf(set);
  expect(state.groupAssignments).toEqual({ "ring-1": "b", centre: "a", flank: "m" });
  expect(setToState(set, tiles, [aField()], { sample: false }).groupAssignments).toEqual({ centre: "a", flank: "m" });
  expect(stateOf({ ...set, templateId: "unknown" }).groupAssignments).toEqual({});

  const edited = {
    ...state,
    groupAssignments: { ...state.groupAssignments, "ring-3": "C", centre: null, "band-1": "a", "band-2": null },
  };
  // Groups on the sheet come first, in sheet order, then the rest in their previous order.
  // "ring-1" stays a question although the state shows "b" for it, and "band-2" gets no entry,
  // since it was empty before as well.
  expect(bindingsOf(edited, set.groupBindings)).toEqual([
    asked("ring-1", "q"),
    fixed("ring-2", "retired"),
    fixed("ring-3", "C"),
    { groupId: "centre", source: "none" },
    fixed("band-1", "a"),
    asked("@set", "q"),
    fixed("flank", "m"),
  ]);
});

// Had the state left out "m" while the piece was off, the group would now look emptied: its tile
// is active, so the binding would be stored as "none".
test("a piece that is switched on in the builder still has its tile", () => {
  const set = aSet({ groupBindings: [fixed("flank", "m")] });
  const state = stateOf(set);
  expect(bindingsOf({ ...state, params: { ...state.params, flankMotifs: 1 } }, set.groupBindings)).toEqual([
    fixed("flank", "m"),
  ]);
});

test("a dissolved group's binding goes, and is not handed to the next group of that id", () => {
  const linkMap = [
    { itemId: "pendul.1", groupId: "mix-1" },
    { itemId: "daaman.1", groupId: "mix-1" },
  ];
  const set = aSet({ linkMap, groupBindings: [asked("mix-1", "q")] });
  const state = stateOf(set);
  const items = itemsOf(build(state.params));
  // Switching both pieces off takes the group from the sheet but leaves its links in the state, so
  // the binding must stay.
  const switchedOff = { ...state, params: { ...state.params, includePendul: 0, includeDaaman: 0 } };
  expect(bindingsOf(switchedOff, set.groupBindings)).toEqual(set.groupBindings);

  // Edits `state` in place; the next call reads the links as they are after it.
  resetLinks(items, state);
  expect(bindingsOf(state, set.groupBindings).map(({ groupId }) => groupId)).not.toContain("mix-1");

  // As an older till left it: dissolved, with the binding still there.
  const stale = { ...set, linkMap: [] };
  const reopened = stateOf(stale);
  linkItems(items, reopened, ["pendul.2", "jeeg.centre"], "a");
  // The new group gets the id "mix-1" again. With the unfiltered bindings as `previous`, the old
  // question would be found under that id and kept instead of the tile "a".
  expect(bindingsOf(reopened, liveGroupBindings(stale))).toEqual([fixed("mix-1", "a")]);
});

// "other" is no parameter of the template and NaN is no storable value, so both are dropped.
// "margin" moves ahead of "wajab".
test("only the template's parameters are stored, in its order", () => {
  const state = { ...stateOf(aSet()), params: { wajab: 4, other: 1, frameGap: NaN, margin: 3 } };
  expect(listsFromState(state).params).toEqual([
    { key: "margin", value: 3 },
    { key: "wajab", value: 4 },
  ]);
});

// The counts are compared by position, so they depend on the key order of what `readinessOf`
// returns. Repeated choices count once: "retired", "x", "x" make 2.
test.each<[string, Partial<TappeField>, Partial<TappeSet>, number[]]>([
  ["choices that are codes", { inputType: "SELECT", choices: ["A", " c "] }, {}, [0, 0, 0]],
  ["choices without a tile", { inputType: "SELECT", choices: ["retired", "x", "x"] }, {}, [0, 0, 2]],
  [
    "an alias for one",
    { inputType: "SELECT", choices: ["retired", "۱"] },
    { codeAliases: [{ code: "1", tileId: "a" }] },
    [0, 0, 1],
  ],
  ["a typed code without a library", {}, {}, [0, 1, 0]],
  ["a typed code with one", { imageLibrary: "ab" }, {}, [0, 0, 0]],
  ["a question that is gone", { id: "other" }, {}, [0, 1, 0]],
  [
    "a retired and an emptied group",
    {},
    { groupBindings: [fixed("ring-1", "retired"), { groupId: "centre", source: "none" }] },
    [9, 0, 1],
  ],
])("readiness counts the gaps of a set with %s", (_, field, changes, counts) => {
  // Every group starts out bound, so a gap comes from the row alone. A row with `groupBindings` of
  // its own replaces this whole list, which leaves the groups it doesn't name without a binding.
  const groupBindings = describeLinkGroups(stateOf(aSet()), "en").map(({ id }) =>
    id.startsWith("ring") ? asked(id, "q") : fixed(id, "a"),
  );
  expect(Object.values(readinessOf(aSet({ groupBindings, ...changes }), tiles, [aField(field)]))).toEqual(counts);
});

test("groups are described in the asked language, with colours for those that link something", () => {
  const state = stateOf(
    aSet({
      params: [
        { key: "hemStyle", value: 3 },
        { key: "hemCapArt", value: 1 },
      ],
      linkMap: [{ itemId: "pendul.1", groupId: "ring-1@pendul" }],
    }),
  );
  const groups = describeLinkGroups(state, "fa");
  // A group of one item has no colour and uses none up: "band-1" is sixth, but two groups before
  // it have `null`, so it gets index 3. The link moves "pendul.1" out of "ring-1", whose labels
  // then name the two yoke sides only.
  expect(groups.slice(0, 6)).toMatchObject([
    {
      id: "ring-1",
      kind: "ring",
      n: 1,
      class: "strip",
      color: GROUP_COLORS[0],
      itemLabels: ["جیگ چپ، ردیف 1", "جیگ راست، ردیف 1"],
    },
    { id: "ring-2", color: GROUP_COLORS[1], frames: ["پیش‌سینه (جیگ)", "جیب جلو (پندول)"] },
    { id: "ring-3" },
    { id: "centre", kind: "centre", color: null },
    { id: "ring-1@pendul", kind: "ring", n: 1, color: null },
    { id: "band-1", color: GROUP_COLORS[3] },
  ]);
  expect(groups.find(({ id }) => id === "cap")).toMatchObject({ class: "motif", variant: "K" });
  // Once a field is linked into the group, it no longer has one variant to report.
  expect(
    describeLinkGroups({ ...state, linkMap: { "pendul.fill": "cap" } }, "en").find(({ id }) => id === "cap")?.variant,
  ).toBeUndefined();
});

test("parameters are described by piece and name", () => {
  const described = (lang: "en" | "fa", key: string) =>
    describeParams("balochi-set", lang).find((param) => param.key === key);
  expect(described("en", "includeJeeg")).toMatchObject({
    frame: "Pieces in the set",
    name: "Yoke",
    options: [{ label: "Off" }, { label: "On" }],
  });
  expect(described("en", "pocketCap")).toMatchObject({ frame: "Pocket", name: "Cap (triangle) height" });
  expect(described("fa", "wajab")).toMatchObject({ frame: "", name: "اندازهٔ کل ست (وجب)" });
  expect(describeParams("unknown", "en")).toEqual([]);
});
